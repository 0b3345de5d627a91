/**
 * What people have done without knowing of each other may lie on top of each other when it comes together. Then whoever
 * learns of it makes room, as the end of every edit does.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { moveTo } from '../../model/live/commands/moveBranch.ts';
import { isTopic } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { Changes } from '../../model/live/journal.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { boxOf } from '../../model/live/room/boxOf.ts';
import { lineBetween } from '../../model/live/room/lineBetween.ts';
import { makeRoom } from '../../model/live/room/makeRoom.ts';
import { Change, marginOf, Space, spaceOfBranch } from '../../model/live/room/space.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { PMoveTypeEnum } from '../../model/properties/viewEnums.ts';

export const idsOf = (topics: Iterable<PTopic>): ReadonlySet<GuidD> =>
  new Set(Array.from(topics, ({ guID }) => guID));

/** The topics that a change has placed, enlarged or brought to light. */
export const placedBy = ({ created, boxes, revealed }: Changes): ReadonlySet<GuidD> =>
  idsOf([...created, ...boxes.keys(), ...revealed].filter(isTopic));

/** What was placed here and may be unknown to the others. */
export class Untold {
  /** Each with the change that placed it last. */
  readonly #placed = new Map<GuidD, ReadonlySet<GuidD>>();

  get ids(): ReadonlySet<GuidD> {
    return new Set(this.#placed.keys());
  }

  note(placed: ReadonlySet<GuidD>): void {
    for (const id of placed) this.#placed.set(id, placed);
  }

  /** To be called before everything is exchanged with the others; the result after it. */
  ask(): () => void {
    const asked = [...this.#placed];
    return () => {
      for (const [id, placed] of asked) if (this.#placed.get(id) === placed) this.#placed.delete(id);
    };
  }
}

/** Two sides, of which neither knew what the other one did. */
export interface Sides {
  readonly mine: ReadonlySet<GuidD>;
  readonly theirs: ReadonlySet<GuidD>;
}

/** Parts what the two sides have put on each other. What is in somebody's hand, or was put there by it, stays. */
export function partSides(map: PMapDocument, sides: Sides, isGiven: (topic: PTopic) => boolean): Set<PTopic> {
  const moved = new Set<PTopic>();
  const yielding = new Map<PTopic, undefined>();
  for (const pair of coveringPairs(map, sides)) {
    const [first, second] = pair.filter((topic) => !isGiven(topic));
    if (!first) continue;
    const branch = new Set(branchWithCallouts(first));
    if (second || pair.every((topic) => branch.has(topic))) {
      yielding.set(first, undefined);
      if (second) yielding.set(second, undefined);
    } else {
      goAside(first, branch);
      for (const topic of branch) moved.add(topic);
    }
  }
  if (yielding.size === 0) return moved;
  for (const [topic, way] of makeRoom(map, yielding)) {
    topic.box.setPosition(topic.box.position.plus(way));
    moved.add(topic);
  }
  return moved;
}

/** To the nearest clear place above or below, so that nothing else has to move. */
function goAside(topic: PTopic, branch: ReadonlySet<PTopic>): void {
  const others = topic.map.topics.filter((other) => other.isVisible && !branch.has(other)).map(spaceOfTopic);
  const space = spaceOfBranch(topic);
  const [up, down] = [space.wayOut(others, 'up'), space.wayOut(others, 'down')];
  moveTo(topic, topic.box.center.plus(up.length < down.length ? up : down), PMoveTypeEnum.withCallouts);
}

function spaceOfTopic(topic: PTopic): Space {
  const { pTarent: host, isNormalTopic } = topic;
  const box = boxOf(topic);
  const space = new Space(box, Change.none, marginOf(topic));
  if (host && isNormalTopic) space.add(lineBetween(host, boxOf(host), box));
  return space;
}

/** A topic that both sides have changed may be in the way of everything. */
function coveringPairs({ topics }: PMapDocument, { mine, theirs }: Sides): [PTopic, PTopic][] {
  const isApart = (...pair: PTopic[]) =>
    pair.some(({ guID }) => mine.has(guID)) && pair.some(({ guID }) => theirs.has(guID));
  const visible = topics.filter(({ isVisible }) => isVisible);
  const isConcerned = ({ guID }: PTopic) => mine.has(guID) || theirs.has(guID);
  const concerned = visible.some((topic) => isApart(topic)) ? visible : visible.filter(isConcerned);
  const pairs: [PTopic, PTopic][] = [];
  /** Those that reach down to the next one. */
  let above: PTopic[] = [];
  for (const topic of concerned.toSorted((a, b) => a.box.rect.top - b.box.rect.top)) {
    const { rect } = topic.box;
    above = above.filter((other) => other.box.rect.bottom >= rect.top);
    const covering = above.filter((other) => other.box.rect.isIntersecting(rect) && isApart(other, topic));
    pairs.push(...covering.map((other): [PTopic, PTopic] => [other, topic]));
    above.push(topic);
  }
  return pairs;
}
