import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { boxOf } from '../room/boxOf.ts';
import { branchWithCallouts } from '../walks.ts';
import { calcBoundaries } from './boundaryOrder.ts';
import type { RelationshipGeometry } from './relationshipGeometry.ts';
import { TopicArea } from './topicArea.ts';

/**
 * The boxes of all texts, as the lines of a map were led around them last. To look for a way takes about a millisecond,
 * and a map may have hundreds of lines, so that it is done only where something has changed near one. Hands also move
 * topics between edits, of which the notes of the next edit know nothing: each topic is asked whether it has moved. That
 * takes less than a millisecond in a map of 5,000.
 */
class Texts {
  readonly #boxes = new Map<PTopic, RectF>();
  #seenAt = 0;

  /** Where texts have come, gone, moved or changed their size since this was asked last. */
  takeChanges(topics: readonly PTopic[]): RectF[] {
    const changes: RectF[] = [];
    let count = 0;
    for (const topic of topics) {
      if (!topic.isVisible) continue;
      count++;
      const before = this.#boxes.get(topic);
      if (before && !topic.box.hasMovedSince(this.#seenAt)) continue;
      const now = boxOf(topic);
      if (before?.equals(now)) continue;
      if (before) changes.push(before);
      changes.push(now);
      this.#boxes.set(topic, now);
    }
    this.#seenAt = TopicArea.moves;
    if (count < this.#boxes.size) changes.push(...this.#takeGone(topics));
    return changes;
  }

  #takeGone(topics: readonly PTopic[]): RectF[] {
    const there = new Set(topics.filter(({ isVisible }) => isVisible));
    const gone = [...this.#boxes].filter(([topic]) => !there.has(topic));
    for (const [topic] of gone) this.#boxes.delete(topic);
    return gone.map(([, box]) => box);
  }

  /** A line does not give way to its own callouts, which stand beside it. */
  near(area: RectF, { callouts }: RelationshipGeometry): RectF[] {
    const own = new Set(callouts.flatMap(branchWithCallouts));
    return [...this.#boxes].flatMap(([topic, box]) =>
      area.isIntersecting(box) && !own.has(topic) ? box : [],
    );
  }
}

const textsOf = new WeakMap<PMapDocument, Texts>();

/** After every change of the map: lines that would run through texts are led around them. */
export function leadRelationships(map: PMapDocument): void {
  const lines = map.relationships.filter(({ isVisible }) => isVisible);
  if (lines.length === 0) return;
  calcBoundaries(map);
  const texts = textsOf.get(map) ?? new Texts();
  textsOf.set(map, texts);
  const changes = texts.takeChanges(map.topics);
  for (const line of lines) {
    const textsNear = (area: RectF) => texts.near(area, line);
    line.findWay(textsNear, changes);
    line.reCalc();
    line.findLabelSpot(textsNear, changes);
  }
}
