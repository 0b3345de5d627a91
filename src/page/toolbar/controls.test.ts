import { expect, test } from 'vitest';
import { exportTable, importers } from '../../exchange/foreignFormats.ts';
import { CONTROLS, type Control } from './controls.ts';

test('each format that the editor reads or writes has its row in the menu', () => {
  const rows = Object.values<Control>(CONTROLS);
  const offered = (way: 'imports' | 'exports') => rows.flatMap((row) => row[way] ?? []).sort();
  expect(offered('imports')).toEqual(['txt', ...Object.keys(importers)].sort());
  expect(offered('exports')).toEqual(['txt', ...Object.keys(exportTable)].sort());
});
