import { expect, it, vi } from 'vitest';
import { createTopicForUser } from '../model/live/commands/createTopics.ts';
import { toggleFolded } from '../model/live/commands/fold.ts';
import { selectOnly } from '../model/live/selection.ts';
import { mapRecord } from '../model/live/storage/saveMap.ts';
import { NewTopicKind } from '../model/properties/viewEnums.ts';
import { openShared } from './testing/openWithHistory.ts';

it('a branch that somebody folds stays unfolded where one works in it, and new topics are seen there', () => {
  vi.useFakeTimers();
  const { mine, theirs } = openShared('C\n  A\n    A1\n      A2\n  B');
  selectOnly(mine.map, mine.topic('A1'));
  toggleFolded(theirs.topic('A'));
  const seen = ({ map }: typeof mine) => map.topics.filter(({ isVisible }) => isVisible).length;
  expect([seen(mine), seen(theirs)]).toEqual([5, 3]);
  // The branch is stored as all others see it, and stays unfolded here.
  const hidden = mapRecord(mine.map).topics.filter(({ visible }) => !visible);
  expect(hidden.map(({ text }) => text)).toEqual(['A1', 'A2']);
  expect(seen(mine)).toBe(5);

  const sibling = createTopicForUser(mine.map, NewTopicKind.sibling);
  expect(sibling?.parentTopic).toBe(mine.topic('A'));
  expect([seen(mine), seen(theirs)]).toEqual([6, 3]);
  expect([mine, theirs].map(({ topic }) => topic('A').collapsed.getValue())).toEqual([true, true]);

  // The first case is a moment without a selection, as between selecting two topics.
  for (const [name, count] of [
    [null, 6],
    ['A2', 6],
    ['A', 6],
    ['B', 3],
  ] as const) {
    selectOnly(mine.map, name && mine.topic(name));
    vi.advanceTimersByTime(1);
    expect(seen(mine)).toBe(count);
  }
  toggleFolded(mine.topic('A'));
  expect([seen(mine), seen(theirs)]).toEqual([6, 6]);
  vi.useRealTimers();
});
