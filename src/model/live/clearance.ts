import type { Point } from '../../foundation/geometry/point.ts';
import { Guid } from '../../foundation/guid.ts';
import { BeforeFolding } from './clearance/beforeFolding.ts';
import { Change } from './clearance/footprint.ts';
import { makeRoom } from './clearance/makeRoom.ts';
import { Past } from './clearance/past.ts';
import { isAlive, isBoundary, isTopic, MapObject } from './item.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';
import type { MapChange } from './mapJournal.ts';
import { boxWithImage, haveSameSize, sizeWithImage, withComingImage } from './measures/boxWithImage.ts';
import { moveAllAndRecord } from './placement/moveBranch.ts';
import { moveCalloutsAlong } from './placement/moveCalloutsAlong.ts';
import { updateSiblingOrder } from './placement/siblingOrder.ts';
import type { OpenStep } from './ports.ts';
import { branchWithCallouts } from './walks.ts';

/**
 * Makes room at the end of each edit, or once for many that belong together. Topics that users have only moved stay where they
 * are and push nothing aside; commands that want room for them call `moveAside`.
 */
export class Clearance {
  /** The map before the edit under way. `edit` hands it to commands, which add what the journal does not know. */
  past = new Past();
  readonly beforeFolding: BeforeFolding;
  #isGrouped = false;

  constructor(private readonly map: MindMap) {
    this.beforeFolding = new BeforeFolding(map);
  }

  /** Called last in an edit, so that the moves are recorded after the changes that caused them. */
  makeRoomFor(step: OpenStep): void {
    this.#noteChanges();
    if (!this.#isGrouped) this.#findMoves()?.(step);
  }

  /** Runs the work, and makes room for all its edits together, in one more edit at the end. */
  runAsGroup<T>(work: () => T, record: (move: (step: OpenStep) => void) => void): T {
    const isPart = this.#isGrouped;
    this.#isGrouped = true;
    try {
      return work();
    } finally {
      this.#isGrouped = isPart;
      // A group that counts as one edit has its own notes, which are gone after it.
      this.#noteChanges();
      const { past } = this;
      const move = isPart ? undefined : this.#findMoves();
      if (move)
        record((step) => {
          move(step);
          // Among siblings at about the same height, a new one may have gone past others.
          updateSiblingOrder([...past.changes.keys()].filter((topic) => past.arrivalOf(topic)));
        });
    }
  }

  /** Takes from the journal which topics take more or less room than before. */
  #noteChanges(): void {
    const changes = this.map.journal.changesSoFar;
    if (changes) noteChanges(this.past, changes);
  }

  /** Whether branches were only unfolded, and all stands as it did before they were folded. */
  #isJustUnfolded({ changes }: Past): boolean {
    const kinds = new Set(changes.values());
    return kinds.size === 1 && kinds.has(Change.shown) && this.beforeFolding.isBack();
  }

  /** Returns undefined when no topic has to move. */
  #findMoves(): ((step: OpenStep) => void) | undefined {
    const { map, past } = this;
    this.past = new Past();
    const moves = this.#isJustUnfolded(past) ? new Map<Topic, Point>() : makeRoom(map, past);
    const hasCallouts = [...map.boundaries, ...map.relationships].some(({ callouts }) => callouts.length > 0);
    if (moves.size === 0 && !hasCallouts) return undefined;
    return (step) => {
      const offsets = moveAllAndRecord(step, moves);
      if (!hasCallouts) return;
      // Callouts of lines are in `moves` only because they have grown, so `moveCalloutsAlong` still has to place them.
      const moved = [...offsets].filter(
        ([topic]) => !moves.has(topic) || !topic.isCallout || topic.parentTopic,
      );
      const before = new Map(moved.map(([topic, offset]) => [topic, past.centerOf(topic).minus(offset)]));
      moveCalloutsAlong(step, map, before, [...past.changes.keys(), ...offsets.keys()]);
    };
  }
}

export function noteChanges(past: Past, changes: MapChange): void {
  past.noteTree(changes.notes);
  for (const item of changes.created) if (isTopic(item)) past.noteCreated(item);
  // What has made room for a floating topic comes back.
  for (const item of changes.deleted) if (isTopic(item) && item.isFloating) past.note(item, Change.none);
  noteReparented(past, changes);
  noteEnclosed(past, changes);
  for (const item of changes.revealed) if (isTopic(item)) past.note(item, Change.shown);
  noteImages(past, changes);
  noteSizes(past, changes);
}

function noteReparented(past: Past, { created, notes: { parents, boxes } }: MapChange): void {
  for (const [topic, parent] of parents) {
    if (created.has(topic)) continue;
    // Floating topics stay where they are. A deleted one leaves a gap at its former parent.
    if (!topic.parent && (!parent || isAlive(topic))) continue;
    if (parent && isTopic(parent)) past.note(parent, Change.changed);
    for (const below of branchWithCallouts(topic)) {
      const before = boxes.get(below)?.area ?? below.box.rect;
      past.note(below, Change.shown, withComingImage(below, before));
    }
    past.note(topic, Change.changed);
  }
}

/** Topics whose boundary has come, gone or taken in others. */
function noteEnclosed(past: Past, { notes }: MapChange): void {
  for (const owner of notes.changedObjects) {
    if (!(owner instanceof MapObject) || !isBoundary(owner)) continue;
    for (const topic of [...owner.enclosed, ...(notes.formerFieldsOf(owner).enclosed ?? [])])
      past.note(topic, Change.changed);
  }
}

function noteImages(past: Past, { cells, boxes }: MapChange): void {
  for (const { owner, name } of cells.keys()) {
    if (name !== 'imageId' || !(owner instanceof MapObject) || !isTopic(owner)) continue;
    const before = (boxes.get(owner) ?? owner.getAnchorRect()).getCopy();
    // The image was taken away. Its neighbours had made room for it, perhaps before its size was known.
    if (Guid.isEmpty(owner.imageId.getValue())) before.setSize(sizeWithImage(owner));
    past.note(owner, Change.changed, before);
  }
}

function noteSizes(past: Past, { boxes }: MapChange): void {
  for (const [topic, shown] of boxes) {
    const before = withComingImage(topic, shown);
    if (!haveSameSize(before, boxWithImage(topic))) past.note(topic, Change.changed, before);
  }
}
