/*
 * Runs the built-in icons of an opened test map through `iconsInWords` and checks that no icon
 * keeps its library name. Single icons and pictures are then compared with fixed words, which
 * would reveal a list that has slipped by an entry.
 */
import { expect, test } from 'vitest';
import { openTestMap } from '../live/testing/openTestMap.ts';
import { iconsInWords, pictureInWords } from './pictureWords.ts';

test('every built-in icon and picture is told by what it shows', () => {
  const { library } = openTestMap().map.ports;
  const icons = library.getGroupedIcons();
  const words = iconsInWords(icons);
  // An icon that still has its library name got no words, because its group or its index has no
  // match in the table.
  const unnamed = icons.flatMap(({ items }, place) =>
    items.filter(({ name }, index) => words[place]?.items[index]?.name === name),
  );
  expect(unnamed).toEqual([]);
  const flat = (groups: typeof words) => groups.flatMap(({ items }) => items);
  const wordsFor = (name: string) => {
    // The name is what gets replaced, so the same icon is found again by its `value`.
    const { value } = flat(icons).find((icon) => icon.name === name) ?? {};
    return flat(words).find((icon) => icon.value === value)?.name;
  };
  expect(['12', '40', 'black100', '80'].map(wordsFor)).toEqual(['yellow flag', 'angry', 'woman', 'house']);
  const pictures = ['01_Store', '25__complete', 'calendar_m1_jan', 'calendar_w02', 'Smiley_9', 'Credit_card'];
  expect(pictures.map(pictureInWords)).toEqual([
    'Store',
    '25% complete',
    'calendar jan',
    'calendar week 2',
    'crying',
    'Credit card',
  ]);
});
