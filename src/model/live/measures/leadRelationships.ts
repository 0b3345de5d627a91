import { area } from '../../../foundation/polyline.ts';
import { RectF } from '../../../foundation/rect.ts';
import { type IConnectable, isAlive, isTopic } from '../item.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { branchWithCallouts } from '../walks.ts';
import { calcBoundaries } from './boundaryOrder.ts';
import { Crowd } from './crowd.ts';
import { inOwnOrder } from './relationshipOrder.ts';
import { storedBox, storedEnds } from './storedPlaces.ts';

/**
 * The boxes of all texts, as the lines of a map were led around them last. To look for a way takes about a millisecond,
 * and a map may have hundreds of lines, so that it is done only where something has changed near one.
 */
class Texts {
  readonly #boxes = new Map<PTopic, RectF>();
  /** The same, so that a line passes over most of them at once. Those are in it, too, that have changed since it was made. */
  #crowd = new Crowd<Text>();
  /** The labels of the lines, too: others give way to them. */
  readonly labels = new BoxesOfLines();
  /** A label can cover lines, but stands elsewhere if it can. */
  readonly lines = new BoxesOfLines();

  /** Where these texts have come, gone, moved or changed their size since they were given last. */
  takeChanges(topics: Iterable<PTopic>): RectF[] {
    const changes: RectF[] = [];
    for (const topic of topics) {
      const before = this.#boxes.get(topic);
      const now = topic.isVisible && isAlive(topic) ? storedBox(topic) : undefined;
      if (now ? before?.equals(now) : !before) continue;
      if (before) changes.push(before);
      if (now) changes.push(now);
      if (now) {
        this.#boxes.set(topic, now);
        this.#crowd.add({ topic, around: now });
      } else this.#boxes.delete(topic);
    }
    if (this.#crowd.size > 2 * this.#boxes.size)
      this.#crowd = new Crowd(Array.from(this.#boxes, ([topic, around]) => ({ topic, around })));
    return changes;
  }

  near(area: RectF, except?: ReadonlySet<PTopic>): RectF[] {
    return this.#crowd
      .where((run) => area.isIntersecting(run))
      .filter(({ topic, around }) => area.isIntersecting(around) && this.#boxes.get(topic) === around)
      .filter(({ topic }) => !except?.has(topic))
      .map(({ around }) => around);
  }
}

interface Text {
  readonly topic: PTopic;
  readonly around: RectF;
}

class BoxesOfLines {
  readonly #boxes = new Map<PRelationship, readonly RectF[]>();

  /** The former and the new ones if they are others than last time. */
  take(line: PRelationship, now: readonly RectF[]): readonly RectF[] {
    const before = this.#boxes.get(line) ?? [];
    if (String(before) === String(now)) return [];
    this.#boxes.set(line, now);
    return [...before, ...now];
  }

  /** Those of all lines that are not there any more. */
  takeGone(present: readonly PRelationship[]): RectF[] {
    const lines = new Set(present);
    const gone = [...this.#boxes].filter(([line]) => !lines.has(line));
    for (const [line] of gone) this.#boxes.delete(line);
    return gone.flatMap(([, boxes]) => boxes);
  }
}

const textsOf = new WeakMap<PMapDocument, Texts>();

/** After every change of the map: lines that would run through texts are led around them. */
export function leadRelationships(map: PMapDocument): void {
  const { moved } = map;
  const lines = inOwnOrder(map.relationships.filter(({ isVisible }) => isVisible));
  if (lines.length > 0) {
    calcBoundaries(map);
    const known = textsOf.get(map);
    const texts = known ?? new Texts();
    textsOf.set(map, texts);
    const changes = texts.takeChanges(known ? [...moved].filter(isTopic) : map.topics);
    changes.push(...texts.labels.takeGone(lines));
    const changedLines = texts.lines.takeGone(lines);
    const hasNews = (place: RectF) =>
      [changes, changedLines].some((areas) => areas.some((each) => each.isIntersecting(place)));
    /** Of the lines before. */
    const labels: RectF[] = [];
    const labelsNear = (place: RectF) => labels.filter((box) => box.isIntersecting(place));
    // Callouts follow their lines: if these gave way to them in turn, one change would set off the next. Labels do give way.
    const following = new Set(lines.flatMap(({ callouts }) => callouts.flatMap(branchWithCallouts)));
    // Boundaries and other lines don't tell when they run elsewhere.
    const mayHaveMoved = (end: IConnectable) => !isTopic(end) || moved.has(end);
    for (const [i, line] of lines.entries()) {
      const isTouched = moved.has(line) || mayHaveMoved(line.ref1) || mayHaveMoved(line.ref2);
      // Labels look for room of their own.
      if (!isTouched && !line.hasText && !line.isLedNear(changes)) continue;
      line.findWay((near) => texts.near(near, following), labelsNear, changes);
      line.reCalc();
      line.noteMiddle();
      // Others give way to its label, which has to be the same, too, where the map is opened again.
      line.reCalc(storedEnds(line));
      line.findLabelSpot((near) => [...texts.near(near), ...labelsNear(near)], lines.slice(0, i), hasNews);
      changes.push(...texts.labels.take(line, line.labelBoxes));
      changedLines.push(...texts.lines.take(line, [area(line.bezier.get4Points()) ?? RectF.empty]));
      labels.push(...line.labelBoxes);
      line.reCalc();
    }
  } else textsOf.delete(map);
  moved.clear();
}
