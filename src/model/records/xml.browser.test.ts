import { expect, it } from 'vitest';
import { mapSchema } from './mapDocument.ts';
import { fromXmlText, toXmlText } from './schema.ts';
import { fullMap } from './testing/fullMap.ts';

it("reads a whole map with the browser's parser, and refuses one that was cut off", () => {
  const xml = toXmlText(mapSchema, fullMap());
  const map = fromXmlText(mapSchema, xml);
  expect(map && toXmlText(mapSchema, map)).toBe(xml);
  for (const length of [1, xml.length / 2, xml.length - 1]) {
    expect(() => fromXmlText(mapSchema, xml.slice(0, length))).toThrow('well-formed');
  }
});
