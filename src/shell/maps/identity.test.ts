import { expect, test } from 'vitest';
import { parseMeta, userName } from './identity.ts';

test.each([
  ['{"eMail":"ada@example.org@x"}', 'ada'],
  ['{"eMail":"@example.org"}', 'colleague'],
  ['{"eMail":"ada"}', 'colleague'],
  ['null', 'colleague'],
  ['no record', 'colleague'],
  [undefined, 'colleague'],
])('the service tells of a user by %s', (text, name) => {
  expect(userName(parseMeta(text))).toBe(name);
});
