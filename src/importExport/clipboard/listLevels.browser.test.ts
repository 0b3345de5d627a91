import { expect, test } from 'vitest';
import { withListLevels } from './listLevels.ts';

const LIST = '<ul><li>One<ul><li>Two<li>Three</ul></ul>';

test.each([
  ['lines without levels', 'One\r\n\r\nTwo\r\nThree', 'One\n\n\tTwo\n\tThree'],
  ['a note, which tells its levels', 'One\n\tTwo\n\tThree', 'One\n\tTwo\n\tThree'],
  ['a program that writes other signs', '* One\n* Two\n* Three', '* One\n* Two\n* Three'],
])('a copied list gets its levels once: %s', (_, text, levelled) => {
  expect(withListLevels(text, LIST)).toBe(levelled);
});
