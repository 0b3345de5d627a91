/*
 * Places three topics by hand and checks which one is selected after an arrow key, starting from a
 * topic or from a relationship.
 */
import { expect, test } from 'vitest';
import { Point } from '../../foundation/point.ts';
import { PRelationship } from './items/relationship.ts';
import { keyboardMove, MoveDirection } from './keyboardMove.ts';
import { selectOnly } from './selection.ts';
import { openTestMap } from './testing/openTestMap.ts';

test('arrow keys go to the nearest topic beyond the edge', () => {
  const { map, topic, page } = openTestMap('C\n  A\n  B');
  const [C, A, B] = [topic('C'), topic('A'), topic('B')];
  const { right, bottom } = C.box.rect;
  A.box.setCenter(new Point(right + 100, C.box.center.y));
  B.box.setCenter(new Point(right + 60, C.box.center.y - 70));
  // Selects the start afresh each time, so no call depends on where the previous one ended.
  const moveFrom = (start: typeof C | PRelationship, direction: MoveDirection) => {
    selectOnly(map, start);
    keyboardMove(map, direction);
    return map.lastSelectedTopic;
  };
  // From the middle of the right edge of C, B is about 92 away (60 across, 70 up) and A is 100.
  expect(moveFrom(C, MoveDirection.right)).toBe(B);
  // A topic right above the edge counts for that side, and not for the other.
  B.box.setCenter(new Point(right, bottom + 10));
  expect(moveFrom(C, MoveDirection.right)).toBe(B);
  expect(moveFrom(C, MoveDirection.down)).toBe(B);
  // From here the count covers one `moveFrom`, that is, both its selecting and its move. Nothing
  // lies to the left, so C stays selected.
  page.selectionNotices = 0;
  expect(moveFrom(C, MoveDirection.left)).toBe(C);
  expect(page.selectionNotices).toBe(2);
  // A first press only brings the selection to the topics.
  expect(moveFrom(new PRelationship(map, A, B), MoveDirection.right)).toBe(C);
});
