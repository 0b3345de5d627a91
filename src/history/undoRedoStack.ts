import { MapObject } from '../model/live/item.ts';
import type { EditStack, MapUser, OpenStep, UndoState } from '../model/live/ports.ts';
import type { CellOwner, PropertyChange } from '../model/properties/cell.ts';
import { actionWord, EditKind, movesTopics } from '../model/properties/edits.ts';
import {
  addAction,
  type EditAction,
  type EditRecord,
  type HistoryRecord,
  isMain,
  isMethod,
  isProperty,
  newMain,
  newMethod,
  newProperty,
} from './changeRecords.ts';
import { notShared, type SharingChannel } from './channel.ts';

/** Why a record is applied. */
export enum HistoryMode {
  none = 0,
  undo = 1,
  redo = 2,
  /** The edit was made elsewhere. */
  replay = 3,
}

interface HistoryParts {
  user(): MapUser;
  /** Shows a plain message. */
  alert(message: string): void;
  /** Called before an edit; the result is called after it. */
  watch(record: EditRecord): () => void;
  /** Applies a record to the map, or its inverse for undo. Returns what it has applied. */
  apply(mode: HistoryMode, record: EditRecord): EditRecord;
  /** Shows all that `work` applies as one change, of the same kind as its earliest record. */
  showAsOne<T>(mode: HistoryMode, earliest: EditRecord, work: () => T): T;
}

/** The edit history of one map: the records in effect, and after them those that redo can bring back. */
export class UndoRedoStack implements EditStack {
  channel: SharingChannel = notShared;
  readonly #records: EditRecord[] = [];
  /** How many records are in effect. */
  #index = 0;
  #open: { readonly record: EditRecord; readonly onClosed: () => void } | undefined;
  #lastKind = 0;
  #mode = HistoryMode.none;
  #undoState: UndoState | undefined;
  /** Where the group began that will be undone as one. */
  #groupStart: number | undefined;
  /** The group is undone together with the step before it. */
  #isGroupContinued = false;
  /** What redo could bring back until the step `by` was made. */
  #replaced: { readonly by: EditRecord; readonly records: readonly EditRecord[] } | undefined;

  constructor(private readonly parts: HistoryParts) {}

  get isAtStart(): boolean {
    return this.#index === 0 && !this.#open;
  }

  get lastStep(): object | undefined {
    return this.#open ?? this.#records[this.#index - 1];
  }

  get undoState(): UndoState {
    const isOpen = this.#open !== undefined;
    this.#undoState ??= {
      canUndo: isOpen || this.#index > 0,
      canRedo: !isOpen && this.#index < this.#records.length,
    };
    return this.#undoState;
  }

  clear(): void {
    this.#records.length = 0;
    this.#replaced = undefined;
    this.#index = 0;
    this.#undoState = undefined;
    if (this.#groupStart !== undefined) this.#groupStart = 0;
    this.#isGroupContinued = false;
  }

  /** Closes the step that is still open, if any. */
  begin(kind: EditKind): OpenStep {
    this.#flush();
    const record = newMain(kind, this.parts.user());
    this.#open = { record, onClosed: this.parts.watch(record) };
    this.#undoState = undefined;
    this.#lastKind = kind;
    return {
      addMethod: (item, values, methodKind = kind) => {
        if (this.#isOpen(record)) this.#add(item, newMethod(item, methodKind, values));
      },
      addProperty: (item, change) => {
        if (this.#isOpen(record)) this.#add(item, newProperty(item, change));
      },
      flush: () => {
        if (this.#isOpen(record)) this.#flush();
      },
    };
  }

  /** A cell has changed: belongs to the open step, whichever that is. */
  addProperty(item: CellOwner, change: PropertyChange): void {
    if (item instanceof MapObject) this.#add(item, newProperty(item, change));
  }

  isInEffect(step: object | undefined): boolean {
    return this.#records.slice(0, this.#index).some((record) => record === step);
  }

  hasOnlyFolds(since: object | undefined): boolean {
    if (since && !this.isInEffect(since)) return false;
    const steps: readonly (object | undefined)[] = this.#records;
    const later = this.#records.slice(steps.indexOf(since) + 1, this.#index);
    // What makes room for an unfolded branch may be a step of its own, which is undone with it.
    const isRoom = ({ kind, gluedBackward }: EditRecord) =>
      gluedBackward && kind === EditKind.method_Switch_Selected_Position;
    return later.every(
      (record) => record.kind === EditKind.property_Change_Topic_IsCollapsed || isRoom(record),
    );
  }

  get isInGroup(): boolean {
    return this.#groupStart !== undefined;
  }

  beginGroup(earlier?: object): void {
    this.#flush();
    this.#groupStart = this.#index;
    this.#isGroupContinued = earlier !== undefined && this.#records[this.#index - 1] === earlier;
  }

  endGroup(): number {
    if (this.#groupStart === undefined) return 0;
    this.#flush();
    const before = this.#isGroupContinued ? this.#records[this.#groupStart - 1] : undefined;
    const group = this.#records.slice(this.#groupStart, this.#index);
    this.#groupStart = undefined;
    const joined = before && group.length > 0 ? [before, ...group] : group;
    if (joined.length > 1) {
      for (const record of joined.slice(1)) record.gluedBackward = true;
      for (const record of joined.slice(0, -1)) record.gluedForward = true;
    }
    this.channel.send(group);
    return joined.length > 1 ? joined.length : 0;
  }

  joinLast(): void {
    const start = this.#index - this.#nextGroup(true).length;
    const [before, first] = this.#records.slice(Math.max(0, start - 1), start + 1);
    if (!before || !first) return;
    before.gluedForward = true;
    first.gluedBackward = true;
  }

  /** Others may have edited the map since: `sharing/undo` decides what is left to them. */
  undo(): void {
    this.#stepThrough(HistoryMode.undo);
  }

  redo(): void {
    this.#stepThrough(HistoryMode.redo);
  }

  cancel(): void {
    this.undo();
    const [first] = this.#records.splice(this.#index);
    if (first && first === this.#replaced?.by) this.#records.push(...this.#replaced.records);
    this.#undoState = undefined;
  }

  /**
   * Applies an edit that was made elsewhere, as it was read from its text. It can't be undone here, but people who share the map
   * get it like any edit. Returns false for a record that is no edit.
   */
  replay(record: HistoryRecord): boolean {
    if (!isMain(record)) return false;
    this.channel.send([this.#apply(HistoryMode.replay, record)]);
    return true;
  }

  #stepThrough(mode: HistoryMode.undo | HistoryMode.redo): void {
    this.#flush();
    const isUndo = mode === HistoryMode.undo;
    const records = this.#nextGroup(isUndo);
    const first = records.at(isUndo ? -1 : 0);
    if (first) this.parts.showAsOne(mode, first, () => this.#applyGroup(mode, records));
  }

  #applyGroup(mode: HistoryMode.undo | HistoryMode.redo, records: readonly EditRecord[]): void {
    const applied = records.map((record) => {
      this.#index += mode === HistoryMode.undo ? -1 : 1;
      this.#undoState = undefined;
      return this.#apply(mode, record);
    });
    this.channel.send(applied);
  }

  /** The next record on the way, with all that is glued to it, in the order in which they will be applied. */
  #nextGroup(isUndo: boolean): EditRecord[] {
    const ahead = isUndo ? this.#records.slice(0, this.#index).reverse() : this.#records.slice(this.#index);
    const end = ahead.findIndex((record) => !(isUndo ? record.gluedBackward : record.gluedForward));
    return end < 0 ? ahead : ahead.slice(0, end + 1);
  }

  #apply(mode: HistoryMode, record: EditRecord): EditRecord {
    this.#mode = mode;
    try {
      return this.parts.apply(mode, record);
    } finally {
      this.#mode = HistoryMode.none;
    }
  }

  #isOpen(record: EditRecord): boolean {
    return this.#open?.record === record;
  }

  #add(item: MapObject, action: EditAction): void {
    const record = this.#open?.record;
    if (!record) {
      // Only a fault in the code leads here: something is edited outside `edit()`. Other programs may know this text.
      this.parts.alert(`debug Add: lastMainName=${this.#lastKind} | ${nameOf(this.#lastKind)}`);
      return;
    }
    addAction(record, action);
    noteLastUser(item, record, action, this.channel);
  }

  #flush(): void {
    const open = this.#open;
    if (!open) return;
    this.#open = undefined;
    this.#undoState = undefined;
    open.onClosed();
    // A step enters the history only if it has changed something, and not while another record is being applied.
    if (this.#mode === HistoryMode.none && open.record.actions.some(hasEffect)) {
      const undone = this.#records.splice(this.#index, Number.POSITIVE_INFINITY, open.record);
      if (undone.length > 0) this.#replaced = { by: open.record, records: undone };
      this.#index += 1;
    }
    if (this.#groupStart === undefined) this.channel.send([open.record]);
  }
}

/** Notes on an item who changed it last, and how, for people who share the map. Items that only make room get no new note. */
export function noteLastUser(
  item: MapObject,
  record: EditRecord,
  action: EditAction,
  channel: SharingChannel,
): void {
  const kind = record.kind ?? 0;
  if (isMethod(action) && movesTopics(action.kind ?? 0) && !movesTopics(kind)) return;
  item.lastUser = record.userName;
  item.lastUserColor = record.userColor;
  if (channel.isOngoing) item.showNotice(actionWord(kind));
}

/** Commands that make a value automatic record that also if it was automatic before. */
const hasEffect = (action: EditAction): boolean =>
  !isProperty(action) ||
  action.value?.value !== action.value?.oldValue ||
  action.value?.isAuto !== action.value?.oldIsAuto;

const nameOf = (kind: number) =>
  Object.entries(EditKind).find(([, number]) => number === kind)?.[0] ?? 'none';
