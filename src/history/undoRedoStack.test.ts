import { describe, expect, it, vi } from 'vitest';
import { Guid } from '../foundation/guid.ts';
import { MapObject } from '../model/live/item.ts';
import type { EditKind } from '../model/properties/edits.ts';
import { ValueType } from '../model/properties/fieldKinds.ts';
import type { PropertyChange } from '../model/properties/property.ts';
import type { EditRecord } from './changeRecords.ts';
import { inverseOf } from './inversion.ts';
import { HistoryMode, UndoRedoStack } from './undoRedoStack.ts';

class Item extends MapObject {
  readonly map = null;
  readonly id = Guid.create();
}

const CHANGE: PropertyChange = {
  kind: 1001,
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
    send: (edit: EditRecord | readonly EditRecord[]) => {
      sent.push('actions' in edit ? edit.kind : edit.length);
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
    edit(1001, 1002);
    stack.undo();
    stack.redo();
    stack.undo();
    edit(1003);
    stack.redo();
    stack.undo();
    stack.undo();
    stack.undo();
    expect(applied).toEqual([
      [1, 1002],
      [2, 1002],
      [1, 1002],
      [1, 1003],
      [1, 1001],
    ]);
    expect(stack.isAtStart).toBe(true);
  });

  it('takes the changes of cells into the open step, and says who made them', () => {
    const { stack, alert } = history();
    const item = new Item();
    const step = stack.begin(1001);
    stack.addProperty(item, CHANGE);
    expect(stack.isAtStart).toBe(false);
    step.flush();
    expect(item).toMatchObject({ lastUser: 'Ann', lastUserColor: 'green', lastUserAction: 'text' });
    const aside = new Item();
    const other = stack.begin(1001);
    other.addMethod(aside, ['0,0', '1', '0,9'], 195);
    other.flush();
    expect(aside.lastUser).toBeUndefined();
    expect(alert).not.toHaveBeenCalled();
    stack.addProperty(item, CHANGE);
    expect(alert).toHaveBeenCalledWith('debug Add: lastMainName=1001 | property_Change_Topic_Text');
  });

  it('joins steps into one undo', () => {
    const { stack, begin, edit, applied, sent } = history();
    edit(1001);
    stack.beginGroup();
    edit(1002, 1003);
    const waiting = begin(1018);
    expect(stack.endGroup()).toBe(3);
    waiting.flush();
    expect(sent).toEqual([1001, 3]);
    stack.undo();
    expect(applied.map(([, kind]) => kind)).toEqual([1018, 1003, 1002]);
    stack.redo();
    expect(applied.slice(3).map(([, kind]) => kind)).toEqual([1002, 1003, 1018]);
    expect(sent).toEqual([1001, 3, 3, 3]);
  });

  it('joins a step to an earlier one, as long as that is the last one', () => {
    const { stack, edit, applied, sent } = history();
    const goOn = (earlier?: object) => {
      stack.beginGroup(earlier);
      edit(1005);
      stack.endGroup();
    };
    edit(1001, 1002);
    const earlier = stack.lastStep ?? {};
    goOn(earlier);
    stack.undo();
    expect(applied.map(([, kind]) => kind)).toEqual([1005, 1002]);
    expect(stack.isInEffect(earlier)).toBe(false);
    stack.redo();
    expect(stack.isInEffect(earlier)).toBe(true);
    goOn(earlier);
    stack.undo();
    expect(applied.slice(4).map(([, kind]) => kind)).toEqual([1005]);
    expect(sent).toEqual([1001, 1002, 1005, 2, 2, 1005, 1005]);
  });

  it('joins nothing when there is nothing to join', () => {
    const { stack, edit, sent } = history();
    stack.beginGroup();
    expect(stack.endGroup()).toBe(0);
    stack.beginGroup();
    edit(1001);
    expect(stack.endGroup()).toBe(0);
    expect(stack.endGroup()).toBe(0);
    stack.undo();
    // The first group is sent without any steps.
    expect(sent).toEqual([0, 1001, 1001]);
  });

  it('a step that waits for a picture is closed by the next edit, and stays closed', () => {
    const { stack, begin, applied } = history();
    const item = new Item();
    const waiting = begin(1018);
    const next = begin(1001);
    waiting.addMethod(item, ['late'], 141);
    waiting.flush();
    next.flush();
    stack.undo();
    stack.undo();
    expect(applied).toEqual([
      [1, 1001],
      [1, 1018],
    ]);
  });

  it('undo takes back the edit that is still waiting', () => {
    const { stack, begin, edit, applied } = history();
    edit(1001);
    begin(1018);
    stack.undo();
    stack.redo();
    expect(applied).toEqual([
      [1, 1018],
      [2, 1018],
    ]);
  });
});
