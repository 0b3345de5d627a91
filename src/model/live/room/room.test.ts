/*
 * Checks on small maps which topics give way when one of them grows or is added, and which have to
 * stay. The tests mostly put boxes at fixed points, run a command, and then compare positions or
 * look for covered topics. They never ask for room themselves: the commands have to bring it
 * about.
 */
import { expect, test } from 'vitest';
import { Point } from '../../../foundation/point.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { PUserWantedTopicType } from '../../properties/viewEnums.ts';
import { changeText } from '../commands/changeText.ts';
import { createBoundary } from '../commands/createLines.ts';
import { createFloatingU, createSubtopic, createTopicByUser } from '../commands/createTopics.ts';
import { group } from '../edit.ts';
import type { PTopic } from '../items/topic.ts';
import { select } from '../testing/commands.ts';
import { coveredTopics } from '../testing/tidiness.ts';

const LONG = 'a text that needs far more room than there is beside it';
const { callout } = PUserWantedTopicType;

/**
 * As strings, places noted before a change stay as they were and are compared by value.
 */
const placesOf = (topics: readonly PTopic[]) => topics.map(({ box }) => String(box.position));

test('a topic on the left grows to the left, and its subtopics go aside', () => {
  const { topic } = openWithHistory('C\n  A\n    A1');
  const [A, A1] = [topic('A'), topic('A1')];
  A.box.setCenter(new Point(-200, 0));
  A1.box.setCenter(new Point(-300, 0));
  // Noted before the text grows. This edge may shift by less than one unit, so the added width has
  // to go to the left, towards A1.
  const { right } = A.box.rect;
  changeText(A, LONG);
  expect(Math.abs(A.box.rect.right - right)).toBeLessThan(1);
  expect(A.box.rect.left - A1.box.rect.right).toBeGreaterThanOrEqual(30);
});

test('a place that somebody gives holds, and moves nothing else', () => {
  const { map, topic } = openWithHistory('C\n  A\nF');
  // A copy of the list, so that the topic created below is not among those compared.
  const others = [...map.topics];
  const before = placesOf(others);
  const made = createFloatingU(map, topic('A').box.center);
  expect(made.box.center.equals(topic('A').box.center)).toBe(true);
  expect(placesOf(others)).toEqual(before);
});

test('a floating tree in the way goes as a whole; the central one stays', () => {
  const { map, topic } = openWithHistory('C\nF\n  F1');
  const [C, F, F1] = [topic('C'), topic('F'), topic('F1')];
  // C, F and F1 get the x positions 0, 100 and 200 in one row, so F is the first that C meets when
  // it grows to the right.
  for (const [i, { box }] of [C, F, F1].entries()) box.setPosition(new Point(100 * i, 0));
  // Whoever has seen a topic knows how large it was.
  expect(coveredTopics(map)).toEqual([]);
  changeText(C, LONG);
  expect(String(C.box.position)).toBe('0,0');
  expect(coveredTopics(map)).toEqual([]);
  // Still the distance from 100 to 200: F and F1 have moved by the same amount.
  expect(String(F1.box.position.minus(F.box.position))).toBe('100,0');
});

test('callouts of boundaries keep off the topics inside', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\n    A3');
  const boundary = createBoundary(map, [topic('A')]);
  if (!boundary) throw new Error('No boundary');
  // `createTopicByUser` is given no target, so the boundary has to be selected first.
  select(map, boundary);
  for (let i = 0; i < 3; i++) createTopicByUser(map, callout);
  expect(coveredTopics(map)).toEqual([]);
});

test('many edits make room once, as a part of the same undo', () => {
  const { map, topic, stack } = openWithHistory('C');
  const before = placesOf(map.topics);
  group(map, () => {
    // Twelve main topics with four subtopics each make 60 new topics, all with the long text.
    for (let i = 0; i < 12; i++) {
      const main = createSubtopic(topic('C'));
      changeText(main, LONG);
      for (let j = 0; j < 4; j++) changeText(createSubtopic(main), LONG);
    }
  });
  expect(coveredTopics(map)).toEqual([]);
  stack.undo();
  // A single undo has to restore the places and leave nothing more to undo.
  expect([placesOf(map.topics), stack.reach.canUndo]).toEqual([before, false]);
});

test('a topic that has grown upwards leaves those below it where they are', () => {
  const { map, topic } = openWithHistory('C');
  const mains = ['A', 'B', 'D', 'E', 'F'].map((text, i) => {
    const main = createSubtopic(topic('C'));
    changeText(main, text);
    // The five get the y positions -90, -30, 30, 90 and 150. They are set after the text, so that
    // they replace whatever place the earlier commands chose.
    main.box.setPosition(new Point(200, 60 * i - 90));
    return main;
  });
  // The first topic is left out, as it is the one that may move: it stands on top, with nothing of
  // this column above it.
  const below = placesOf(mains.slice(1));
  if (mains[0]) changeText(mains[0], 'line\n'.repeat(20));
  expect(coveredTopics(map)).toEqual([]);
  expect(placesOf(mains.slice(1))).toEqual(below);
});
