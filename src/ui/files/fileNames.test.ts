/*
 * Pins down how names of files and maps are derived from each other, above all where letter case,
 * a missing title or an empty suggestion changes the result.
 */
import { expect, test } from 'vitest';
import { isNativeFile, jsonFileName, mapNameOf, nativeFileName, styleFileName } from './fileNames.ts';

test('native files are known by their ending in any case, and lose only the usual one', () => {
  expect(isNativeFile('Plan.OVMX')).toBe(true);
  expect(isNativeFile('Plan.ovmx.txt')).toBe(false);
  expect(mapNameOf('Plan.ovmx')).toBe('Plan');
  // The check ignores case, but the removal looks for exactly ".ovmx".
  expect(mapNameOf('Plan.OVMX')).toBe('Plan.OVMX');
  expect(mapNameOf('Plan 1.2.opml')).toBe('Plan 1.2');
});

test('a download is named after what the user typed, the page or the map', () => {
  expect(jsonFileName('Plan.json')).toBe('Plan.json');
  expect(jsonFileName('')).toBe('.json');
  expect(nativeFileName('Tessaly', 'Autumn launch')).toBe('Autumn launch.ovmx');
  expect(nativeFileName('MyMap', 'Autumn launch')).toBe('Autumn launch.ovmx');
  expect(nativeFileName('Plan', 'Autumn launch')).toBe('Plan.ovmx');
  // Only null leads to the built-in name here, whereas styleFileName also passes over empty
  // strings.
  expect(nativeFileName('Tessaly', '')).toBe('.ovmx');
  expect(styleFileName('Plan', 'Autumn launch')).toBe('Plan.xml');
  expect(styleFileName('', 'Autumn launch')).toBe('Autumn launch.xml');
  expect(styleFileName('', '')).toBe('MindMap.xml');
});
