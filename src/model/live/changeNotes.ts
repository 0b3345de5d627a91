import type { Cell, CellNotes, CellState } from '../properties/cell.ts';
import type { MapItem, TopicParent } from './item.ts';
import type { Topic } from './items/topic.ts';
import type { BoxState } from './measures/topicArea.ts';

/**
 * The state of things before they changed. Code that changes anything visible on the map notes the old state here first; only
 * the first note of each thing counts. `exchange` swaps the notes with the present state, so that the map can be read as it was.
 */
export class ChangeNotes implements CellNotes {
  readonly cells = new Map<Cell<unknown>, CellState>();
  readonly boxes = new Map<Topic, BoxState>();
  readonly parents = new Map<Topic, TopicParent | null>();
  readonly created = new Set<MapItem>();
  readonly deleted = new Set<MapItem>();
  readonly lists = new Map<unknown[], readonly unknown[]>();
  readonly #fields = new Map<object, object>();

  constructor(
    /** Also notes cells that are only read, since reading may compute an automatic value. */
    readonly withReads = false,
    private readonly onChange = () => {},
  ) {}

  cell(cell: Cell<unknown>): void {
    // New objects had no values before: new items, and also fonts and notes, which are made when they are first read.
    const mayBeNew = this.withReads || (this.created as ReadonlySet<unknown>).has(cell.owner);
    const hadNoValue = mayBeNew && cell.isAutomatic() && !cell.isComputed();
    if (!hadNoValue && !this.cells.has(cell)) this.cells.set(cell, cell.state);
    this.onChange();
  }

  read(cell: Cell<unknown>): void {
    if (this.withReads && !this.cells.has(cell)) this.cells.set(cell, cell.state);
  }

  box(topic: Topic): void {
    if (!this.boxes.has(topic)) this.boxes.set(topic, topic.box.state);
    this.onChange();
  }

  list(list: unknown[]): void {
    if (!this.lists.has(list)) this.lists.set(list, [...list]);
    this.onChange();
  }

  /** All calls for the same object have to pass the same fields. */
  fields<T extends object>(owner: T, before: Partial<T>): void {
    if (!this.#fields.has(owner)) this.#fields.set(owner, before);
    this.onChange();
  }

  /** The objects whose fields have changed. */
  get changedObjects(): Iterable<object> {
    return this.#fields.keys();
  }

  /** The former values of the changed fields of such an object. */
  formerFieldsOf<T extends object>(owner: T): Partial<T> {
    return this.#fields.get(owner) ?? {};
  }

  create(item: MapItem): void {
    this.created.add(item);
  }

  delete(item: MapItem): void {
    // An item that was created and deleted within the same change leaves no note.
    if (!this.created.delete(item)) this.deleted.add(item);
  }

  /** Some lines or outlines may have moved. */
  get mayHaveMovedLines(): boolean {
    return this.boxes.size + this.lists.size + this.#fields.size > 0;
  }

  /** Calls `ask` while the map is as it was before the changes. */
  asBefore<T>(ask: () => T): T {
    this.exchange();
    try {
      return ask();
    } finally {
      this.exchange();
    }
  }

  /** Restores the noted state, and notes the present one instead. No listener is called. */
  exchange(): void {
    // Clears the cached ties of the present parents. Setting the boxes below does the same for the restored ones.
    for (const { box } of this.boxes.keys()) box.markMoved();
    for (const [list, before] of this.lists) {
      this.lists.set(list, [...list]);
      list.length = 0;
      for (const item of before) list.push(item);
    }
    for (const [owner, before] of this.#fields) {
      const names = Object.keys(before);
      this.#fields.set(owner, Object.fromEntries(names.map((name) => [name, Reflect.get(owner, name)])));
      Object.assign(owner, before);
    }
    for (const [cell, before] of this.cells) {
      this.cells.set(cell, cell.state);
      cell.state = before;
    }
    for (const [topic, before] of this.boxes) {
      this.boxes.set(topic, topic.box.state);
      topic.box.state = before;
    }
  }
}
