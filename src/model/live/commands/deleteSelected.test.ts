import { expect, test } from 'vitest';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { lastStep, select } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { topicsFromBottom } from '../walks.ts';
import { createBoundary, createRelationship } from './createLines.ts';
import { deleteSelected } from './deleteSelected.ts';

const MAP = 'C\n  A\n    A1\n    (K)\n  B\n  D';

test('what hangs on an item is deleted before it, and all of it fades out', () => {
  const { map, topic, frames, stack } = openTestMap(MAP);
  const relationship = createRelationship(map, topic('B'), topic('A'));
  select(map, 'A');
  const [A, shown] = [topic('A'), shownOf(map)];
  deleteSelected(map);
  expect(map.selectedItems).toEqual([]);
  for (const isSeen of [true, false]) {
    frames.run(200);
    expect(shown(() => topicsFromBottom(map).includes(A))).toBe(isSeen);
  }
  const gone = stack.last?.actions.map(({ item }) => item.id);
  expect(gone).toEqual([idOf('A1'), idOf('K'), relationship?.id, idOf('A')]);
  expect(stack.last?.isOpen).toBe(false);
  expect([map.topics.length, map.relationships.length, map.selectedItems.length]).toEqual([3, 0, 0]);
});

test('a topic leaves every boundary that it shares, and takes its own ones with it', () => {
  const { map, topic, frames, stack } = openTestMap(MAP);
  const own = createBoundary(map, [topic('A')]);
  const shared = [
    [topic('A'), topic('B')],
    [topic('D'), topic('A'), topic('B')],
  ].map((topics) => createBoundary(map, topics));
  select(map, 'A');
  deleteSelected(map, true);
  frames.run(400);
  const ids = (names: string) => [...names].map(idOf).join(',');
  expect(lastStep(stack).slice(0, 3)).toEqual([
    183,
    [187, ids('AB'), ids('B')],
    [187, ids('DAB'), ids('DB')],
  ]);
  expect(map.boundaries).toEqual(shared);
  expect(map.boundaries).not.toContain(own);
});

test('nothing selected, nothing recorded', () => {
  const { map, stack } = openTestMap(MAP);
  deleteSelected(map);
  expect(stack.steps).toEqual([]);
});
