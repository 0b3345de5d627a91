/*
 * Runs `setParent` and `delete` on small maps built from an indented outline, and compares the
 * lists that hold a topic with the type, root type and depth that it has afterwards. The steps
 * within a test share one map, so each expectation builds on the moves before it. One test loads a
 * map style as well, to see which values a moved branch keeps.
 */
import { expect, test } from 'vitest';
import { TopicType } from '../../properties/enums.ts';
import { fakePorts, openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { Boundary } from './boundary.ts';
import type { Topic } from './topic.ts';
import { setParent } from './topicTree.ts';

const { centralElement, topicElement, calloutElement, floatingElement } = TopicType;

/**
 * Indentation gives the parent, and brackets mark a callout: K hangs on A1 beside the subtopic
 * A11. F stands level with C and so is a floating topic.
 */
const OUTLINE = `
  C
    A
      A1
        A11
        (K)
          K1
    B
  F
    F1`;

/**
 * The last two are plain fields that `updateRootTypeAndDepth` has to keep in step with the tree,
 * so a stale one shows up here.
 */
const placeOf = ({ topicType, rootType, depth }: Topic) => [topicType.getValue(), rootType, depth];

test('a moved topic keeps its subtopics, and gets the type of its new place', () => {
  const { map, topic } = openTestMap(OUTLINE);
  const [C, A, A1, B, F, K] = ['C', 'A', 'A1', 'B', 'F', 'K'].map(topic) as [
    Topic,
    Topic,
    Topic,
    Topic,
    Topic,
    Topic,
  ];
  // A11 goes from depth 3 to 1 because its root is now A1. K starts a tree of its own, so K and K1
  // keep their values.
  setParent(A1, null);
  expect([A.children, map.floats]).toEqual([[], [F, A1]]);
  expect([A1, topic('A11'), K, topic('K1')].map(placeOf)).toEqual([
    [floatingElement, floatingElement, 0],
    [topicElement, floatingElement, 1],
    [calloutElement, calloutElement, 0],
    [topicElement, calloutElement, 1],
  ]);
  // B has depth 1, so F gets 2 and F1 gets 3, and both take the root type from C.
  setParent(F, B);
  expect([map.floats, B.children]).toEqual([[A1], [F]]);
  expect([F, topic('F1')].map(placeOf)).toEqual([
    [topicElement, centralElement, 2],
    [topicElement, centralElement, 3],
  ]);
  // Leaving clears `map.central`, but C keeps its type, by which `attach` puts it back.
  setParent(C, null);
  expect([map.central, map.floats]).toEqual([C, [A1]]);
  setParent(C, A1);
  expect([map.central, placeOf(C)]).toEqual([null, [topicElement, floatingElement, 1]]);
  // Below A1 the central topic has become a subtopic. Without the type passed here it would join
  // the floating topics.
  setParent(C, null, centralElement);
  expect([map.central, map.floats]).toEqual([C, [A1]]);
});

test('a detached callout can become a callout again, and its subtopics follow', () => {
  const { topic } = openTestMap(OUTLINE);
  const [K, K1, B] = [topic('K'), topic('K1'), topic('B')];
  setParent(K, null);
  expect(placeOf(K1)).toEqual([topicElement, floatingElement, 1]);
  // The type is set before `attach` picks a list; otherwise B, being a topic, would take K as a
  // subtopic.
  setParent(K, B, calloutElement);
  expect([B.callouts, placeOf(K), placeOf(K1)]).toEqual([
    [K],
    [calloutElement, calloutElement, 0],
    [topicElement, calloutElement, 1],
  ]);
});

test('nothing but callouts hangs on a boundary', () => {
  const { map, topic } = openTestMap(OUTLINE);
  const boundary = new Boundary(map, [topic('A')]);
  // No type is passed: a parent that is not a topic makes a callout of whatever is attached to it.
  setParent(topic('B'), boundary);
  expect([boundary.callouts, placeOf(topic('B'))]).toEqual([
    [topic('B')],
    [calloutElement, calloutElement, 0],
  ]);
});

test('a moved branch takes over the look of its new place, as far as the user has not set it', () => {
  const { map, topic } = openTestMap(mapOf(OUTLINE, { mapStyles: fakePorts().ports.styles.startStyle() }));
  const [A, A1] = [topic('A'), topic('A1')];
  A1.fillColor.setValue('0x123456');
  A.lineColor.setValue('0xabcdef');
  // An automatic text depends on the level, so it changes when A1 moves from depth 2 to depth 1.
  A1.text.setAutomatic(true);
  expect([A1.lineColor.getValue(), A1.text.getValue()]).toEqual(['0xabcdef', 'Subtopic']);
  const width = A1.box.size.width;
  setParent(A1, map.central);
  expect([A1.fillColor.getValue(), A1.text.getValue()]).toEqual(['0x123456', 'Main Topic']);
  expect(A1.lineColor.getValue()).not.toBe('0xabcdef');
  // The size has to be measured anew after the move, for the old one belonged to the former text
  // and look.
  expect(A1.box.size.width).toBeGreaterThan(width);
});

test('a deleted topic is gone from every list', () => {
  const { map, topic } = openTestMap(OUTLINE);
  const [A, A11, F1] = [topic('A'), topic('A11'), topic('F1')];
  const property = F1.propertyList.restore({ name: 'Cost' });
  // Neither has anything attached, as `delete` requires. Its custom properties leave the map with
  // the topic.
  for (const deleted of [A11, F1]) deleted.delete();
  expect([map.topics.includes(A11), map.getTopic(A11.id), map.floats]).toEqual([false, null, [topic('F')]]);
  expect([topic('A1').children, A.children]).toEqual([[], [topic('A1')]]);
  expect(property && map.getCustomProperty(property.id)).toBeNull();
});
