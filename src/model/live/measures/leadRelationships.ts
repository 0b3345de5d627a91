import type { RectF } from '../../../foundation/rect.ts';
import { type IConnectable, isAlive, isTopic } from '../item.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { boxOf } from '../room/boxOf.ts';
import { branchWithCallouts } from '../walks.ts';
import { calcBoundaries } from './boundaryOrder.ts';

/**
 * The boxes of all texts, as the lines of a map were led around them last. To look for a way takes about a millisecond,
 * and a map may have hundreds of lines, so that it is done only where something has changed near one.
 */
class Texts {
  readonly #boxes = new Map<PTopic, RectF>();
  /** The labels of the lines, too: others give way to them. */
  readonly #labels = new Map<PRelationship, readonly RectF[]>();

  /** Where these texts have come, gone, moved or changed their size since they were given last. */
  takeChanges(topics: Iterable<PTopic>): RectF[] {
    const changes: RectF[] = [];
    for (const topic of topics) {
      const before = this.#boxes.get(topic);
      const now = topic.isVisible && isAlive(topic) ? boxOf(topic) : undefined;
      if (now ? before?.equals(now) : !before) continue;
      if (before) changes.push(before);
      if (now) changes.push(now);
      if (now) this.#boxes.set(topic, now);
      else this.#boxes.delete(topic);
    }
    return changes;
  }

  /** The same for the label of a line. */
  takeLabel(line: PRelationship): readonly RectF[] {
    const [before = [], now] = [this.#labels.get(line), line.labelBoxes];
    if (String(before) === String(now)) return [];
    this.#labels.set(line, now);
    return [...before, ...now];
  }

  /** And for those of all lines that are not there any more. */
  takeGone(present: readonly PRelationship[]): RectF[] {
    const lines = new Set(present);
    const gone = [...this.#labels].filter(([line]) => !lines.has(line));
    for (const [line] of gone) this.#labels.delete(line);
    return gone.flatMap(([, boxes]) => boxes);
  }

  near(area: RectF, except?: ReadonlySet<PTopic>): RectF[] {
    const found: RectF[] = [];
    // After a change of the whole map, hundreds of lines ask for thousands of texts.
    this.#boxes.forEach((box, topic) => {
      if (area.isIntersecting(box) && !except?.has(topic)) found.push(box);
    });
    return found;
  }
}

/**
 * So many boxes are looked at after one change. Hundreds of lines through hundreds of texts have no free way; the last ones
 * run as if nothing were there.
 */
const MOST_LOOKED_AT = 100_000;

const textsOf = new WeakMap<PMapDocument, Texts>();

/** After every change of the map: lines that would run through texts are led around them. */
export function leadRelationships(map: PMapDocument): void {
  const { moved } = map;
  const lines = map.relationships.filter(({ isVisible }) => isVisible);
  if (lines.length > 0) {
    calcBoundaries(map);
    const known = textsOf.get(map);
    const texts = known ?? new Texts();
    textsOf.set(map, texts);
    const changes = texts.takeChanges(known ? [...moved].filter(isTopic) : map.topics);
    changes.push(...texts.takeGone(lines));
    /** Of the lines before. */
    const labels: RectF[] = [];
    let lookedAt = 0;
    const lookAt = (find: () => RectF[]) => {
      const found = lookedAt > MOST_LOOKED_AT ? [] : find();
      lookedAt += found.length;
      return found;
    };
    const textsNear = (area: RectF, except?: ReadonlySet<PTopic>) => lookAt(() => texts.near(area, except));
    const labelsNear = (area: RectF) => lookAt(() => labels.filter((box) => box.isIntersecting(area)));
    // Callouts follow their lines: if these gave way to them in turn, one change would set off the next. Labels do give way.
    const following = new Set(lines.flatMap(({ callouts }) => callouts.flatMap(branchWithCallouts)));
    // Boundaries and other lines don't tell when they run elsewhere.
    const mayHaveMoved = (end: IConnectable) => !isTopic(end) || moved.has(end);
    for (const line of lines) {
      const isTouched = moved.has(line) || mayHaveMoved(line.ref1) || mayHaveMoved(line.ref2);
      // Labels look for room of their own.
      if (!isTouched && !line.hasText && !line.isLedNear(changes)) continue;
      line.findWay((area) => textsNear(area, following), labelsNear, changes);
      line.reCalc();
      line.noteMiddle();
      line.findLabelSpot((area) => [...textsNear(area), ...labelsNear(area)], changes);
      changes.push(...texts.takeLabel(line));
      labels.push(...line.labelBoxes);
    }
  } else textsOf.delete(map);
  moved.clear();
}
