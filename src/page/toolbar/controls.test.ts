import { expect, test } from 'vitest';
import { exportTable, importers } from '../../exchange/foreignFormats.ts';
import { CONTROLS, type Control } from './controls.ts';

test('each format that the editor reads or writes has its row in the menu', () => {
  const rows = Object.values<Control>(CONTROLS);
  const offered = (way: 'imports' | 'exports') => rows.map((row) => row[way]);
  expect(offered('imports')).toEqual(expect.arrayContaining(['txt', ...Object.keys(importers)]));
  expect(offered('exports')).toEqual(expect.arrayContaining(['txt', ...Object.keys(exportTable)]));
});
