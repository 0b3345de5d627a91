/*
 * Checks how a map style is built from its record and how the library of built-in styles hands
 * styles out. The first test sends a full style through `MapStyle` and back, then reads the
 * grouped lists that `topicStylesByType` makes from a small record. The second asks
 * `GlobalStyleLibrary` for its start style under good and bad settings, then looks styles up by
 * id, name and number.
 */
import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { random } from '../../../foundation/random.ts';
import { createSettings } from '../../../foundation/settings.ts';
import { BoundaryShape, TopicType } from '../../properties/enums.ts';
import { styleLibrary } from '../../properties/styles/builtInStyles.ts';
import { fullMap } from '../../records/testing/fullMap.ts';
import { GlobalStyleLibrary } from './styleLibrary.ts';
import { MapStyle } from './styles.ts';

const { centralElement, calloutElement } = TopicType;

test('a style comes out as it was read, and finds its entries by kind and level', () => {
  const stored = fullMap().mapStyles;
  expect(new MapStyle(null, stored).toRecord()).toEqual(stored);

  // Declared as `number`, since TypeScript accepts a plain number for a numeric enum but rejects a
  // literal that is no member.
  const unknownType: number = 99;
  const entry = (topicType: TopicType | undefined, level: number, name: string) => ({
    topicType,
    level,
    name,
  });
  // Levels and types are shuffled on purpose. The two entries at level 1 must stay in stored
  // order, and the one without a topic type lands in the first list.
  const topicStyles = [
    entry(centralElement, 3, 'third'),
    entry(calloutElement, 0, 'callout'),
    entry(centralElement, 1, 'second'),
    entry(centralElement, 0, 'first'),
    entry(centralElement, 1, 'also second'),
    entry(undefined, 0, 'by identifier'),
    entry(unknownType, 0, 'unknown'),
  ];
  const style = new MapStyle(null, { topicStyles });
  const names = Object.values(style.topicStylesByType).map((list) =>
    list.map(({ name }) => name.getValue()).join(),
  );
  // The entry of type 99 is in none of the lists, yet the next check finds it in the record, in
  // its old place.
  expect(names).toEqual(['by identifier', 'first,second,also second,third', '', 'callout', '']);
  expect(style.toRecord().topicStyles.map(({ name }) => name)).toEqual(topicStyles.map(({ name }) => name));
  expect(style.boundaryStyle.boundaryShape.getValue()).toBe(BoundaryShape.wavesBoundaryShape);
});

test('new maps start with the style of the settings, or else with the usual one', () => {
  // Returns the number as well, because `startStyle` writes the one it fell back to into the
  // settings.
  const startOf = (defaultMapStyle: number) => {
    const settings = { ...createSettings(), defaultMapStyle };
    const { name } = new GlobalStyleLibrary(styleLibrary(), settings).startStyle();
    return [name, settings.defaultMapStyle];
  };
  // Below the range, just above it, a fraction and NaN: each falls back to number 27.
  for (const number of [-1, 28, 2.5, Number.NaN]) expect(startOf(number)).toEqual(['Organic Mind Map', 27]);
  expect(startOf(5)).toEqual(['Cocktail', 5]);

  const library = new GlobalStyleLibrary(styleLibrary(), createSettings());
  const copy = library.startStyle();
  // Emptying the list of one start style must not reach the library, so the next one still has its
  // entries.
  copy.topicStyles.length = 0;
  expect(library.startStyle().topicStyles.length).toBeGreaterThan(0);
  expect(library.getStyle(99)).toBeUndefined();
  // Case doesn't matter in a name, but a trailing space does.
  expect(library.styleIdByName('SUNSET')).toBe('bba605e9-d92e-476e-9761-8eba174ce749');
  expect(library.styleIdByName('Sunset ')).toBe(Guid.empty);
  // These numbers count from 1: number 14 is the style at index 13 of `getStyles`, and 0 and 29
  // lie outside.
  expect([library.styleIdByNumber(14), library.styleIdByNumber(0), library.styleIdByNumber(29)]).toEqual([
    library.styleIdByName('Sunset'),
    Guid.empty,
    Guid.empty,
  ]);
  const { next } = random;
  // A draw just below 1 must still give a style, here the same one as start number 27.
  random.next = () => 0.999;
  expect(library.randomStyle()?.name).toBe('Organic Mind Map');
  random.next = next;
  expect(library.getStyles()[13]).toEqual({
    name: 'Sunset',
    value: 'bba605e9-d92e-476e-9761-8eba174ce749',
    path: '/global/ui/themes/bba605e9-d92e-476e-9761-8eba174ce749.png',
  });
  expect(new GlobalStyleLibrary(undefined, createSettings()).startStyle().topicStyles).toEqual([]);
});
