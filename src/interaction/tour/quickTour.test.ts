import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { TourVeil } from '../../view2d/tour/tourVeil.ts';
import { KEY_TABLE, type Shortcut } from '../keyTable.ts';
import { KeyArgs, ShortcutArgs } from '../machine/events.ts';
import { NOWHERE, openIdle } from '../states/testing/idleHands.ts';
import { QuickTour } from './quickTour.ts';
import type { TourStep } from './step.ts';
import type { TourUi } from './tourParts.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const SELECT: TourStep = {
  zoneType: 'central',
  commandName: 'tap',
  commandPass: 'touch',
  description: 'select',
};
const OPENER: TourStep = {
  onMenu: true,
  zoneSelector: '#opener',
  commandName: 'tap',
  commandSelector: '#opener',
  description: 'open',
};
const PANEL: TourStep = {
  onMenu: true,
  zoneSelector: '#panel',
  commandName: 'tap',
  commandSelector: '@choice',
  description: 'choose',
};
const END: TourStep = { zoneType: 'map', commandName: 'tap', description: 'end' };

const BUTTON = new Rect(20, 20, 44, 44);

/** A tour in a small map, on a page that only has the elements that a test puts there. */
function begin(steps: readonly TourStep[]) {
  const hands = openIdle('C\n  A\nF');
  const elements = new Map([['#opener', BUTTON]]);
  const log: string[] = [];
  const frames = new Set<() => void>();
  let told: string | null = '';
  let wantsNoMore = false;
  const ui: TourUi = {
    getStates: () => steps,
    placeOf: (selector) => elements.get(selector) ?? null,
    bringIntoSight: () => {},
    dispatchEvent: (selector, type) => log.push(`${type} ${selector}`) > 0,
    closePanels: () => elements.delete('#panel'),
    userInputOnTop: (up) => log.push(up ? 'text box up' : 'text box down'),
    tell: (text) => {
      told = text;
    },
    askWhetherToEnd: async () => wantsNoMore,
    onFrames: (work) => {
      frames.add(work);
      return () => frames.delete(work);
    },
  };
  const canvas = { style: {}, getContext: () => null } as unknown as HTMLCanvasElement;
  const veil = new TourVeil(canvas);
  veil.resize({ width: 1000, height: 700, ratio: 1 });
  const tour = new QuickTour({
    machine: hands.machine,
    veil,
    ui,
    memory: { asksForTour: () => true, rememberEnd: () => log.push('never again') },
    prepareQuickTour: () => {},
  });
  tour.toggle(true);
  return {
    ...hands,
    tour,
    veil,
    elements,
    pageLog: log,
    /** Lets the next step begin, and returns what its balloon says. */
    step() {
      vi.advanceTimersByTime(2);
      for (const work of [...frames]) work();
      return told;
    },
    answerYes: () => {
      wantsNoMore = true;
    },
  };
}

test('only what a step asks for reaches the map, and only in its hole', () => {
  const { click, gesture, selected, step, viewport, type, tour } = begin([SELECT, END]);
  const scale = viewport.scale;
  click('A');
  click('C', { isRight: true });
  gesture('pinchout', 500, 350, { scale: 2 });
  type('Tab');
  expect([step(), selected(), viewport.scale]).toEqual(['select', [], scale]);
  click('C');
  expect([selected(), step()]).toEqual([['C'], 'end']);
  click('A');
  expect([step(), tour.isOn]).toEqual([null, false]);
});

test('a long press counts like a tap, unless it moves', () => {
  const { hold, pageLog, press, selected, step, tour } = begin([SELECT, OPENER, END]);
  press(['touch', 'hold', 'dragstart', 'drag', 'dragend', 'release'], 'C');
  expect([step(), selected()]).toEqual(['select', []]);
  hold('C');
  expect([step(), selected()]).toEqual(['open', ['C']]);
  hold(BUTTON.getCenter());
  expect([step(), pageLog]).toEqual(['end', ['click #opener']]);
  hold(new Point(970, 680));
  expect(tour.isOn).toBe(false);
});

test('a press beside a thin line counts as one on it, in the field that is lit', () => {
  const { click, machine, map, step, topic } = begin([
    SELECT,
    {
      zoneType: 'relation',
      commandName: 'tap',
      commandPass: 'touch',
      commandSelector: 'only',
      description: 'line',
    },
    END,
  ]);
  const line = createRelationship(map, topic('A'), topic('F'));
  click('C');
  expect(step()).toBe('line');
  const { left, bottom } = Rect.around(...(line?.getPolyLine() ?? []));
  click(machine.viewport.pageFromMap(new Point(left + 2, bottom - 2)));
  expect([step(), map.lastSelected]).toEqual(['end', line]);
});

/** The `shortcut` event of a key that `KEY_TABLE` lists as `keys`. */
function pressed(key: string, keys: string): ShortcutArgs {
  const event = Object.assign(new Event('keydown'), { key, code: '', ctrlKey: keys.startsWith('Ctrl') });
  return new ShortcutArgs(KEY_TABLE.find((row) => row.keys === keys) as Shortcut, event);
}

test.each([
  ['kb_enter', 'Enter', 'Enter'],
  ['kb_insert', 'Tab', 'Tab'],
  ['kb_any_letter_down', 'x', 'Character'],
  ['kb_any_number,kb_enter', '7', 'Character'],
  ['kb_super_z', 'z', 'Ctrl+Z'],
  ['kb_a', 'a', 'Ctrl+A'],
])('a step by %s is done with the key %s, and by no other', (commandName, key, keys) => {
  const { click, machine, step } = begin([SELECT, { commandName, description: 'type' }, END]);
  click('C');
  step();
  machine.process('shortcut', pressed('Delete', 'Delete'));
  expect(step()).toBe('type');
  machine.process('shortcut', pressed(key, keys));
  expect(step()).toBe('end');
});

test('Escape does a step that asks for it, and leaves the tour at the next one', () => {
  const { click, held, machine, selected, step, tour } = begin([
    SELECT,
    { commandName: 'kb_esc', description: 'press Escape' },
    END,
  ]);
  const press = pressed('Escape', 'Esc');
  const pressEscape = () => machine.process('kb_esc', new KeyArgs(press.original));
  click('C');
  expect([step(), selected()]).toEqual(['press Escape', ['C']]);
  held.add('esc');
  machine.process('shortcut', press);
  pressEscape();
  expect([step(), selected()]).toEqual(['end', []]);
  pressEscape();
  expect(tour.isOn).toBe(true);
  pressEscape();
  expect(tour.isOn).toBe(false);
});

test('after a step with Ctrl held, a click selects one topic again', () => {
  const { click, key, keys, machine, selected, step } = begin([
    { commandName: 'kb_a', description: 'all' },
    { zoneType: 'main', commandName: 'tap', commandPass: 'touch,release', description: 'one' },
    END,
  ]);
  expect(step()).toBe('all');
  keys.ctrl = true;
  machine.process('shortcut', pressed('a', 'Ctrl+A'));
  expect([step(), selected()]).toEqual(['one', ['C', 'A', 'F']]);
  keys.ctrl = false;
  key('kb_ctrl');
  click('A');
  expect([step(), selected()]).toEqual(['end', ['A']]);
});

test.each([
  ['hovermove', 'hovermove #opener'],
  ['kb_enter', 'kb_enter #opener'],
])('a step on a control may be done by %s', (commandName, sent) => {
  const { hover, machine, pageLog, step } = begin([{ ...OPENER, commandName }, END]);
  hover(500, 500);
  expect(step()).toBe('open');
  const { x, y } = BUTTON.getCenter();
  if (commandName === 'hovermove') hover(x, y);
  else machine.process('shortcut', pressed('Enter', 'Enter'));
  expect([step(), pageLog]).toEqual(['end', [sent]]);
});

test('a closed panel has to be opened again; a step whose panel stays closed is skipped', () => {
  const { elements, step, click } = begin([OPENER, PANEL, END]);
  const open = (opens: boolean) => {
    click(BUTTON.getCenter());
    if (opens) elements.set('#panel', new Rect(100, 100, 200, 200));
    return step();
  };
  expect(open(true)).toBe('choose');
  elements.delete('#panel');
  expect(step()).toBe('open');
  expect(open(true)).toBe('choose');
  elements.delete('#panel');
  expect(step()).toBe('open');
  expect(open(false)).toBe('end');
});

test('a topic is dragged out of another one; after a cancelled press, that step begins again', () => {
  const { click, gesture, hover, machine, map, step, topic } = begin([
    SELECT,
    { zoneType: 'quickmenu', commandName: 'hovermove', mouseOnly: true, description: 'hover' },
    { zoneType: 'qmaddtopic', commandName: 'touch', commandPass: 'hovermove', description: 'press' },
    {
      zoneType: 'right_screen',
      commandName: 'tap,release',
      commandPass: 'hovermove,drag,dragend',
      commandHitAnywhere: true,
      description: 'drag',
    },
    END,
  ]);
  click('C');
  expect(step()).toBe('hover');
  const corner = machine.viewport.pageFromMap(topic('C').getQuickMenuPoint(true));
  hover(corner.x + 5, corner.y - 5);
  expect(step()).toBe('press');
  const button = corner.plus(new Point(10, 4));
  gesture('touch', button.x, button.y);
  expect(step()).toBe('drag');
  machine.cancelPress();
  expect(step()).toBe('hover');
  hover(corner.x + 5, corner.y - 5);
  expect(step()).toBe('press');
  gesture('touch', button.x, button.y);
  expect(step()).toBe('drag');
  const before = topic('C').children.length;
  for (const name of ['drag', 'dragend', 'release'] as const) gesture(name, 800, 400);
  expect([step(), topic('C').children.length]).toEqual(['end', before + 1]);
  expect(map.lastSelected).toBe(topic('C').children.at(-1));
});

test.each([0.5, 1, 2])('the corner that opens the quick menu is framed, at zoom %d', (zoom) => {
  const { click, machine, step, topic, veil, viewport } = begin([
    SELECT,
    { zoneType: 'quickmenu', commandName: 'hovermove', description: 'hover' },
  ]);
  viewport.setMatrix(viewport.getCurrentMatrix().scaleAt(zoom, zoom, 500, 350));
  click('C');
  step();
  const corner = machine.viewport.pageFromMap(topic('C').getQuickMenuPoint(true));
  const isFramed = (aside: number) => veil.isInHole(corner.plus(new Point(aside, -5)));
  expect([20, 28].map(isFramed)).toEqual([true, false]);
});

test('leaving the tour while a topic is dragged out creates none', () => {
  const { click, gesture, hover, key, machine, map, step, topic } = begin([
    SELECT,
    { zoneType: 'quickmenu', commandName: 'hovermove', description: 'hover' },
    { zoneType: 'qmaddtopic', commandName: 'touch', commandPass: 'hovermove', description: 'press' },
    { zoneType: 'right_screen', commandName: 'release', commandPass: 'drag,dragend', description: 'drag' },
  ]);
  click('C');
  step();
  const corner = machine.viewport.pageFromMap(topic('C').getQuickMenuPoint(true));
  hover(corner.x + 5, corner.y - 5);
  step();
  gesture('touch', corner.x + 10, corner.y + 4);
  expect([step(), machine.isInState('IdleState')]).toEqual(['drag', false]);
  const before = map.topics.length;
  key('kb_esc');
  for (const name of ['drag', 'dragend', 'release'] as const) gesture(name, 800, 400);
  expect([machine.isInState('IdleState'), map.topics.length]).toEqual([true, before]);
});

test('a text is typed above the veil; giving it up goes on too', () => {
  const { click, machine, pageLog, press, step, topic } = begin([
    SELECT,
    { zoneType: 'item', commandName: 'doubletap', commandSelector: '|Go|userInput', description: 'twice' },
    {
      onMenu: true,
      zoneSelector: '#opener',
      commandName: 'tap',
      commandSelector: '|Is|userInput',
      commandHitAnywhere: true,
      description: 'type',
    },
    END,
  ]);
  click('C');
  step();
  press(['touch', 'doubletap', 'release'], 'C');
  expect([step(), machine.isInState('TypingState')]).toEqual(['type', true]);
  machine.invoke('doChangeTopicText', 'Plan');
  expect([step(), topic('C').text.getValue()]).toEqual(['end', 'Plan']);
  expect(pageLog).toEqual(['text box up', 'text box down']);
});

test.each([
  ['Escape', 'yes', ['never again']],
  ['Escape', 'no', []],
  ['the exit', 'yes', ['never again']],
] as const)('%s leaves at any moment, and %s decides whether it comes back', async (way, answer, log) => {
  const { answerYes, click, key, machine, pageLog, selected, tour } = begin([SELECT, END]);
  if (answer === 'yes') answerYes();
  if (way === 'Escape') key('kb_esc');
  else click(new Point(970, 680));
  expect([tour.isOn, machine.isGuided]).toEqual([false, false]);
  await vi.advanceTimersByTimeAsync(150);
  expect(pageLog).toEqual(log);
  click('A');
  expect(selected()).toEqual(['A']);
  click(NOWHERE);
  expect(selected()).toEqual([]);
});
