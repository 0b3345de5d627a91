/*
 * Checks which kind kindOf gives a file from its name and first letters, first for fixed samples,
 * then for what the exporters of the format table write, so that no exported format becomes
 * unreadable unnoticed.
 */
import { expect, test } from 'vitest';
import { IMPORTED, type TextExporter } from '../../importExport/formatTable.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { kindOf } from './fileKinds.ts';

/**
 * In the PDF row only \x02 falls in the range that no text has; the bytes from \x8b to \x9e do
 * not.
 */
const FILES = [
  ['Plan.OVMX', 'anything', 'map'],
  ['Plan.zip', 'PK\x03\x04\x14\0', 'map'],
  ['map (1).jsonl', '{"name":"Trip","thumb64":""}\n{', 'map'],
  ['Trip.mm', '<map version="1.0.1">\n<!-- <opml> --><node/>', 'free'],
  ['Trip.xml', '\uFEFF<?xml version="1.0"?>\n<!-- a -> b -->\n<opml version="2.0">', 'opml'],
  ['Trip.json', ' {"root": {}}', 'mind'],
  ['Trip.txt', '<map> or territory', 'txt'],
  ['Trip.md', '- Hôtel\n\t- Room', 'txt'],
  ['Trip.html', '<!doctype html>\n<html lang="en" data-mode="3" itemscope>', 'page'],
  ['Trip.html', '<!doctype html>\n<html><map name="areas">', undefined],
  ['Trip.txt', '%PDF-1.7\n\x93\x8c\x8b\x9e\x02', undefined],
] as const;

test.each(FILES)('%s that begins with %j', (name, start, kind) => {
  expect(kindOf(name, start)).toBe(kind);
});

test.each(IMPORTED.filter(({ isOnlyRead }) => !isOnlyRead))(
  '"Open" knows what was exported as $name',
  async ({ type, ending, load }) => {
    const { write } = (await load()) as TextExporter;
    // The exporter's own ending goes with its text, since some formats are known by name only.
    expect(kindOf(`Trip${ending}`, write(openTestMap('C\n  A').map))).toBe(type);
  },
);
