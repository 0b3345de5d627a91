import type { Easing } from '../../foundation/easing.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Cell } from '../properties/cell.ts';
import { ChangeNotes } from './changeNotes.ts';
import { isMapItem, type MapItem, MapObject, type TopicParent } from './item.ts';
import type { Topic } from './items/topic.ts';

interface CellBefore {
  readonly value: unknown;
  readonly isAutomatic: boolean;
}

/** How thrown topics are animated. In the map they already are where they will land. */
export interface Flight {
  /** Milliseconds. */
  readonly duration: number;
  readonly ease: Easing;
}

/** The state before a change, as far as it differs from the present one, which the map itself holds. */
export interface MapChange {
  /** The kind of edit. */
  readonly kind: number;
  /** A sync brings the map to what all pages share: mostly after edits by others, but also after steps of this page. */
  readonly cause: 'edit' | 'undo' | 'redo' | 'sync';
  readonly flight?: Flight | undefined;
  /** Includes automatic values that have changed because other values did. */
  readonly cells: ReadonlyMap<Cell<unknown>, CellBefore>;
  /** The `cells` without those that were automatic and still are: a new map style changes tens of thousands of them. */
  readonly setCells: ReadonlyMap<Cell<unknown>, CellBefore>;
  /** The boxes of topics that have moved or changed their size. */
  readonly boxes: ReadonlyMap<Topic, Rect>;
  /** The former parents of topics that hang elsewhere now. */
  readonly parents: ReadonlyMap<Topic, TopicParent | null>;
  readonly created: ReadonlySet<MapItem>;
  readonly deleted: ReadonlySet<MapItem>;
  /** Items that were seen and are hidden now, or the other way round. */
  readonly hidden: ReadonlySet<MapItem>;
  readonly revealed: ReadonlySet<MapItem>;
  /** Can show the map as it was before. */
  readonly notes: ChangeNotes;
}

type Cause = MapChange['cause'];

/** How many changes are kept for the next `takeLatest`. */
const MAX_KEPT = 100;

/**
 * Records all changes of a map, and requests a new frame after each, so that no other code has to. Nothing is
 * recorded while a map is opened.
 */
export class MapJournal {
  /** The notes of the edit under way. */
  #notes: ChangeNotes | undefined;
  /** Changes outside edits, as during a drag. Undefined while nobody calls `takeLatest`. */
  #outsideEdits: ChangeNotes | undefined;
  #latest: ChangeNotes[] = [];
  #current: { readonly kind: number; readonly cause: Cause } | undefined;
  readonly #listeners = new Set<(changes: MapChange) => void>();
  readonly #lastListeners = new Set<(changes: MapChange) => void>();

  constructor(
    private readonly needsRender: () => void,
    /** Updates what depends on a change. Called at its end, as a part of it, and when a picture has loaded late. */
    readonly updateDependents: () => void,
  ) {}

  /** Where code records the state of things that it is about to change. */
  get changeNotes(): ChangeNotes | undefined {
    return this.#notes ?? this.#outsideEdits;
  }

  /** Whether an edit, an undo or redo, or a sync is under way. */
  get isInEdit(): boolean {
    return this.#notes !== undefined;
  }

  /** All changes since the last call, in edits and outside. Undefined when they were not recorded. */
  takeLatest(): readonly ChangeNotes[] | undefined {
    const latest = this.#outsideEdits && [...this.#latest, this.#outsideEdits];
    this.#latest = [];
    this.#outsideEdits = new ChangeNotes(false, this.needsRender);
    return latest;
  }

  #keep(notes: ChangeNotes): void {
    if (!this.#outsideEdits) return;
    this.#latest.push(notes);
    if (this.#latest.length <= MAX_KEPT) return;
    // Nobody calls `takeLatest` any more, as when the map is not drawn.
    this.#latest = [];
    this.#outsideEdits = undefined;
  }

  /** What the edit under way has changed so far; of cells only those that say how much room a topic takes. */
  get changesSoFar(): MapChange | undefined {
    if (!this.#notes || !this.#current) return undefined;
    const { kind, cause } = this.#current;
    return changesOf(this.#notes, kind, cause, ({ name }) => TAKES_ROOM.has(name));
  }

  /** Calls the listener after each complete change. Returns a function that removes it. */
  onChange(listener: (changes: MapChange) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Calls the listener after each complete change, when all those of `onChange` have been called. */
  onChangeLast(listener: (changes: MapChange) => void): () => void {
    this.#lastListeners.add(listener);
    return () => this.#lastListeners.delete(listener);
  }

  /** Whether the change under way is a sync, and no command of this page's user. */
  get isSyncing(): boolean {
    return this.#current?.cause === 'sync';
  }

  /** Records what the work changes. Within another change, it counts as a part of that one. */
  record<T>(kind: number, cause: Cause, work: () => T, flight?: Flight): T {
    if (this.#current) return work();
    const notes = new ChangeNotes();
    this.#notes = notes;
    this.#current = { kind, cause };
    try {
      return this.#withDependents(work);
    } finally {
      this.#notes = undefined;
      this.#current = undefined;
      this.#keep(notes);
      this.needsRender();
      if (this.#listeners.size + this.#lastListeners.size > 0) {
        const changes = { ...changesOf(notes, kind, cause), flight };
        for (const listener of [...this.#listeners]) listener(changes);
        for (const listener of [...this.#lastListeners]) listener(changes);
      }
    }
  }

  #withDependents<T>(work: () => T): T {
    try {
      return work();
    } finally {
      this.updateDependents();
    }
  }

  /** Runs the work and then reverts all that it has changed, also when it fails. No listener is called. */
  temporarily<T>(work: (notes: ChangeNotes) => T): T {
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

/** Cells whose change shows a topic, or lets it grow as soon as its picture has loaded. */
const TAKES_ROOM: ReadonlySet<string> = new Set(['visible', 'imageId']);

function changesOf(
  notes: ChangeNotes,
  kind: number,
  cause: Cause,
  isIncluded: (cell: Cell<unknown>) => boolean = () => true,
): MapChange {
  const { created, deleted } = notes;
  const existedThroughout = (item: MapItem) => !created.has(item) && !deleted.has(item);
  const cells = new Map<Cell<unknown>, CellBefore>();
  const setCells = new Map<Cell<unknown>, CellBefore>();
  const [hidden, revealed] = [new Set<MapItem>(), new Set<MapItem>()];
  // `forEach` is faster than a loop over the entries, and a new map style changes thousands of cells.
  notes.cells.forEach((before, cell) => {
    if (!isIncluded(cell)) return;
    // An automatic value that was not computed yet was never shown.
    if (before.isAutomatic && !before.isComputed) return;
    if (before.value === cell.getValue() && before.isAutomatic === cell.isAutomatic()) return;
    cells.set(cell, before);
    if (before.isAutomatic && cell.isAutomatic()) return;
    setCells.set(cell, before);
    const { owner, name } = cell;
    if (name === 'visible' && owner instanceof MapObject && isMapItem(owner) && existedThroughout(owner)) {
      (before.value ? hidden : revealed).add(owner);
    }
  });
  const boxes = new Map<Topic, Rect>();
  for (const [topic, { area, isStale }] of notes.boxes) {
    if (!existedThroughout(topic)) continue;
    const { rect } = topic.box;
    // The former size of a topic that was not measured is unknown, so it counts as unchanged.
    const before = isStale ? Rect.at(area.topLeft, rect.getSize()) : area;
    if (!before.equals(rect)) boxes.set(topic, before);
  }
  const parents = new Map<Topic, TopicParent | null>();
  for (const [topic, parent] of notes.parents) {
    if (existedThroughout(topic) && topic.parent !== parent) parents.set(topic, parent);
  }
  return { kind, cause, cells, setCells, boxes, parents, created, deleted, hidden, revealed, notes };
}
