import { RectF } from '../../foundation/rect.ts';
import type { Property } from '../properties/property.ts';
import { ChangeNotes } from './changeNotes.ts';
import { type IBalloonable, IMapItem, type MapItem } from './item.ts';
import type { PTopic } from './items/topic.ts';
import type { CellBefore, Changes, Flight, Journal } from './journal.ts';
import { isMapItem } from './walks.ts';

type Cause = Changes['cause'];

/** A finished change, with the notes that can show the map as it was before. */
export interface NotedChanges extends Changes {
  readonly changeNotes: ChangeNotes;
}

/** Changes that wait for somebody to look. */
const MOST_KEPT = 100;

/** Keeps the notes of all that changes on a map, and asks for the next picture, so that nobody else has to. */
export class MapJournal implements Journal {
  /** Of the edit under way. */
  #notes: ChangeNotes | undefined;
  /** What has changed besides, as when a hand moves a topic; only while somebody wants to know. */
  #besides: ChangeNotes | undefined;
  #latest: ChangeNotes[] = [];
  #underWay: { readonly kind: number; readonly cause: Cause } | undefined;
  readonly #fromOthers = new WeakSet<MapItem>();
  readonly #listeners = new Set<(changes: NotedChanges) => void>();
  readonly #followers = new Set<(changes: NotedChanges) => void>();

  constructor(
    private readonly needsRender: () => void,
    /** Settles whatever follows from a change: as a part of it, or when a picture comes later. */
    readonly settle: () => void,
  ) {}

  /** For whatever is about to change. */
  get changeNotes(): ChangeNotes | undefined {
    return this.#notes ?? this.#besides;
  }

  /** What changes now belongs to an edit, an undo or redo, or to what others have done. */
  get isInEdit(): boolean {
    return this.#notes !== undefined;
  }

  /** All that has changed since this was asked last, in edits and besides. Nothing when nobody has kept count. */
  takeLatest(): readonly ChangeNotes[] | undefined {
    const latest = this.#besides && [...this.#latest, this.#besides];
    this.#latest = [];
    this.#besides = new ChangeNotes(false, this.needsRender);
    return latest;
  }

  #keep(notes: ChangeNotes): void {
    if (!this.#besides) return;
    this.#latest.push(notes);
    if (this.#latest.length <= MOST_KEPT) return;
    // Nobody looks at the map any more.
    this.#latest = [];
    this.#besides = undefined;
  }

  get open(): NotedChanges | undefined {
    if (!this.#notes || !this.#underWay) return undefined;
    const { kind, cause } = this.#underWay;
    return changesOf(this.#notes, kind, cause, ({ name }) => TAKES_ROOM.has(name));
  }

  onChange(listener: (changes: NotedChanges) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** The same for whoever has to hear of a change last. */
  follow(follower: (changes: NotedChanges) => void): () => void {
    this.#followers.add(follower);
    return () => this.#followers.delete(follower);
  }

  /** The item has come into the map by what others have done. */
  isFromOthers(item: MapItem): boolean {
    return this.#fromOthers.has(item);
  }

  /** What is changing at the moment is what others have done. */
  get isByOthers(): boolean {
    return this.#underWay?.cause === 'others';
  }

  /** Notes what the work changes. An edit within another belongs to that one. */
  during<T>(kind: number, cause: Cause, work: () => T, flight?: Flight): T {
    if (this.#underWay) return work();
    const notes = new ChangeNotes();
    this.#notes = notes;
    this.#underWay = { kind, cause };
    try {
      return this.#settled(work);
    } finally {
      this.#notes = undefined;
      this.#underWay = undefined;
      if (cause === 'others') for (const item of notes.created) this.#fromOthers.add(item);
      this.#keep(notes);
      this.needsRender();
      if (this.#listeners.size + this.#followers.size > 0) {
        const changes = { ...changesOf(notes, kind, cause), flight };
        for (const listener of [...this.#listeners]) listener(changes);
        for (const follower of [...this.#followers]) follower(changes);
      }
    }
  }

  #settled<T>(work: () => T): T {
    try {
      return work();
    } finally {
      this.settle();
    }
  }

  /** Whatever the work does to the map is taken back after it, also when it fails. Nobody is told. */
  passing<T>(work: (notes: ChangeNotes) => T): T {
    const notes = new ChangeNotes(true);
    this.#notes = notes;
    try {
      return work(notes);
    } finally {
      this.#notes = undefined;
      notes.exchange();
    }
  }
}

/** The cells by which a topic comes to light, or will grow when its picture has come. */
const TAKES_ROOM: ReadonlySet<string> = new Set(['visible', 'imageId']);

function changesOf(
  changeNotes: ChangeNotes,
  kind: number,
  cause: Cause,
  counts: (cell: Property<unknown>) => boolean = () => true,
): NotedChanges {
  const { created, deleted } = changeNotes;
  const isStill = (item: MapItem) => !created.has(item) && !deleted.has(item);
  const cells = new Map<Property<unknown>, CellBefore>();
  const chosen = new Map<Property<unknown>, CellBefore>();
  const [hidden, revealed] = [new Set<MapItem>(), new Set<MapItem>()];
  // A new map style changes thousands of them.
  changeNotes.cells.forEach((before, cell) => {
    if (!counts(cell)) return;
    // Nobody has seen a value that was not computed yet.
    if (before.isAutomatic && !before.isPolished) return;
    if (before.value === cell.getValue() && before.isAutomatic === cell.isAutomatic()) return;
    cells.set(cell, before);
    if (before.isAutomatic && cell.isAutomatic()) return;
    chosen.set(cell, before);
    const { owner, name } = cell;
    if (name === 'visible' && owner instanceof IMapItem && isMapItem(owner) && isStill(owner)) {
      (before.value ? hidden : revealed).add(owner);
    }
  });
  const boxes = new Map<PTopic, RectF>();
  for (const [topic, { area, isStale }] of changeNotes.boxes) {
    if (!isStill(topic)) continue;
    const { rect } = topic.box;
    // One that had not been measured yet was as large as it is.
    const before = isStale ? RectF.at(area.LT, rect.getSize()) : area;
    if (!before.equals(rect)) boxes.set(topic, before);
  }
  const parents = new Map<PTopic, IBalloonable | null>();
  for (const [topic, parent] of changeNotes.parents) {
    if (isStill(topic) && topic.parent !== parent) parents.set(topic, parent);
  }
  return { kind, cause, cells, chosen, boxes, parents, created, deleted, hidden, revealed, changeNotes };
}
