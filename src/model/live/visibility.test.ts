/*
 * Folds and unfolds topics in small maps and compares what is hidden afterwards. The first two
 * tests share a sample with lines, boundaries and callouts and compare the full list of hidden
 * names; the last two follow one callout on a boundary. Each test opens its own map, so no fold
 * carries over.
 */
import { expect, test } from 'vitest';
import { TopicType } from '../properties/enums.ts';
import type { MapItem } from './item.ts';
import { Boundary } from './items/boundary.ts';
import { Relationship } from './items/relationship.ts';
import { Topic } from './items/topic.ts';
import { openTestMap } from './testing/openTestMap.ts';
import { setFolded } from './visibility.ts';

function sample() {
  const { map, topic } = openTestMap(`
    C
      A
        A1
          A11
        A2
        (K)
      B`);
  // Keys are topic texts or made-up names, kept in the order of insertion. `hidden` lists names in
  // that order, so the expected arrays depend on it.
  const items = new Map<string, MapItem>(map.topics.map((item) => [item.text.getValue(), item]));
  const relate = (from: string, to: string) => {
    items.set(`${from}-${to}`, new Relationship(map, topic(from), topic(to)));
  };
  const callout = (name: string, parent: string) => {
    const { calloutElement: topicType } = TopicType;
    // The parent is looked up by name, so a line or boundary must be in `items` before its callout
    // is made.
    items.set(name, new Topic(map, { topicType }, items.get(parent)));
  };
  relate('A', 'B');
  relate('A1', 'A2');
  relate('A11', 'B');
  callout('on A11-B', 'A11-B');
  items.set('around A', new Boundary(map, [topic('A')]));
  items.set('around A1, A2', new Boundary(map, [topic('A1'), topic('A2')]));
  callout('on the boundary', 'around A1, A2');
  const hidden = () => [...items].filter(([, item]) => !item.isVisible).map(([name]) => name);
  return { topic, hidden };
}

/**
 * `A-B` and `around A` are missing, since A itself stays visible. `A11-B` is here although B is
 * visible: a line needs both ends.
 */
const BELOW_A = [...['A1', 'A11', 'A2', 'A1-A2', 'A11-B', 'on A11-B', 'around A1, A2', 'on the boundary']];

test('a folded topic hides its subtopics and all that hangs on them, but nothing that hangs on itself', () => {
  const { topic, hidden } = sample();
  setFolded(topic('A'), true);
  expect(hidden()).toEqual(BELOW_A);
  setFolded(topic('A'), false);
  expect(hidden()).toEqual([]);
});

test('a folded topic stays folded while those above it change', () => {
  const { topic, hidden } = sample();
  setFolded(topic('A1'), true);
  const belowA1 = ['A11', 'A11-B', 'on A11-B'];
  expect(hidden()).toEqual(belowA1);
  setFolded(topic('C'), true);
  setFolded(topic('A'), true);
  expect(hidden()).toContain('A');
  // A shows again, but the fold it got while hidden still counts.
  setFolded(topic('C'), false);
  expect(hidden()).toEqual(BELOW_A);
  setFolded(topic('A'), false);
  expect(hidden()).toEqual(belowA1);
});

test('a callout hides with its boundary, which is not drawn without its first topic', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n    (K)');
  const boundary = new Boundary(map, [topic('A1'), topic('K')]);
  const callout = new Topic(map, { topicType: TopicType.calloutElement }, boundary);
  setFolded(topic('A'), true);
  // K is a callout of A, so it stays visible and keeps the boundary visible. The new callout hides
  // all the same, because A1 comes first in the boundary.
  expect([topic('K').isVisible, callout.isVisible]).toEqual([true, false]);
  setFolded(topic('A'), false);
  expect(callout.isVisible).toBe(true);
});

test('a callout hides with its boundary, too, when only hidden topics are left in that', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n    (K)');
  const boundary = new Boundary(map, [topic('K'), topic('A1')]);
  const callout = new Topic(map, { topicType: TopicType.calloutElement }, boundary);
  setFolded(topic('A'), true);
  const isVisibleWith = (...names: string[]) => {
    boundary.enclose(names.map(topic));
    return callout.isVisible;
  };
  // Both calls change the same boundary, in this order: the callout must hide with A1 alone and
  // come back with K.
  expect([isVisibleWith('A1'), isVisibleWith('K')]).toEqual([false, true]);
});
