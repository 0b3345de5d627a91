import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { EditKind } from '../../properties/edits.ts';
import { Past } from '../clearance/past.ts';
import { edit } from '../edit.ts';
import type { MapItem } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import type { OpenStep } from '../ports.ts';
import { branchWithCallouts, withoutDescendants } from '../walks.ts';
import { moveAside } from './moveAside.ts';
import { moveAndRecord } from './moveBranch.ts';
import { centersOf } from './offsetWithLine.ts';
import { listBeside, sideOf, sortedByHeight, updateSiblingOrder } from './siblingOrder.ts';

/**
 * Moves the selected subtopics, with their branches, past the next siblings above or below. Returns false when none of them has
 * a sibling there.
 */
export function passSiblings(map: MindMap, direction: 'up' | 'down'): boolean {
  const selected = new Set<MapItem>(map.selectedTopics);
  const nextTo = (topic: Topic, side = sideOf(topic)) => {
    const place = side.indexOf(topic);
    const further = direction === 'up' ? side.slice(0, place).reverse() : side.slice(place + 1);
    // Those beside the topic are not in its way.
    const next = further.find(({ box }) => !isBeside(box.rect, topic.box.rect));
    return next && !selected.has(next) ? next : undefined;
  };
  const moving = sortedByHeight(withoutDescendants(map.selectedTopics));
  // The foremost ones move first, to make way for those behind them.
  if (direction === 'down') moving.reverse();
  if (!moving.some((topic) => nextTo(topic, sortedByHeight(sideOf(topic))))) return false;

  const { method_Switch_Topic_Position, method_Switch_Selected_Position } = EditKind;
  edit(map, selected.size === 1 ? method_Switch_Topic_Position : method_Switch_Selected_Position, (step) => {
    const before = new Map<Topic, MapPoint>();
    const past = new Past();
    // From here on, the order of the siblings counts: those that have moved are not at their final heights yet.
    updateSiblingOrder(moving);
    for (const topic of moving) {
      const next = nextTo(topic);
      if (!next) continue;
      // A sibling that several topics pass has moved already.
      for (const [each, center] of centersOf([topic, next].flatMap(branchWithCallouts)))
        if (!before.has(each)) before.set(each, center);
      changePlaces(step, direction === 'up' ? [next, topic] : [topic, next]);
      past.noteChangedPlaces(topic, next, before);
    }
    moveAside(step, map, past, before);
    // Where siblings stood side by side, one may have gone past several of them.
    updateSiblingOrder(moving);
  });
  return true;
}

/** Puts the upper branch below the lower one. Together they take the same rows as before, so that nothing else has to move. */
function changePlaces(step: OpenStep, [upper, lower]: readonly [Topic, Topic]): void {
  const [above, below] = [upper.box.branchArea(boxWithImage), lower.box.branchArea(boxWithImage)];
  const up = Math.min(above.top, below.top) - below.top;
  const down = Math.max(above.bottom, below.bottom) - above.bottom;
  moveAndRecord(step, lower, new Point(0, up));
  moveAndRecord(step, upper, new Point(0, down));
  listBeside([upper], lower, false);
}

/** Whether siblings that are not selected stand above or below the topic. */
export const isInColumn = (topic: Topic): boolean =>
  sideOf(topic).some((other) => !other.isSelected && !isBeside(other.box.rect, topic.box.rect));

/** Whether the boxes are side by side, so that neither is above the other. */
const isBeside = (a: Rect, b: Rect) =>
  a.top < b.bottom && b.top < a.bottom && (a.right <= b.left || b.right <= a.left);
