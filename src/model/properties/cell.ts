/**
 * A live item's value cell. A cell knows whether the user set its value or whether it follows the map's style; an
 * automatic value is computed at the first read and kept until its owner asks for a new one with `recompute`.
 */
import type { ItemType } from './editEnums.ts';
import type { EditKind } from './edits.ts';
import {
  type CellNames,
  type Field,
  type FieldTable,
  NO_PROPERTY_ID,
  type ValueOf,
  type ValuesOf,
  type ValueType,
} from './fieldKinds.ts';

/** What one edit did to one cell; values travel as texts. */
export interface PropertyChange {
  readonly kind: EditKind;
  readonly propertyType: ValueType;
  readonly oldValue: string;
  readonly oldIsAuto: boolean;
  readonly value: string;
  readonly isAuto: boolean;
}

/** Receives the changes of the step that the editing command has opened. This is the map's undo stack. */
export interface ChangeRecorder {
  addProperty(item: CellOwner, change: PropertyChange): void;
}

/** Everything that a cell holds, to be saved and restored. */
export interface CellState<T = unknown> {
  readonly value: T;
  readonly isAutomatic: boolean;
  /** The automatic value has been computed. */
  readonly isComputed: boolean;
}

/** Is called before cells change. */
export interface CellNotes {
  cell(cell: Cell<unknown>): void;
  /** An automatic value is about to be computed because somebody reads it. */
  read(cell: Cell<unknown>): void;
}

/** What a cell asks of the item that it belongs to. */
export interface CellOwner {
  /** Only present while changes are noted. */
  readonly changeNotes?: CellNotes | undefined;
  readonly itemType: ItemType;
  /** The item under whose name changes are recorded: the topic of a font or note, the relationship of a label. */
  readonly recordOwner: CellOwner | null;
  /** None for the items of the built-in libraries, which nobody edits. */
  readonly recorder: ChangeRecorder | null;
  automaticValue<T>(name: string, field: Field<T>): T;
  /** Called after a cell holds its new value; the item may write or polish other cells in turn. */
  propertyChanged(name: string, id: number, code: ValueType): void;
}

export class Cell<T> {
  #value: T;
  #automatic = true;
  #computed = false;
  #blocked = false;

  constructor(
    readonly owner: CellOwner,
    readonly name: string,
    readonly field: Field<T>,
  ) {
    this.#value = field.initial;
  }

  getValue(): T {
    if (this.#automatic && !this.#computed) {
      this.owner.changeNotes?.read(this);
      // No `propertyChanged` here: the value has not changed, it is only computed now.
      this.#value = this.owner.automaticValue(this.name, this.field);
      this.#computed = true;
    }
    return this.#value;
  }

  /** The value that the user set, as records store it; undefined while the cell is automatic. */
  getUserValue(): T | undefined {
    return this.#automatic ? undefined : this.#value;
  }

  isAutomatic(): boolean {
    return this.#automatic;
  }

  isComputed(): boolean {
    return this.#computed;
  }

  /** To be set only to show the map temporarily in another state. Does not call `propertyChanged`. */
  get state(): CellState<T> {
    return { value: this.#value, isAutomatic: this.#automatic, isComputed: this.#computed };
  }

  set state({ value, isAutomatic, isComputed }: CellState<T>) {
    this.#value = value;
    this.#automatic = isAutomatic;
    this.#computed = isComputed;
  }

  /** Writes without a trace in the history: for loading, undo, redo and the model's own bookkeeping. */
  setValue(value: T, isAutomatic = false, emitNotification = true): void {
    const isSame = value === this.#value;
    if (!isSame || isAutomatic !== this.#automatic) this.owner.changeNotes?.cell(this);
    this.#takeFlag(isAutomatic);
    if (isSame) return;
    this.#value = value;
    if (emitNotification) this.#notify();
  }

  /** Writes without a trace in the history; undefined makes the cell automatic, without a call of `propertyChanged`. */
  setUserValue(value: T | undefined): void {
    if (value === undefined) this.setAutomatic(true);
    else this.setValue(value);
  }

  /** Sets the flag and keeps the value; an automatic value is computed anew at the next read. */
  setAutomatic(isAutomatic: boolean): void {
    this.owner.changeNotes?.cell(this);
    this.#automatic = isAutomatic;
    this.#computed = false;
  }

  /** Computes the automatic value anew; a value that the user set stays, unless the cell is made automatic first. */
  recompute(setAutomatic = false): void {
    if (setAutomatic) {
      this.owner.changeNotes?.cell(this);
      this.#automatic = true;
    }
    if (this.#automatic) this.setValue(this.owner.automaticValue(this.name, this.field), true);
  }

  /** Lets many cells be written before their item is updated. */
  blockNotifications(block: boolean): void {
    this.#blocked = block;
  }

  /** For edits by the user: recorded in the open step. A value that the cell shows already leaves no record. */
  editValue(value: T, isAutomatic = false, emitNotification = true): void {
    this.#checkNumber();
    const oldValue = this.getValue();
    const oldIsAuto = this.#automatic;
    if (value !== oldValue || isAutomatic !== oldIsAuto) this.owner.changeNotes?.cell(this);
    this.#takeFlag(isAutomatic);
    if (value === oldValue) return;
    this.#value = value;
    this.#record(oldValue, oldIsAuto);
    if (emitNotification) this.#notify();
  }

  /** Lets the cell follow the style again, as an edit by the user; recorded every time. */
  editToAutomatic(emitNotification = true): void {
    this.#checkNumber();
    const oldValue = this.getValue();
    const oldIsAuto = this.#automatic;
    this.setAutomatic(true);
    this.getValue();
    this.#record(oldValue, oldIsAuto);
    if (emitNotification) this.#notify();
  }

  /** As an edit by the user, recorded in the open step; undefined makes the cell automatic. */
  editUserValue(value: T | undefined): void {
    if (value === undefined) this.editToAutomatic();
    else this.editValue(value);
  }

  #takeFlag(isAutomatic: boolean): void {
    this.#automatic = isAutomatic;
    if (isAutomatic) this.#computed = true;
  }

  #notify(): void {
    if (!this.#blocked) this.owner.propertyChanged(this.name, this.field.id, this.field.code);
  }

  /** A cell without a number could not be found by undo. */
  #checkNumber(): void {
    if (this.field.id === NO_PROPERTY_ID && this.owner.recorder) {
      throw new Error(`"${this.name}" cannot be edited: give its row in fields.ts the name of an edit`);
    }
  }

  #record(oldValue: T, oldIsAuto: boolean): void {
    this.owner.recorder?.addProperty(this.owner.recordOwner ?? this.owner, {
      kind: this.field.id,
      propertyType: this.field.code,
      oldValue: String(oldValue),
      oldIsAuto,
      value: String(this.getValue()),
      isAuto: this.#automatic,
    });
  }
}

/** The cells that a table of fields gives an item. */
export type CellsOf<F extends FieldTable> = { readonly [K in CellNames<F>]: Cell<ValueOf<F[K]>> };

const CELLS = Symbol('cells');
type CellHolder = CellOwner & { [CELLS]?: Cell<unknown>[] };

/**
 * Gives a class the cells of its table, once per class: `defineCells(Topic.prototype, TOPIC_FIELDS)`, with the types
 * from `interface Topic extends CellsOf<typeof TOPIC_FIELDS> {}`. A cell is made when it is first asked for, so the
 * many fields that a map only carries cost an item nothing.
 */
export function defineCells(prototype: CellOwner, fields: FieldTable): void {
  // An item keeps its cells in a list. They are numbered when a field is first used, which keeps the lists short.
  let used = 0;
  for (const [name, field] of Object.entries(fields)) {
    if (field.place === 'stored') continue;
    let index = -1;
    Object.defineProperty(prototype, name, {
      get(this: CellHolder) {
        if (index < 0) index = used++;
        return this[CELLS]?.[index] ?? addCell(this, index, name, field);
      },
    });
  }
}

function addCell(item: CellHolder, index: number, name: string, field: Field<unknown>): Cell<unknown> {
  const cell = new Cell(item, name, field);
  item[CELLS] ??= [];
  item[CELLS][index] = cell;
  return cell;
}

/** The cells that an item has used so far; all others are automatic and were never read. */
export function cellsOf(item: CellOwner): Cell<unknown>[] {
  // Leaves out the holes.
  return Object.values((item as CellHolder)[CELLS] ?? []);
}

/** An item's cell by name, if it has one. */
export function cellOf(item: CellOwner, name: string): Cell<unknown> | undefined {
  const cell: unknown = Reflect.get(item, name);
  return cell instanceof Cell ? cell : undefined;
}

/** What the user set, as the members of the item's stored record. */
export function userValues<F extends FieldTable>(
  item: CellOwner & CellsOf<NoInfer<F>>,
  fields: F,
): ValuesOf<F> {
  const values: Record<string, unknown> = {};
  for (const cell of cellsOf(item)) {
    if (fields[cell.name]?.place === 'both' && !cell.isAutomatic()) values[cell.name] = cell.getValue();
  }
  return values as ValuesOf<F>; // names and value types of the cells come from the same table
}

/** Takes the cells' values from a stored record; a missing member makes its cell automatic. */
export function setUserValues<F extends FieldTable>(
  item: CellOwner & CellsOf<NoInfer<F>>,
  fields: F,
  values: ValuesOf<NoInfer<F>>,
): void {
  const given: Readonly<Record<string, unknown>> = values;
  for (const cell of cellsOf(item)) {
    if (given[cell.name] === undefined) cell.setAutomatic(true);
  }
  for (const name of Object.keys(given)) {
    if (given[name] !== undefined && fields[name]) cellOf(item, name)?.setValue(given[name]);
  }
}
