import { expect, test } from 'vitest';
import { linksOfLines, withListLevels } from './listLevels.ts';

const LIST = '<ul><li>One<ul><li>Two<li>Three</ul></ul>';

test.each([
  ['lines without levels', 'One\r\n\r\nTwo\r\nThree', 'One\n\n\tTwo\n\tThree'],
  ['a note, which tells its levels', 'One\n\tTwo\n\tThree', 'One\n\tTwo\n\tThree'],
  ['a program that writes other signs', '* One\n* Two\n* Three', '* One\n\t* Two\n\t* Three'],
])('a copied list gets its levels once: %s', (_, text, levelled) => {
  expect(withListLevels(text, LIST)).toBe(levelled);
});

const [PLAN, ADA, FOOD] = ['https://a.example/plan', 'mailto:ada@a.example', 'https://a.example/food'];
const LINKS =
  `<ul><li><a href="${PLAN}"><img alt="New"> Plan</a><ul><li><a href="${ADA}">Ada</a></ul>` +
  `<li>Get <a href="${FOOD}">food</a></ul>`;

test.each([
  ['the same words', 'New Plan\nAda\nGet food', [PLAN, ADA, FOOD]],
  ['bullets and numbers', '1. New Plan\n• Ada\n•\t\n2. Get food', [PLAN, ADA, FOOD]],
  ['no description of a picture', 'Plan\nAda\nGet food', [PLAN, ADA, FOOD]],
  ['an address behind a name', 'New Plan\nAda <ada@a.example>\nGet food', [PLAN, undefined, FOOD]],
])('lines of a copied list keep their links if its plain text has %s', (_, text, links) => {
  expect(linksOfLines(text, LINKS)).toEqual(links);
});
