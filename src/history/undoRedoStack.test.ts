import { describe, expect, it, vi } from 'vitest';
import { Guid } from '../foundation/guid.ts';
import { MapObject } from '../model/live/item.ts';
import type { PropertyChange } from '../model/properties/cell.ts';
import { EditKind } from '../model/properties/edits.ts';
import { ValueType } from '../model/properties/fieldKinds.ts';
import type { EditRecord } from './changeRecords.ts';
import { inverseOf } from './inversion.ts';
import { HistoryMode, UndoRedoStack } from './undoRedoStack.ts';

const { undo: UNDO, redo: REDO } = HistoryMode;

const {
  property_Change_Topic_Text: TEXT,
  property_Change_Topic_IsCollapsed: FOLD,
  property_Change_Topic_LayoutStructure: LAYOUT,
  property_Change_Topic_shape: SHAPE,
  property_Change_Topic_image: IMAGE,
} = EditKind;

class Item extends MapObject {
  readonly map = null;
  readonly id = Guid.create();
}

const CHANGE: PropertyChange = {
  kind: TEXT,
  propertyType: ValueType.string,
  oldValue: 'a',
  oldIsAuto: false,
  value: 'b',
  isAuto: false,
};

function history() {
  const sent: unknown[] = [];
  const applied: [HistoryMode, number | undefined][] = [];
  const alert = vi.fn();
  const channel = {
    isOngoing: true,
    send: (edits: readonly EditRecord[]) => {
      sent.push(edits.length === 1 ? edits[0]?.kind : edits.length);
    },
  };
  const stack = new UndoRedoStack({
    user: () => ({ id: Guid.empty, name: 'Ann', color: 'green' }),
    alert,
    watch: () => () => {},
    apply: (mode, record) => {
      applied.push([mode, record.kind]);
      return mode === HistoryMode.undo ? inverseOf(record) : record;
    },
    showAsOne: (_mode, _earliest, work) => work(),
  });
  stack.channel = channel;
  const begin = (kind: EditKind) => {
    const step = stack.begin(kind);
    stack.addProperty(new Item(), CHANGE);
    return step;
  };
  const edit = (...kinds: EditKind[]) => {
    for (const kind of kinds) begin(kind).flush();
  };
  return { stack, begin, edit, sent, applied, alert };
}

describe('the edit history', () => {
  it('goes back and forth, and forgets what was undone when a new edit comes', () => {
    const { stack, edit, applied } = history();
    expect(stack.isAtStart).toBe(true);
    edit(TEXT, FOLD);
    stack.undo();
    stack.redo();
    stack.undo();
    edit(LAYOUT);
    stack.redo();
    stack.undo();
    stack.undo();
    stack.undo();
    expect(applied).toEqual([
      [UNDO, FOLD],
      [REDO, FOLD],
      [UNDO, FOLD],
      [UNDO, LAYOUT],
      [UNDO, TEXT],
    ]);
    expect(stack.isAtStart).toBe(true);
  });

  it('takes the changes of cells into the open step, and says who made them', () => {
    const { stack, alert } = history();
    const item = new Item();
    const step = stack.begin(TEXT);
    stack.addProperty(item, CHANGE);
    expect(stack.isAtStart).toBe(false);
    step.flush();
    expect(item).toMatchObject({ lastUser: 'Ann', lastUserColor: 'green', lastUserAction: 'text' });
    const aside = new Item();
    const other = stack.begin(TEXT);
    other.addMethod(aside, ['0,0', '1', '0,9'], EditKind.method_Switch_Topic_Position);
    other.flush();
    expect(aside.lastUser).toBeUndefined();
    expect(alert).not.toHaveBeenCalled();
    stack.addProperty(item, CHANGE);
    expect(alert).toHaveBeenCalledWith(`debug Add: lastMainName=${TEXT} | property_Change_Topic_Text`);
  });

  it('joins steps into one undo', () => {
    const { stack, begin, edit, applied, sent } = history();
    edit(TEXT);
    stack.beginGroup();
    edit(FOLD, LAYOUT);
    const waiting = begin(IMAGE);
    expect(stack.endGroup()).toBe(3);
    waiting.flush();
    expect(sent).toEqual([TEXT, 3]);
    stack.undo();
    expect(applied.map(([, kind]) => kind)).toEqual([IMAGE, LAYOUT, FOLD]);
    stack.redo();
    expect(applied.slice(3).map(([, kind]) => kind)).toEqual([FOLD, LAYOUT, IMAGE]);
    expect(sent).toEqual([TEXT, 3, 3, 3]);
  });

  it('joins a step to an earlier one, as long as that is the last one', () => {
    const { stack, edit, applied, sent } = history();
    const goOn = (earlier?: object) => {
      stack.beginGroup(earlier);
      edit(SHAPE);
      stack.endGroup();
    };
    edit(TEXT, FOLD);
    const earlier = stack.lastStep ?? {};
    goOn(earlier);
    stack.undo();
    expect(applied.map(([, kind]) => kind)).toEqual([SHAPE, FOLD]);
    expect(stack.isInEffect(earlier)).toBe(false);
    stack.redo();
    expect(stack.isInEffect(earlier)).toBe(true);
    goOn(earlier);
    stack.undo();
    expect(applied.slice(4).map(([, kind]) => kind)).toEqual([SHAPE]);
    expect(sent).toEqual([TEXT, FOLD, SHAPE, 2, 2, SHAPE, SHAPE]);
  });

  it('joins nothing when there is nothing to join', () => {
    const { stack, edit, sent } = history();
    stack.beginGroup();
    expect(stack.endGroup()).toBe(0);
    stack.beginGroup();
    edit(TEXT);
    expect(stack.endGroup()).toBe(0);
    expect(stack.endGroup()).toBe(0);
    stack.undo();
    // The first group is sent without any steps.
    expect(sent).toEqual([0, TEXT, TEXT]);
  });

  it('a step that waits for a picture is closed by the next edit, and stays closed', () => {
    const { stack, begin, applied } = history();
    const item = new Item();
    const waiting = begin(IMAGE);
    const next = begin(TEXT);
    waiting.addMethod(item, ['late'], EditKind.method_Delete_Topic);
    waiting.flush();
    next.flush();
    stack.undo();
    stack.undo();
    expect(applied).toEqual([
      [UNDO, TEXT],
      [UNDO, IMAGE],
    ]);
  });

  it('undo takes back the edit that is still waiting', () => {
    const { stack, begin, edit, applied } = history();
    edit(TEXT);
    begin(IMAGE);
    stack.undo();
    stack.redo();
    expect(applied).toEqual([
      [UNDO, IMAGE],
      [REDO, IMAGE],
    ]);
  });
});
