import { DOMParser } from '@xmldom/xmldom';
import { describe, expect, it, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { clipboard } from '../../model/live/clipboard/clipboard.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { NOWHERE, openIdle } from './testing/idleHands.ts';

const OUTLINE = 'C\n  A\n  B\nF';

function open(settings: { useSystemClipboard?: boolean } = {}) {
  const hands = openIdle(OUTLINE);
  const { keys, held, key, machine } = hands;
  Object.assign(hands.settings, settings);
  hands.map.selectedItems.length = 0;
  const holdCtrl = () => {
    keys.ctrl = true;
    held.add('ctrl');
    key('kb_ctrl_down');
  };
  const releaseKey = () => {
    keys.ctrl = false;
    held.delete('ctrl');
    key('kb_ctrl');
  };
  holdCtrl();
  return { ...hands, releaseKey, isSelecting: () => machine.isInState('MultiSelectionState') };
}

describe('with Ctrl held', () => {
  it('clicks add and take out, and the selection stays when the key is released', () => {
    const { click, selected, releaseKey, machine } = open();
    for (const name of ['A', 'B', 'F', 'A']) click(name);
    click(NOWHERE);
    releaseKey();
    expect([selected(), machine.isInState('IdleState')]).toEqual([['B', 'F'], true]);
  });

  it('a click that closes a panel adds to the selection too', () => {
    const { click, selected, machine } = open();
    click('A');
    machine.block();
    machine.unblock();
    click('B');
    expect(selected()).toEqual(['A', 'B']);
  });

  it('drags move what is selected, the map, or a rubber band with Shift; each comes back here', () => {
    const { press, gesture, click, topic, keys, selected, isSelecting, viewport, steps, comeToRest } = open();
    const drag = (from: string | Point, x: number, y: number) => {
      press(['touch'], from);
      for (const name of ['drag', 'drag', 'dragend', 'release'] as const) gesture(name, x, y);
      expect(isSelecting()).toBe(true);
    };
    click('A');
    click('F');
    const before = topic('A').box.center;
    drag('F', 300, 600);
    expect(topic('A').box.center).not.toEqual(before);
    expect(steps).toHaveLength(1);
    comeToRest();
    drag(NOWHERE, 750, 650);
    expect(viewport.pageFromMap(new Point())).toEqual(new Point(50, 0));
    keys.shift = true;
    drag(NOWHERE, -100, -100);
    expect(selected()).toHaveLength(4);
  });

  it.each([
    ['Ctrl+A', ['relationship', 'C', 'A', 'B', 'F']],
    ['Ctrl+Shift+A', ['C', 'A', 'B', 'F']],
    ['Ctrl+Space+A', ['relationship']],
  ] as const)('%s selects all of a kind', (keys, expected) => {
    const { map, topic, type, selected } = open();
    createRelationship(map, topic('A'), topic('B'));
    type(keys);
    expect(selected()).toEqual(expected);
  });

  it('letters cut, undo, redo, detach, and create relationships and boundaries', () => {
    const { click, type, map, topic, comeToRest, steps } = open({ useSystemClipboard: false });
    const shortcut = (keys: Parameters<typeof type>[0]) => {
      type(keys);
      comeToRest();
    };
    click('A');
    shortcut('Ctrl+X');
    expect(map.topics).toHaveLength(3);
    shortcut('Ctrl+Z');
    expect(map.topics).toHaveLength(4);
    for (const redo of ['Ctrl+Y', 'Ctrl+Shift+Z'] as const) {
      shortcut(redo);
      expect(map.topics).toHaveLength(3);
      shortcut('Ctrl+Z');
    }
    map.selectedItems.length = 0;
    click('A');
    click('B');
    shortcut('Ctrl+Shift+R');
    expect(map.relationships[0]).toMatchObject({ ref1: topic('A'), ref2: topic('B') });
    // It is selected, so that its label can be typed at once.
    expect(map.lastSelected).toBe(map.relationships[0]);
    map.selectedItems.length = 0;
    click('A');
    click('B');
    shortcut('Ctrl+Shift+B');
    expect(map.lastSelected).toBe(map.boundaries[0]);
    click('B');
    shortcut('Ctrl+Shift+X');
    expect(topic('B').parent).toBeNull();
    expect(steps.slice(-3)).toEqual([
      [EditKind.method_Create_Relation],
      [EditKind.method_Create_Boundary],
      [EditKind.method_Switch_Topic_Detach],
    ]);
  });

  it('what letters cut can still be pasted on the next page, which has an empty clipboard', () => {
    const stored = new Map<string, string>();
    const setItem = (name: string, text: string) => stored.set(name, text);
    vi.stubGlobal('sessionStorage', { getItem: (name: string) => stored.get(name), setItem });
    vi.stubGlobal('DOMParser', DOMParser);
    const { click, type, map, topic, comeToRest } = open({ useSystemClipboard: false });
    click('A');
    type('Ctrl+X');
    comeToRest();
    Object.assign(clipboard, { object: null, cut: undefined });
    selectOnly(map, topic('F'));
    type('Ctrl+V');
    expect(topic('F').children.map(({ text }) => text.getValue())).toEqual(['A']);
    vi.unstubAllGlobals();
  });

  it("the browser's clipboard events do the work where they are used", () => {
    const { click, type, map } = open({ useSystemClipboard: true });
    click('A');
    expect([type('Ctrl+X'), map.topics.length, type('Ctrl+Z')]).toEqual([false, 4, true]);
  });
});

it('by touch, taps select until the host ends it, and topics stay where they are', () => {
  const { machine, click, press, gesture, selected, topic, releaseKey } = open();
  releaseKey();
  machine.go('TouchSelectionState');
  click('A', { isFinger: true });
  click('B', { isFinger: true });
  const before = topic('A').box.center;
  press(['touch'], 'A');
  for (const name of ['drag', 'dragend', 'release'] as const) gesture(name, 500, 500);
  press(['touch'], NOWHERE);
  for (const name of ['drag', 'dragend', 'release'] as const) gesture(name, 650, 650);
  expect([topic('A').box.center, selected()]).toEqual([before, ['A', 'B']]);
  expect(machine.isInState('TouchSelectionState')).toBe(true);
  machine.quit();
  expect(machine.isInState('IdleState')).toBe(true);
});
