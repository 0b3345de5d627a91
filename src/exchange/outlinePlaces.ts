/** Where the topics of an outline stand: as if they had been typed. The map then makes room for them as for those. */
import { type MapPoint, Point } from '../foundation/point.ts';
import { RectF } from '../foundation/rect.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { getLastPlace } from '../model/live/overlays.ts';
import { FROM_PARENT, heightBelow, isRoot, middleBelow } from '../model/live/room/column.ts';
import { growsLeft, isLeftOf } from '../model/live/room/growsLeft.ts';
import { lineBetween } from '../model/live/room/lineBetween.ts';
import { branchOf } from '../model/live/walks.ts';

/** The least distance between topics that stand over each other. */
export const MARGIN = 10;
/** The left top corner of a tree, from the middle of its room, and what a topic takes of that room. */
const TREE = { corner: new Point(-50, -20), step: 50, margin: 24 };

/** The left top corners of the outline's first topics, which hang on `host` or float, and of all below them. */
export function placeOutline(
  map: PMapDocument,
  first: readonly PTopic[],
  host: PTopic | null,
): Map<PTopic, MapPoint> {
  if (!host) return placeTrees(map, first);
  const places = new Map<PTopic, MapPoint>();
  const isNew = new Set(first);
  for (const toLeft of [true, false]) {
    const column = first.filter((topic) => comesLeft(topic, host) === toLeft);
    const former = host.children.filter((topic) => !isNew.has(topic)).map(({ box }) => box.rect);
    const beside = former.filter((rect) => isLeftOf(rect, host.box.rect) === toLeft);
    const above = beside.toSorted((a, b) => a.bottom - b.bottom).at(-1);
    placeColumn(places, column, {
      host,
      rect: host.box.rect,
      toLeft,
      above,
      middle: middleBelow(host, column.length),
    });
    placeBelow(places, column, toLeft);
  }
  return places;
}

/** Main topics have got their sides in turn. */
const comesLeft = ({ box }: PTopic, host: PTopic) =>
  isRoot(host) ? box.rect.left < host.box.rect.left : growsLeft(host);

interface Beside {
  readonly host: PTopic;
  /** Where the host is going to stand. */
  readonly rect: RectF;
  readonly toLeft: boolean;
  /** The last one of those that stand there already. */
  readonly above?: RectF | undefined;
  /** How far the middle of the column is to be below that of the host when nothing stands there. */
  readonly middle?: number;
}

function placeColumn(
  places: Map<PTopic, MapPoint>,
  column: readonly PTopic[],
  { host, rect, toLeft, above, middle = 0 }: Beside,
): void {
  const edge = toLeft ? (above?.right ?? rect.left - FROM_PARENT) : (above?.left ?? rect.right + FROM_PARENT);
  let last = above;
  const boxes = column.map(({ box }) => {
    const { width, height } = box.rect;
    const center = last ? heightBelow(host, last, height) : 0;
    last = new RectF(toLeft ? edge - width : edge, center - height / 2, width, height);
    return last;
  });
  // The first one stands at 0 until the others are there.
  const down = above ? 0 : rect.getCenter().y + middle - (last?.getCenter().y ?? 0) / 2;
  for (const [index, topic] of column.entries()) {
    const { x = 0, y = 0 } = boxes[index] ?? {};
    places.set(topic, new Point(x, y + down));
  }
}

/** Places what is below topics that have their places. */
function placeBelow(places: Map<PTopic, MapPoint>, topics: readonly PTopic[], toLeft: boolean): void {
  for (const host of topics.flatMap(branchOf)) {
    const rect = RectF.at(places.get(host) ?? host.box.position, host.box.size);
    placeColumn(places, host.children, { host, rect, toLeft });
  }
}

/** Trees of their own stand one below the other where the map was touched last, or below all that is there. */
function placeTrees(map: PMapDocument, roots: readonly PTopic[]): Map<PTopic, MapPoint> {
  const rooms = new Map<PTopic, number>();
  const roomOf = (topics: readonly PTopic[]) =>
    topics.reduce((room, topic) => room + (rooms.get(topic) ?? 0), 0);
  for (const topic of roots.flatMap(branchOf).reverse()) {
    const own = Math.max(TREE.step, topic.box.rect.height + TREE.margin);
    const { children } = topic;
    rooms.set(topic, children.length > 0 ? Math.max(own, roomOf(children)) + TREE.margin : own);
  }
  const places = new Map<PTopic, MapPoint>();
  const { x, y } = getLastPlace(map);
  let top = y - roomOf(roots) / 2;
  for (const root of roots) {
    const room = rooms.get(root) ?? 0;
    places.set(root, new Point(x, top + room / 2).plus(TREE.corner));
    top += room;
  }
  placeBelow(places, roots, false);
  const others = map.topics.filter((topic) => topic.isVisible && !places.has(topic));
  const way = wayToFreeRoom(areaAround(places), others.flatMap(boxAndLine));
  for (const place of places.values()) place.y += way;
  return places;
}

/** What lies on the line to a subtopic would have to go aside with the next change there. */
function boxAndLine(topic: PTopic): RectF[] {
  const { pTarent: host, isNormalTopic, box } = topic;
  return host && isNormalTopic ? [box.rect, lineBetween(host, host.box.rect, box.rect)] : [box.rect];
}

function areaAround(places: ReadonlyMap<PTopic, MapPoint>): RectF {
  const [first = RectF.empty, ...others] = Array.from(places, ([{ box }, place]) =>
    RectF.at(place, box.size),
  );
  for (const other of others) first.union(other);
  return first;
}

/** How far down an area has to go to lie over none of the others. */
export function wayToFreeRoom({ top: start, height, left, right }: RectF, others: readonly RectF[]): number {
  let top = start;
  const near = others.filter((other) => other.left < right + MARGIN && other.right > left - MARGIN);
  for (const other of near.sort((a, b) => a.top - b.top)) {
    const isApart = other.top >= top + height + MARGIN || other.bottom + MARGIN <= top;
    if (!isApart) top = other.bottom + MARGIN;
  }
  return top - start;
}
