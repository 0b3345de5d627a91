/*
 * Two guests share one map, and one of them merges an answer and applies its places. After each
 * stage, the outlines of all guests and of one who has just joined are collected in a set. It must
 * hold a single line, so a page that lists the siblings in another order fails the test.
 */
import { expect, test } from 'vitest';
import { mapOf } from '../../model/live/testing/outline.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { type Guest, Party } from '../../sharing/testing/party.ts';
import { writeOutline } from '../outlines/outline.ts';
import { readAnswer } from './answer.ts';
import { applyLayout, readLayout } from './layout.ts';
import { mergeAnswer } from './mergeAnswer.ts';

test('people who share a map have its topics listed as the service places them, and as before after undo', () => {
  const stored = mapOf('C\n  A\n  B\n  Left');
  const topics = stored.topics.map((topic) =>
    topic.text === 'Left' ? { ...topic, posReal: '-200,180' } : topic,
  );
  const party = new Party({ ...stored, topics });
  const [ada] = [party.join(), party.join()];
  const expectListed = (names: string) => {
    party.settle();
    const listedOn = ({ map }: Guest) => writeOutline(map).trim().split(/\s+/).join(' ');
    // A page that opens the map now gets only the resulting values.
    expect(new Set([...party.guests, party.join()].map(listedOn))).toEqual(new Set([names]));
    party.settle();
  };
  expectListed('C A B Left');

  // "Left" comes to stand a little higher than A, which makes room below it.
  const found = { A: 185, B: 245, Left: 180 };
  // By height, Left at 180 comes before A at 185 and B at 245. Left also changes sides, from x =
  // -200 to 200.
  const nodes = Object.entries(found).map(([name, y]) => ({
    id: idOf(name),
    ssid: name,
    pos: { x: 200, y },
  }));
  const answer = readAnswer({ nodes, edges: [] });
  if (!answer) throw new Error('The answer could not be read');
  const { map, stack } = ada.opened;
  // The ids are those of topics on the map, so this creates none, and the new order comes from the
  // layout.
  const brought = mergeAnswer(map, answer);
  applyLayout(map, brought, readLayout(map, brought, answer));
  expectListed('C Left A B');
  stack.undo();
  expectListed('C A B Left');
});
