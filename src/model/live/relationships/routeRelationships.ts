import { boundsOf } from '../../../foundation/geometry/polyline.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { type Connectable, isAlive, isTopic } from '../item.ts';
import type { Relationship } from '../items/relationship.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { updateOutlines } from '../measures/boundaryOrder.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import { branchWithCallouts } from '../walks.ts';
import { inDrawingOrder } from './relationshipOrder.ts';
import { storedBox, storedEnds } from './storedPlaces.ts';

/**
 * The boxes of all topics, as they were when lines were last led around them. Finding a route takes about a millisecond, and a
 * map may have hundreds of lines, so it is done only for lines near which something has changed.
 */
class TopicBoxes {
  readonly #boxes = new Map<Topic, Rect>();
  /** The boxes for fast searches by place. It also holds outdated ones, which `near` leaves out. */
  #index = new PlaceIndex<PlacedTopic>();
  /** The labels of the lines, which other lines and labels avoid. */
  readonly labels = new BoxesOfLines();
  /** The lines themselves. A label can cover them, but avoids them if it can. */
  readonly lines = new BoxesOfLines();

  /** Updates the boxes of these topics. Returns the old and new boxes of those that have changed. */
  update(topics: Iterable<Topic>): Rect[] {
    const changes: Rect[] = [];
    for (const topic of topics) {
      const oldBox = this.#boxes.get(topic);
      const newBox = topic.isVisible && isAlive(topic) ? storedBox(topic) : undefined;
      if (newBox ? oldBox?.equals(newBox) : !oldBox) continue;
      if (oldBox) changes.push(oldBox);
      if (newBox) changes.push(newBox);
      if (newBox) {
        this.#boxes.set(topic, newBox);
        this.#index.add({ topic, bounds: newBox });
      } else this.#boxes.delete(topic);
    }
    if (this.#index.size > 2 * this.#boxes.size)
      this.#index = new PlaceIndex(Array.from(this.#boxes, ([topic, bounds]) => ({ topic, bounds })));
    return changes;
  }

  near(area: Rect, except?: ReadonlySet<Topic>): Rect[] {
    return this.#index
      .candidates((run) => area.isIntersecting(run))
      .filter(({ topic, bounds }) => area.isIntersecting(bounds) && this.#boxes.get(topic) === bounds)
      .filter(({ topic }) => !except?.has(topic))
      .map(({ bounds }) => bounds);
  }
}

interface PlacedTopic {
  readonly topic: Topic;
  readonly bounds: Rect;
}

class BoxesOfLines {
  readonly #boxes = new Map<Relationship, readonly Rect[]>();

  /** Stores the boxes of a line. Returns the old and the new ones if they differ, else none. */
  update(line: Relationship, now: readonly Rect[]): readonly Rect[] {
    const before = this.#boxes.get(line) ?? [];
    if (String(before) === String(now)) return [];
    this.#boxes.set(line, now);
    return [...before, ...now];
  }

  /** Forgets all lines that are not present any more, and returns their boxes. */
  removeOthers(present: readonly Relationship[]): Rect[] {
    const lines = new Set(present);
    const gone = [...this.#boxes].filter(([line]) => !lines.has(line));
    for (const [line] of gone) this.#boxes.delete(line);
    return gone.flatMap(([, boxes]) => boxes);
  }
}

const boxesByMap = new WeakMap<MindMap, TopicBoxes>();

/** Leads relationships around texts that they would run through. Called after every change of the map. */
export function routeRelationships(map: MindMap): void {
  const { changedSinceRouting } = map;
  for (const line of map.relationships) if (!line.isVisible) line.moveMiddleWithEnds();
  const lines = inDrawingOrder(map.relationships.filter(({ isVisible }) => isVisible));
  if (lines.length > 0) {
    updateOutlines(map);
    const existing = boxesByMap.get(map);
    const boxes = existing ?? new TopicBoxes();
    boxesByMap.set(map, boxes);
    const changes = boxes.update(existing ? [...changedSinceRouting].filter(isTopic) : map.topics);
    changes.push(...boxes.labels.removeOthers(lines));
    const changedLines = boxes.lines.removeOthers(lines);
    const hasChangesIn = (place: Rect) =>
      [changes, changedLines].some((areas) => areas.some((each) => each.isIntersecting(place)));
    /** The labels of the lines that come before in the loop. */
    const labels: Rect[] = [];
    const labelsNear = (place: Rect) => labels.filter((box) => box.isIntersecting(place));
    // Lines ignore callouts of lines: these follow their lines, so one change would set off the next. Labels do avoid them.
    const onLines = new Set(lines.flatMap(({ callouts }) => callouts.flatMap(branchWithCallouts)));
    // Only topics are sure to be in `changedSinceRouting`: boundaries and lines that just follow their topics are not.
    const mayHaveMoved = (end: Connectable) => !isTopic(end) || changedSinceRouting.has(end);
    for (const [i, line] of lines.entries()) {
      const isTouched = changedSinceRouting.has(line) || mayHaveMoved(line.ref1) || mayHaveMoved(line.ref2);
      // Lines with a text are not skipped: `findLabelSpot` checks by itself whether anything has changed for the label.
      if (!isTouched && !line.hasText && !line.isRouteNear(changes)) continue;
      line.findRoute((area) => boxes.near(area, onLines), labelsNear, changes);
      line.recalculate();
      line.rememberMiddle();
      // The label's place is found for the stored places of the ends, so that it is the same when the map is opened again.
      line.recalculate(storedEnds(line));
      line.findLabelSpot(
        (area) => [...boxes.near(area), ...labelsNear(area)],
        lines.slice(0, i),
        hasChangesIn,
      );
      changes.push(...boxes.labels.update(line, line.labelBoxes));
      changedLines.push(...boxes.lines.update(line, [boundsOf(line.bezier.get4Points()) ?? Rect.empty]));
      labels.push(...line.labelBoxes);
      line.recalculate();
    }
  } else boxesByMap.delete(map);
  changedSinceRouting.clear();
}
