import { expect, test } from 'vitest';
import { readColour } from './colourText.ts';
import { colourWords } from './colourWords.ts';
import { recentColours, rememberColour } from './recent.ts';

test.each([
  ['F47E43', 'f47e43ff'],
  ['#F47E4380', 'f47e4380'],
  ['0xFBFAF7FF', 'fbfaf7ff'],
  [' #fa0 ', 'ffaa00ff'],
  ['##aa2244', 'aa2244ff'],
  ['#12345', undefined],
  ['orange', undefined],
])('the colour text "%s" reads as %s', (text, colour) => {
  expect(readColour(text)).toBe(colour);
});

test('the ten colours chosen last are kept, each once, and damaged entries are dropped', () => {
  const values = new Map([['colorPicker.txt', 'ff0000ff;rgb(1, 2, 3);00ff00ff']]);
  const store = {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
  };
  rememberColour('00ff00ff', store);
  expect(recentColours(store)).toEqual(['00ff00ff', 'ff0000ff']);
  for (let n = 10; n < 22; n++) rememberColour(`0000${n}ff`, store);
  expect(recentColours(store)).toHaveLength(10);
  expect(recentColours(store)[0]).toBe('000021ff');
});

test.each([
  ['000000ff', 'black'],
  ['ff0000ff', 'red'],
  ['c9daf8ff', 'very light blue'],
  ['660000ff', 'very dark red'],
  ['666666ff', 'gray'],
  ['00ff0080', 'green, 50 % opaque'],
  ['12345600', 'transparent'],
])('%s is called %s', (digits, words) => {
  expect(colourWords(digits)).toBe(words);
});
