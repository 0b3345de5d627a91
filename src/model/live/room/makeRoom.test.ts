/*
 * Grows random maps as if somebody typed them, and tests after each new topic and at the end
 * whether they are still tidy. `nextTopic` picks where to go on, `phrase` supplies the text, and
 * the new topic is selected so that the next round starts from it. The finished map is then
 * undone, redone, shown in several styles and undone again, and its state is compared with those
 * noted on the way.
 */
import { expect, test } from 'vitest';
import { Draw } from '../../../history/testing/draw.ts';
import { differences, stateOf } from '../../../history/testing/mapState.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { PUserWantedTopicType } from '../../properties/viewEnums.ts';
import { changeText } from '../commands/changeText.ts';
import { createBoundary } from '../commands/createLines.ts';
import { createFloatingInMiddle, createTopicByUser } from '../commands/createTopics.ts';
import { changeMapStyle } from '../commands/mapStyle.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { selectOnly } from '../selection.ts';
import { mapOf } from '../testing/outline.ts';
import { columnsOf, coveredTopics, crossedTexts, disorderedColumns } from '../testing/tidiness.ts';
import { makeRoom } from './makeRoom.ts';

const { sibling, child, callout } = PUserWantedTopicType;

const WORDS =
  'a trip to the old town where we eat grilled sardines at the river before ten in the morning'.split(' ');

/** A short text, or now and then one of several lines. */
function phrase(draw: Draw): string {
  const most = draw.below(6) === 0 ? 20 : 4;
  return Array.from({ length: 1 + draw.below(most) }, () => draw.oneOf(WORDS)).join(' ');
}

/** Mostly goes on beside the last topic, as people do who write down what comes to their mind. */
function nextTopic(map: PMapDocument, draw: Draw): PTopic | null {
  const isShallow = ({ level }: PTopic) => level < 5;
  // In the other cases the selection stays on the topic made last, which the test has selected.
  if (draw.below(4) === 0) selectOnly(map, draw.oneOf(map.topics.filter(isShallow)) ?? null);
  const selected = map.lastSelectedTopic;
  if (!selected || draw.below(40) === 0) return createFloatingInMiddle(map);
  const { level, callouts, isNormalTopic } = selected;
  if (draw.below(12) === 0 && callouts.length < 2 && !selected.isCallout)
    return createTopicByUser(map, callout);
  // A topic that is not a normal one gets a child in any case. The number is drawn only for normal
  // topics below level 4, so another condition here would also shift the later draws of a seed.
  return createTopicByUser(map, !isNormalTopic || (level < 4 && draw.below(3) === 0) ? child : sibling);
}

const seeds = Array.from({ length: 40 }, (_, seed) => seed);

test.each(seeds)('a map that is typed by keys stays tidy: seed %i', (seed) => {
  const draw = new Draw(seed);
  const { map, topic, stack, settle } = openWithHistory(mapOf('C'));
  const before = stateOf(map);
  selectOnly(map, topic('C'));
  for (let count = 20 + draw.below(131); count > 0; count--) {
    // Noted before the new topic exists, so that the order can be checked after it has found its
    // place.
    const columns = columnsOf(map);
    const next = nextTopic(map, draw);
    if (!next) continue;
    changeText(next, phrase(draw));
    if (draw.below(10) === 0) createBoundary(map, [next]);
    selectOnly(map, next);
    settle();
    expect(disorderedColumns(columns)).toEqual([]);
  }
  const expectTidy = () => {
    expect(coveredTopics(map)).toEqual([]);
    expect(crossedTexts(map)).toEqual([]);
    // All topics are handed over once more: no values in the result means that a second pass finds
    // nothing left to do.
    const again = makeRoom(map, new Map(map.topics.map((each) => [each, undefined])));
    expect([...again.values()].map(String)).toEqual([]);
  };
  expectTidy();
  const typed = stateOf(map);
  while (stack.reach.canUndo) stack.undo();
  settle();
  expect(differences(before, stateOf(map), 0.001)).toEqual([]);
  while (stack.reach.canRedo) stack.redo();
  settle();
  // New topics are recorded in whole units.
  expect(differences(typed, stateOf(map))).toEqual([]);
  // Each seed tries seven styles: seed 5 begins with 1 and goes on with 5, 9 and so forth up to
  // 25. Four seeds in a row cover 0 to 27.
  for (let style = seed % 4; style < 28; style += 4) {
    changeMapStyle(map, style);
    expectTidy();
  }
  while (stack.reach.canUndo) stack.undo();
  settle();
  expect(differences(before, stateOf(map), 0.001)).toEqual([]);
});
