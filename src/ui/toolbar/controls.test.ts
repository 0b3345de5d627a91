/*
 * Looks for formats without a row in `CONTROLS`: `missing` keeps the names that no row carries, so
 * a failure lists exactly those.
 */
import { expect, test } from 'vitest';
import { exporters, importers } from '../../importExport/foreignFormats.ts';
import { CONTROLS, type Control } from './controls.ts';

test('each format that the editor reads or writes has its row in the menu', () => {
  const rows = Object.values<Control>(CONTROLS);
  // 'txt' is checked in addition to the table's own keys.
  const missing = (way: 'imports' | 'exports', formats: object) =>
    ['txt', ...Object.keys(formats)].filter((format) => !rows.some((row) => row[way] === format));
  expect(missing('imports', importers)).toEqual([]);
  expect(missing('exports', exporters)).toEqual([]);
});
