/*
 * Fills a room with values by hand and checks which topics `mapFromValues` recovers from them, and
 * in which order.
 */
import { expect, test } from 'vitest';
import { SharedDocument } from '../../src/sharing/transport/sharedDocument.ts';
import { textOfValue } from '../../src/sharing/values.ts';
import { mapFromValues } from './mapFromValues.ts';

test('when a map is lost, its new record has the topics on which people have worked', () => {
  const id = (last: number) => `66666666-7777-4888-8999-00000000000${last}`;
  const room = new SharedDocument();
  const write = (key: string, text: string) =>
    room.write(new Map([[key, textOfValue({ time: 1, page: 'a 1', kind: 1, text })]]));
  // `middle` is mentioned twice, by its own words and as a parent, so it comes first as the
  // central topic. `changed` is mentioned once. `made` is left out, because its `is` value creates
  // it.
  const [middle, changed, made] = [id(1), id(2), id(3)];
  write(`${changed} 1001`, 'other words');
  write(`${made} is`, '{}');
  write(`${made} parent`, `${middle};2`);
  write(`${middle} 1001`, 'Plan');
  const { topics } = JSON.parse(mapFromValues([room.since()])?.record ?? '{}');
  expect(topics).toEqual([
    { guid: middle, topicType: 1 },
    { guid: changed, topicType: 4 },
  ]);
  // Without values there is nothing to recover.
  expect(mapFromValues([new SharedDocument().since()])).toBeUndefined();
});
