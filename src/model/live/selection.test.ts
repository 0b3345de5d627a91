import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { Relationship } from './items/relationship.ts';
import { Topic } from './items/topic.ts';
import * as selection from './selection.ts';
import { openTestMap } from './testing/openTestMap.ts';

/** Three topics beside each other, the last one hidden, and a relationship. */
function sample() {
  const { map, ui: page, settings } = openTestMap();
  const topicAt = (x: number) => {
    const topic = new Topic(map);
    topic.box.setPosition(new Point(x, 0));
    return topic;
  };
  const [first, second, hidden] = [topicAt(0), topicAt(200), topicAt(400)];
  hidden.visible.setValue(false);
  const relationship = new Relationship(map, first, second);
  return { map, page, settings, first, second, relationship };
}

test('selecting one item calls listeners twice, first with an empty selection', () => {
  const { map, page, first, second } = sample();
  selection.selectionAdd(map, first);
  const selectedCounts: number[] = [];
  map.selectionListeners.add(() => selectedCounts.push(map.selectedItems.length));
  selection.selectOnly(map, second);
  expect(selectedCounts).toEqual([0, 1]);
  expect(page.selectionNotices).toBe(3);
  expect([first.isSelected, map.lastSelectedTopic === second]).toEqual([false, true]);
});

test('many items are selected with one notice: visible ones, topics last', () => {
  const { map, page, first, second, relationship } = sample();
  selection.selectAll(map);
  expect(map.selectedItems).toEqual([relationship, first, second]);
  // The band touches the first topic's right edge.
  selection.setSelectionRectangle(map, new Rect(first.box.rect.right, 0, 10, 10));
  expect(map.selectedItems).toEqual([first]);
  selection.setSelectionRectangle(map, null);
  expect([map.selectedItems.length, page.selectionNotices]).toEqual([1, 2]);
});

test('some topic gets selected unless one was selected last', () => {
  const empty = openTestMap();
  expect(selection.ensureTopicSelected(empty.map)).toBe(true);
  expect([empty.map.lastSelected, empty.ui.selectionNotices]).toEqual([null, 1]);
  const { map, first, relationship } = sample();
  selection.selectOnly(map, relationship);
  expect(selection.ensureTopicSelected(map)).toBe(true);
  expect(map.lastSelectedTopic).toBe(first);
  expect(selection.ensureTopicSelected(map)).toBe(false);
});
