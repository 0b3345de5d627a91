/*
 * Opens a record as a live map and checks item counts and one hidden topic.
 */
import { expect, test } from 'vitest';
import { fullMap, idOf } from '../records/testing/fullMap.ts';
import { openTestMap } from './testing/openTestMap.ts';

test('a stored map comes to life whole', () => {
  const { map } = openTestMap(fullMap());
  expect(map.topics.length).toBe(9);
  expect(map.relationships.length).toBe(3);
  expect(map.boundaries.length).toBe(1);
  // A missing topic gives undefined, not false, so this also fails if the hidden topic wasn't
  // registered.
  expect(map.getTopicByUID(idOf('B1'))?.isVisible).toBe(false);
});
