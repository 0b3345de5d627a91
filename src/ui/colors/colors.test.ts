import { expect, test } from 'vitest';
import { readColor } from './colorText.ts';
import { colorWords } from './colorWords.ts';
import { recentColors, rememberColor } from './recent.ts';

test.each([
  ['F47E43', 'f47e43ff'],
  ['#F47E4380', 'f47e4380'],
  ['0xFBFAF7FF', 'fbfaf7ff'],
  [' #fa0 ', 'ffaa00ff'],
  ['##aa2244', 'aa2244ff'],
  ['#12345', undefined],
  ['orange', undefined],
])('the colour text "%s" reads as %s', (text, color) => {
  expect(readColor(text)).toBe(color);
});

test('the ten colours chosen last are kept, each once, and damaged entries are dropped', () => {
  const values = new Map([['colorPicker.txt', 'ff0000ff;rgb(1, 2, 3);00ff00ff']]);
  const store = {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
  };
  rememberColor('00ff00ff', store);
  expect(recentColors(store)).toEqual(['00ff00ff', 'ff0000ff']);
  for (let n = 10; n < 22; n++) rememberColor(`0000${n}ff`, store);
  expect(recentColors(store)).toHaveLength(10);
  expect(recentColors(store)[0]).toBe('000021ff');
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
  expect(colorWords(digits)).toBe(words);
});
