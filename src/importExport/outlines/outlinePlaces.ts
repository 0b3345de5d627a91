/** Places the topics of an outline as if the user had typed them one by one. The map then makes room for them in the same way. */
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import {
  columnMiddleOffset,
  FROM_PARENT,
  isRoot,
  middleYBelow,
  SPACING,
} from '../../model/live/clearance/column.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { growsLeft, isLeftOf } from '../../model/live/measures/growsLeft.ts';
import { tieBox } from '../../model/live/measures/tieBox.ts';
import { getPastePoint } from '../../model/live/overlays.ts';
import { branchOf } from '../../model/live/walks.ts';

/** The smallest distance between topics above each other. */
export const TOPIC_GAP = 10;
/**
 * For separate trees: `corner` leads from the wanted place to the left top corner of a topic, `spacing` is the least distance
 * between the middles of two trees, and `margin` that between two branches.
 */
const TREE = { corner: new Point(-50, -20), spacing: 50, margin: 24 };

/** Returns left top corners for the topics of the outline. `first` are its top level: children of `parent`, or floating topics. */
export function placeOutline(
  map: MindMap,
  first: readonly Topic[],
  parent: Topic | null,
): Map<Topic, MapPoint> {
  if (!parent) return placeTrees(map, first);
  const places = new Map<Topic, MapPoint>();
  const isNew = new Set(first);
  for (const toLeft of [true, false]) {
    const column = first.filter((topic) => comesLeft(topic, parent) === toLeft);
    const former = parent.children.filter((topic) => !isNew.has(topic)).map(({ box }) => box.rect);
    const beside = former.filter((rect) => isLeftOf(rect, parent.box.rect) === toLeft);
    const above = beside.toSorted((a, b) => a.bottom - b.bottom).at(-1);
    placeColumn(places, column, {
      parent,
      rect: parent.box.rect,
      toLeft,
      above,
      middle: columnMiddleOffset(parent, column.length),
    });
    placeBelow(places, column, toLeft);
  }
  return places;
}

/** Main topics already stand on alternating sides, and keep them. All others are on the side of their branch. */
const comesLeft = ({ box }: Topic, parent: Topic) =>
  isRoot(parent) ? box.rect.left < parent.box.rect.left : growsLeft(parent);

interface Beside {
  readonly parent: Topic;
  /** The place that the parent will have. */
  readonly rect: Rect;
  readonly toLeft: boolean;
  /** The lowest topic that is there already. */
  readonly above?: Rect | undefined;
  /** How far the middle of the column is below that of the parent, if there are no other topics yet. */
  readonly middle?: number;
}

function placeColumn(
  places: Map<Topic, MapPoint>,
  column: readonly Topic[],
  { parent, rect, toLeft, above, middle = 0 }: Beside,
): void {
  const edge = toLeft ? (above?.right ?? rect.left - FROM_PARENT) : (above?.left ?? rect.right + FROM_PARENT);
  let last = above;
  const boxes = column.map(({ box }) => {
    const { width, height } = box.rect;
    const center = last ? middleYBelow(parent, last, height) : 0;
    last = new Rect(toLeft ? edge - width : edge, center - height / 2, width, height);
    return last;
  });
  // Without a topic above, the column begins at 0 and is moved to its place here.
  const down = above ? 0 : rect.getCenter().y + middle - (last?.getCenter().y ?? 0) / 2;
  for (const [index, topic] of column.entries()) {
    const { x = 0, y = 0 } = boxes[index] ?? {};
    places.set(topic, new Point(x, y + down));
  }
}

/** Places the descendants of these topics, which have their places already. */
function placeBelow(places: Map<Topic, MapPoint>, topics: readonly Topic[], toLeft: boolean): void {
  for (const parent of topics.flatMap(branchOf)) {
    const rect = Rect.at(places.get(parent) ?? parent.box.position, parent.box.size);
    placeColumn(places, parent.children, { parent, rect, toLeft });
  }
}

/** How far a topic's whole branch extends above and below the topic's middle, when the map has made room for it. */
interface Reach {
  readonly up: number;
  readonly down: number;
}

function reachOf({ box, children }: Topic, below: readonly Reach[], spacing: number): Reach {
  const half = box.rect.height / 2;
  if (children.length === 0) return { up: half, down: half };
  const heights = middlesOf(below, spacing);
  const middle = (heights.at(-1) ?? 0) / 2;
  const up = Math.max(half, middle + (below[0]?.up ?? 0));
  return { up, down: Math.max(half, middle + (below.at(-1)?.down ?? 0)) };
}

/** The middles of topics in a column, relative to that of the first one. */
function middlesOf(reaches: readonly Reach[], spacing: number): number[] {
  let height = 0;
  return reaches.map(({ up }, i) => {
    const above = reaches[i - 1];
    if (above) height += Math.max(spacing, above.down + TREE.margin + up);
    return height;
  });
}

/** Places separate trees below each other, where the user touched the map last or in the nearest free space further down. */
function placeTrees(map: MindMap, roots: readonly Topic[]): Map<Topic, MapPoint> {
  const reaches = new Map<Topic, Reach>();
  const reachesOf = (topics: readonly Topic[]) => topics.flatMap((topic) => reaches.get(topic) ?? []);
  for (const topic of roots.flatMap(branchOf).reverse()) {
    const spacing = isRoot(topic) ? SPACING.main : SPACING.sub;
    reaches.set(topic, reachOf(topic, reachesOf(topic.children), spacing));
  }
  const all = reachesOf(roots);
  const heights = middlesOf(all, TREE.spacing);
  const height = (all[0]?.up ?? 0) + (heights.at(-1) ?? 0) + (all.at(-1)?.down ?? 0);
  const places = new Map<Topic, MapPoint>();
  const { x, y } = getPastePoint(map).plus(TREE.corner);
  const top = y + ((roots[0]?.box.rect.height ?? 0) - height) / 2;
  for (const [i, root] of roots.entries()) {
    const middle = top + (all[0]?.up ?? 0) + (heights[i] ?? 0);
    places.set(root, new Point(x, middle - root.box.rect.height / 2));
  }
  placeBelow(places, roots, false);
  const others = map.topics.filter((topic) => topic.isVisible && !places.has(topic));
  const { left, width } = areaAround(places);
  const offset = offsetToFreeRoom(new Rect(left, top, width, height), others.flatMap(boxAndLine));
  for (const place of places.values()) place.y += offset;
  return places;
}

/** The topic and the line to its parent. A tree on that line would be moved aside with the next change there. */
function boxAndLine(topic: Topic): Rect[] {
  const { parentTopic: parent, isSubtopic, box } = topic;
  return parent && isSubtopic ? [box.rect, tieBox(parent, parent.box.rect, box.rect)] : [box.rect];
}

function areaAround(places: ReadonlyMap<Topic, MapPoint>): Rect {
  const [first = Rect.empty, ...others] = Array.from(places, ([{ box }, place]) => Rect.at(place, box.size));
  for (const other of others) first.include(other);
  return first;
}

/** How far an area has to move down so that it overlaps none of the others. */
function offsetToFreeRoom({ top: start, height, left, right }: Rect, others: readonly Rect[]): number {
  let top = start;
  const near = others.filter((other) => other.left < right + TOPIC_GAP && other.right > left - TOPIC_GAP);
  for (const other of near.sort((a, b) => a.top - b.top)) {
    const isApart = other.top >= top + height + TOPIC_GAP || other.bottom + TOPIC_GAP <= top;
    if (!isApart) top = other.bottom + TOPIC_GAP;
  }
  return top - start;
}
