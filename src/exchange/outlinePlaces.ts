/** Where the topics of an outline stand: each has its subtopics in a column beside it, and none lies over another. */
import { type MapPoint, Point } from '../foundation/point.ts';
import { RectF } from '../foundation/rect.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { getLastPlace } from '../model/live/overlays.ts';
import { growsLeft } from '../model/live/room/growsLeft.ts';
import { branchOf } from '../model/live/walks.ts';

const GAP = 50;
/** On the left, short topics stand as far away as if they had some letters more. */
const GAP_LEFT = 110;
/** The least distance between topics that stand over each other. */
export const MARGIN = 10;

/** By column: the room of a topic of one line, and how far its top lies above the middle of that. */
const ONLY = { room: 50, rise: 20 };
const FIRST = { room: 50, rise: 5 };
const LATER = { room: 40, rise: 10 };

/** The left top corners of the outline's first topics, which hang on `host` or float, and of all below them. */
export function placeOutline(
  map: PMapDocument,
  first: readonly PTopic[],
  host: PTopic | null,
): Map<PTopic, MapPoint> {
  const places = host
    ? placeColumns(first, host.box.rect, growsLeft(host))
    : placeColumns(first, besidePlace(getLastPlace(map)), false);
  const others = map.topics.filter((topic) => topic.isVisible && !places.has(topic));
  const way = wayToFreeRoom(
    areaAround(places),
    others.map(({ box }) => box.rect),
  );
  for (const place of places.values()) place.y += way;
  return places;
}

/** The topics come to stand over the place itself. */
const besidePlace = ({ x, y }: MapPoint) => new RectF(x - 2 * GAP, y);

function placeColumns(first: readonly PTopic[], host: RectF, toLeft: boolean): Map<PTopic, MapPoint> {
  const firstUsual = new Map(first.map((topic) => [topic, first.length > 1 ? FIRST : ONLY]));
  const usualOf = (topic: PTopic) => firstUsual.get(topic) ?? LATER;
  /** How far a topic of several lines goes beyond the usual room. */
  const excessOf = (topic: PTopic) => Math.max(0, topic.box.rect.height + MARGIN - usualOf(topic).room);

  const rooms = new Map<PTopic, number>();
  const heightOf = (column: readonly PTopic[]) =>
    column.reduce((height, topic) => height + (rooms.get(topic) ?? 0), 0);
  for (const topic of first.flatMap(branchOf).reverse()) {
    rooms.set(topic, Math.max(usualOf(topic).room + excessOf(topic), heightOf(topic.children)));
  }

  const places = new Map<PTopic, MapPoint>();
  const placeColumn = (column: readonly PTopic[], beside: RectF) => {
    let top = beside.getCenter().y - heightOf(column) / 2;
    for (const topic of column) {
      const { width } = topic.box.rect;
      const x = toLeft ? beside.left - Math.max(GAP_LEFT, width + GAP) : beside.right + GAP;
      const room = rooms.get(topic) ?? 0;
      places.set(topic, new Point(x, top + room / 2 - usualOf(topic).rise - excessOf(topic) / 2));
      top += room;
    }
  };
  placeColumn(first, host);
  // Goes on to the places that are added on the way.
  for (const [topic, place] of places) placeColumn(topic.children, areaAt(topic, place));
  return places;
}

const areaAt = ({ box }: PTopic, place: MapPoint) => RectF.at(place, box.size);

function areaAround(places: ReadonlyMap<PTopic, MapPoint>): RectF {
  const [first = RectF.empty, ...others] = Array.from(places, ([topic, place]) => areaAt(topic, place));
  for (const other of others) first.union(other);
  return first;
}

/** How far down an area has to go to lie over none of the others. */
export function wayToFreeRoom({ top: start, height, left, right }: RectF, others: readonly RectF[]): number {
  let top = start;
  const near = others.filter((other) => other.left < right && other.right > left);
  for (const other of near.sort((a, b) => a.top - b.top)) {
    const isApart = other.top >= top + height + MARGIN || other.bottom + MARGIN <= top;
    if (!isApart) top = other.bottom + MARGIN;
  }
  return top - start;
}
