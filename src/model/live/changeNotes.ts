import type { CellNotes, CellState, Property } from '../properties/property.ts';
import type { IBalloonable, MapItem } from './item.ts';
import type { PTopic } from './items/topic.ts';
import type { BoxState } from './measures/topicArea.ts';

/**
 * How things were before they changed. Whatever changes something that can be seen on the map notes it here first,
 * whenever somebody takes notes; only the first note of a thing counts. The notes can also be exchanged with what is
 * now: the map then is for a moment as it was.
 */
export class ChangeNotes implements CellNotes {
  readonly cells = new Map<Property<unknown>, CellState>();
  readonly boxes = new Map<PTopic, BoxState>();
  readonly parents = new Map<PTopic, IBalloonable | null>();
  readonly created = new Set<MapItem>();
  readonly deleted = new Set<MapItem>();
  readonly lists = new Map<unknown[], readonly unknown[]>();
  readonly #fields = new Map<object, object>();

  constructor(
    /** Also notes what only comes to light by being read, such as an automatic value. */
    readonly withReads = false,
    /** Called at every change. */
    private readonly onChange = () => {},
  ) {}

  cell(cell: Property<unknown>): void {
    // What is being made had no value before: a new item, or a font or note, which are made when they are first read.
    const mayBeNew = this.withReads || (this.created as ReadonlySet<unknown>).has(cell.owner);
    const hadNoValue = mayBeNew && cell.isAutomatic() && !cell.isPolished();
    if (!hadNoValue && !this.cells.has(cell)) this.cells.set(cell, cell.state);
    this.onChange();
  }

  read(cell: Property<unknown>): void {
    if (this.withReads && !this.cells.has(cell)) this.cells.set(cell, cell.state);
  }

  box(topic: PTopic): void {
    if (!this.boxes.has(topic)) this.boxes.set(topic, topic.box.state);
    this.onChange();
  }

  list(list: unknown[]): void {
    if (!this.lists.has(list)) this.lists.set(list, [...list]);
    this.onChange();
  }

  /** The same fields for each object of a kind. */
  fields<T extends object>(owner: T, before: Partial<T>): void {
    if (!this.#fields.has(owner)) this.#fields.set(owner, before);
    this.onChange();
  }

  /** Whose fields have changed. */
  get owners(): Iterable<object> {
    return this.#fields.keys();
  }

  /** The fields of one of them, as they were. */
  fieldsOf<T extends object>(owner: T): Partial<T> {
    return this.#fields.get(owner) ?? {};
  }

  create(item: MapItem): void {
    this.created.add(item);
  }

  delete(item: MapItem): void {
    // What came and went again was never there.
    if (!this.created.delete(item)) this.deleted.add(item);
  }

  /** Some lines or outlines run elsewhere now. */
  get haveMoved(): boolean {
    return this.boxes.size + this.lists.size + this.#fields.size > 0;
  }

  /** Asks for something as it was. */
  asBefore<T>(ask: () => T): T {
    this.exchange();
    try {
      return ask();
    } finally {
      this.exchange();
    }
  }

  /** Puts everything back, and notes instead how it is now. Nobody is told. */
  exchange(): void {
    // Ties are calculated anew on both sides: those from the parents of now, and below those of then.
    for (const { box } of this.boxes.keys()) box.forgetTies();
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
