/** The arrow keys move the selection to the nearest topic, or with Ctrl to the next relationship or boundary. */
import { Point } from '../../foundation/geometry/point.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { MapObject } from './item.ts';
import type { Boundary } from './items/boundary.ts';
import type { Relationship } from './items/relationship.ts';
import type { Topic } from './items/topic.ts';
import { lastTopic } from './lastPlace.ts';
import type { MindMap } from './map.ts';
import { sideOf, sortedByHeight } from './placement/siblingOrder.ts';
import { ensureTopicSelected, selectionAdd, selectionRemove, selectOnly } from './selection.ts';
import { dependenciesOf } from './walks.ts';

export enum MoveDirection {
  right = 1,
  down = 2,
  left = 3,
  up = 4,
}

interface Side {
  /** The middle of the edge that the way crosses. */
  edgeMiddle(rect: Rect, center: Point): Point;
  isAhead(offset: Point): boolean;
}

const SIDES: Record<MoveDirection, Side> = {
  [MoveDirection.right]: {
    edgeMiddle: ({ right }, { y }) => new Point(right, y),
    isAhead: ({ x }) => x >= 0,
  },
  [MoveDirection.down]: {
    edgeMiddle: ({ bottom }, { x }) => new Point(x, bottom),
    isAhead: ({ y }) => y >= 0,
  },
  [MoveDirection.left]: { edgeMiddle: ({ left }, { y }) => new Point(left, y), isAhead: ({ x }) => x < 0 },
  [MoveDirection.up]: { edgeMiddle: ({ top }, { x }) => new Point(x, top), isAhead: ({ y }) => y < 0 },
};

/**
 * Selects the nearest topic beyond that edge of the selected one, however far to the side it stands. With nothing
 * selected, the way begins where the user was last.
 */
export function selectNeighbour(map: MindMap, direction: MoveDirection): void {
  if (map.lastSelected && ensureTopicSelected(map)) return;
  const start = map.lastSelectedTopic ?? (map.userState.lastPlace && lastTopic(map));
  const nearest = start && nearestTopic(map, start, SIDES[direction]);
  if (nearest) selectOnly(map, nearest);
  else if (!map.lastSelectedTopic) selectOnly(map, lastTopic(map));
}

/**
 * Adds the next subtopic above or below to the selection, or else the nearest topic on that side. If it is selected already,
 * removes the last selected one instead.
 */
export function extendSelection(map: MindMap, direction: MoveDirection): void {
  const last = map.lastSelectedTopic;
  if (!last) {
    selectNeighbour(map, direction);
    return;
  }
  const nearest = nextInColumn(last, direction) ?? nearestTopic(map, last, SIDES[direction]);
  if (nearest?.isSelected) selectionRemove(map, last);
  else if (nearest) selectionAdd(map, nearest);
}

/** Selects the relationships and boundaries one after the other, those of the selected topic first. */
export function selectLine(map: MindMap, step: 1 | -1): Relationship | Boundary | undefined {
  const { lastSelected } = map;
  const lines = [...map.relationships, ...map.boundaries].filter(({ isVisible }) => isVisible);
  const items: readonly (MapObject | null)[] = lines;
  const at = items.indexOf(lastSelected);
  const first = lines.findIndex((line) => dependenciesOf(line).some((item) => item === lastSelected));
  const next = lines.at(at < 0 ? Math.max(0, first) : (at + step) % lines.length);
  if (next) selectOnly(map, next);
  return next;
}

const STEPS: Partial<Record<MoveDirection, 1 | -1>> = { [MoveDirection.down]: 1, [MoveDirection.up]: -1 };

/** The middle of a short text may be further away than that of a long one behind it. */
function nextInColumn(topic: Topic, direction: MoveDirection): Topic | undefined {
  const step = STEPS[direction];
  const column = sortedByHeight(sideOf(topic));
  return step && column[column.indexOf(topic) + step];
}

function nearestTopic(map: MindMap, { id, box }: Topic, side: Side | undefined): Topic | undefined {
  // Other programs may pass a direction that does not exist.
  if (!side) return undefined;
  const start = side.edgeMiddle(box.rect, box.center);
  let nearest: Topic | undefined;
  let shortest = Number.POSITIVE_INFINITY;
  for (const topic of map.topics) {
    if (topic.id === id || !topic.isVisible) continue;
    const offset = topic.box.center.minus(start);
    if (!side.isAhead(offset) || offset.length >= shortest) continue;
    nearest = topic;
    shortest = offset.length;
  }
  return nearest;
}
