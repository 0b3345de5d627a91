/*
 * Sends 2000 random entries, many of them malformed, to one page that shares a full map, then
 * stores that map and opens the record again. The draws start from `SEED`, or from 1 without it.
 */
import { expect, test, vi } from 'vitest';
import { Guid } from '../foundation/guid.ts';
import { SeededRandom } from '../history/testing/draw.ts';
import { storedFullMap } from '../history/testing/maps.ts';
import { mapRecord } from '../model/live/storage/saveMap.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { PropertyId } from '../model/properties/edits.ts';
import { Party } from './testing/party.ts';
import { ASPECT, MAP_ID, textOfKey, textOfValue } from './values.ts';

const TEXTS = ['', '{}', 'null', '[]', '{"guid":5}', '-1', '1e99', ',,,', 'NaN,NaN', '0;0', undefined];
const ASPECTS = [...Object.values(ASPECT), ...Object.values(PropertyId).map(String)];

test('whatever somebody sends, the map can still be stored and opened', () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const { opened, shared } = new Party(storedFullMap()).join();
  const { topics, relationships, boundaries, customPropertiesById } = opened.map;
  const items = [...topics, ...relationships, ...boundaries].map(({ id }) => id);
  const draw = new SeededRandom(Number(process.env.SEED ?? 1));
  // The items are listed once, before anything arrives, but the custom properties are read again
  // at each call, so those the map has gained by then can be hit too.
  const anyId = () => draw.oneOf([MAP_ID, Guid.create(), ...items, ...customPropertiesById.keys()]) ?? MAP_ID;
  for (let time = 1; time <= 2000; time++) {
    const text = draw.oneOf([...TEXTS, `${anyId()};${draw.below(6)}`, `${anyId()},${anyId()}`]);
    const [itemType, made] = [draw.below(4), draw.below(100)];
    const value = { time, page: 'x', kind: draw.below(7000), text, itemType, made, owner: anyId() };
    const key = textOfKey({ id: anyId(), aspect: draw.oneOf(ASPECTS) ?? '' });
    // When the draw is 0, the bare text goes out instead of an encoded value, so decoding is tried
    // as well as what is done with decoded values.
    shared.receive([[key, draw.below(9) ? textOfValue(value) : text]]);
  }
  expect(openTestMap(mapRecord(opened.map)).map.topics.length).toBe(opened.map.topics.length);
});
