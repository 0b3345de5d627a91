import { GuidD } from '../../../foundation/guid.ts';
import type { MapPoint, Point } from '../../../foundation/point.ts';
import { RectF } from '../../../foundation/rect.ts';
import type { ChangeNotes } from '../changeNotes.ts';
import { shift } from '../commands/moveBranch.ts';
import type { FormerBoxes } from '../commands/placement.ts';
import { IMapItem, isAlive, isBoundary, isTopic, type MapItem } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { branchWithCallouts } from '../walks.ts';
import { boxAt, boxOf, isAsLarge, sizeWithImage, withComingImage } from './boxOf.ts';
import { branchBefore } from './branchBefore.ts';
import { growsLeft } from './growsLeft.ts';
import { makeRoom } from './makeRoom.ts';
import type { Space } from './space.ts';

/** What the edits so far have done that takes or gives room. */
const nothingYet = () => ({
  /** The topics that need room, with their former boxes; those that are new there have none. */
  changed: new Map<PTopic, RectF | undefined>(),
  left: new Map<PTopic, { subtopics: Space[]; callouts: Space[] }>(),
  bounded: new Map<PTopic, boolean>(),
  arrived: new Set<PTopic>(),
  /** Where topics stood that a hand had taken before it gave them another parent. */
  taken: new Map<PTopic, RectF>(),
  held: new Set<MapItem>(),
});

/** The one place from which room is made: at the end of each edit, or once for many that belong together. */
export class Clearance {
  #done = nothingYet();
  #isTogether = false;
  /** What is noted for all that is done together. */
  #changeNotes: ChangeNotes | undefined;

  constructor(private readonly map: PMapDocument) {}

  /** Somebody has said where the new topic is to be: it stays there, and moves nothing else. */
  hold(topic: PTopic): void {
    this.#done.held.add(topic);
  }

  /** A hand has taken the topic away from there, before any edit could note it. */
  takenFrom(topic: PTopic, center: MapPoint): void {
    this.#done.taken.set(topic, boxAt(topic, center));
  }

  /** These have come from elsewhere, where they had other sizes. */
  arrivedFrom(formerBoxes: FormerBoxes): void {
    for (const [topic, box] of formerBoxes) {
      if (!topic.pTarent || !formerBoxes.has(topic.pTarent)) this.#done.arrived.add(topic);
      this.#done.changed.set(topic, sizedAs(topic, box));
    }
  }

  /** Somebody who does not know the whole map has given these topics their places: they count as new there. */
  settle(topics: Iterable<PTopic>): void {
    for (const topic of topics) this.#done.changed.set(topic, undefined);
  }

  /** For an edit that is done but for this: what has to move is recorded after all that has caused it. */
  makeFor(step: OpenStep): void {
    this.#noteNeeds();
    if (!this.#isTogether) recordMoves(step, this.#moves());
  }

  /** The edits of the work make room by one more edit, when all are done. */
  makeOnce<T>(work: () => T, edit: (move: (step: OpenStep) => void) => void): T {
    if (this.#isTogether) return this.#asPart(work);
    this.#isTogether = true;
    this.#changeNotes = this.map.journal.changeNotes;
    try {
      return work();
    } finally {
      this.#isTogether = false;
      this.#noteNeeds();
      const moves = this.#moves();
      if (moves.size > 0) edit((step) => recordMoves(step, moves));
    }
  }

  #noteNeeds(): void {
    const changes = this.map.journal.open;
    if (!changes) return;
    const { changed, held, arrived } = this.#done;
    const need = (item: MapItem, before?: RectF) => {
      if (isTopic(item) && !held.has(item) && !changed.has(item)) changed.set(item, before);
    };
    for (const item of changes.created) need(item);
    // A topic that was taken off its parent stays where it is.
    for (const topic of changes.parents.keys()) {
      if (!topic.parent) continue;
      arrived.add(topic);
      for (const below of branchWithCallouts(topic)) need(below, sizedAs(below, changes.boxes.get(below)));
    }
    this.#noteGaps(changes.changeNotes);
    this.#noteBoundaries(changes.changeNotes);
    for (const item of changes.revealed) if (isTopic(item)) need(item, boxOf(item));
    for (const { owner, name } of changes.cells.keys()) {
      if (name !== 'imageId' || !(owner instanceof IMapItem) || !isTopic(owner)) continue;
      const before = (changes.boxes.get(owner) ?? owner.getRefRect()).getCopy();
      // Its neighbours have made room for it before anybody knew its size.
      if (GuidD.isEmpty(owner.imageId.getValue())) before.setSize(sizeWithImage(owner));
      need(owner, before);
    }
    for (const [topic, shown] of changes.boxes) {
      const before = withComingImage(topic, shown);
      if (!isAsLarge(before, boxOf(topic))) need(topic, before);
    }
  }

  /** Edits that are told as one of their own have notes of their own, too: nobody else looks at these. */
  #asPart<T>(work: () => T): T {
    try {
      return work();
    } finally {
      if (this.map.journal.changeNotes !== this.#changeNotes) this.#noteNeeds();
    }
  }

  /** What has only been taken off its parent still stands there. */
  #noteGaps(changeNotes: ChangeNotes): void {
    for (const [topic, parent] of changeNotes.parents) {
      const isDetached = !topic.parent && isAlive(topic);
      if (!parent || !isTopic(parent) || !isAlive(parent) || parent === topic.parent || isDetached) continue;
      const isSubtopic = changeNotes.lists.get(parent.children)?.includes(topic);
      if (!isSubtopic && !changeNotes.lists.get(parent.callouts)?.includes(topic)) continue;
      const branch = branchBefore(topic, changeNotes);
      const taken = this.#done.taken.get(topic);
      if (taken) branch.moveBy(taken.LT.minus(branch.first.LT));
      const gone = this.#done.left.get(parent) ?? { subtopics: [], callouts: [] };
      gone[isSubtopic ? 'subtopics' : 'callouts'].push(branch);
      this.#done.left.set(parent, gone);
    }
  }

  #noteBoundaries(changeNotes: ChangeNotes): void {
    for (const owner of changeNotes.owners) {
      if (!(owner instanceof IMapItem) || !isBoundary(owner)) continue;
      for (const topic of [...owner.parents, ...(changeNotes.fieldsOf(owner).parents ?? [])]) {
        const wasBounded = (changeNotes.lists.get(topic.boundaries) ?? topic.boundaries).length > 0;
        if (wasBounded !== topic.boundaries.length > 0 && !this.#done.bounded.has(topic))
          this.#done.bounded.set(topic, wasBounded);
      }
    }
  }

  #moves(): Moves {
    const { changed, ...besides } = this.#done;
    this.#done = nothingYet();
    return makeRoom(this.map, changed, besides);
  }
}

type Moves = ReadonlyMap<PTopic, Point>;

function recordMoves(step: OpenStep, moves: Moves): void {
  for (const [topic, way] of moves) shift(step, topic, way);
}

/** The topic's box where it is reached now, with its former size. */
function sizedAs(topic: PTopic, former?: RectF): RectF {
  const box = boxOf(topic);
  const { width, height } = former ?? box;
  const x = growsLeft(topic) ? box.right - width : box.x;
  return new RectF(x, box.getCenter().y - height / 2, width, height);
}
