import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  type ArgsOfEvent,
  type EventName,
  type GestureArgs,
  type HoverArgs,
  ShortcutArgs,
  type WheelArgs,
} from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import { createHands } from '../machine/testing/hands.ts';
import { Keys } from './keys.ts';
import { type HoverHooks, MapInput } from './mapInput.ts';
import { RealKeys, RealMouse } from './testing/realHands.ts';

const heard: { name: EventName; args: ArgsOfEvent }[] = [];
/** The events since the last call; shortcuts by the name of their command. */
const names = (): string[] =>
  heard.splice(0).map(({ name, args }) => (args instanceof ShortcutArgs ? args.shortcut.does : name));
const hooks: HoverHooks = {};
const ui = { touchDown: vi.fn(), wheelMe: vi.fn(() => true) };
const keys = new Keys();
const typist = new RealKeys();
const mouse = new RealMouse();

/** Prevents the browser's Tab, as the editing states do, and handles Escape. */
class Listening extends InteractionState {
  shortcut(args: ShortcutArgs) {
    if (args.shortcut.does === 'addTopic') args.preventOriginal();
  }

  kb_esc_down() {}

  wheel(args: WheelArgs) {
    this.zoomByWheel(args);
  }
}

const { machine, log } = createHands({ keys });
machine.parts.ui.touchDown = ui.touchDown;
machine.setState(new Listening());
const process = machine.process.bind(machine);
vi.spyOn(machine, 'process').mockImplementation((name, args) => {
  heard.push({ name, args });
  return process(name, args);
});
const input = new MapInput({ machine, keys, hooks, ratio: () => 2, ui });

const surface = document.createElement('canvas');
surface.style.cssText = 'position: absolute; inset: 0; width: 300px; height: 300px';
input.listen(surface);

beforeEach(async () => {
  window.focus();
  document.body.replaceChildren(surface);
  await mouse.move(200, 250);
  heard.length = 0;
  log.length = 0;
  ui.touchDown.mockClear();
});

afterEach(() => {
  document.body.replaceChildren();
});

const focusOn = (html: string): HTMLElement => {
  const holder = document.createElement('div');
  holder.style.cssText = 'position: absolute; top: 350px';
  holder.innerHTML = html;
  document.body.append(holder);
  const control = holder.firstElementChild as HTMLElement;
  control.focus();
  return control;
};

describe('keys', () => {
  it.each([
    ['q', 'KeyQ', ['kb_q_down', 'write', 'kb_q']],
    ['Q', 'KeyQ', ['kb_q_down', 'write', 'kb_q']],
    ['ф', 'KeyA', ['kb_a_down', 'write', 'kb_a']],
    ['Process', 'KeyA', ['kb_a_down', 'write', 'kb_a']],
    ['7', 'Numpad7', ['kb_character_down', 'write', 'kb_character']],
    ['ö', 'Semicolon', ['kb_character_down', 'write', 'kb_character']],
    ['Tab', 'Tab', ['kb_tab_down', 'addTopic', 'kb_tab']],
    ['ArrowUp', 'ArrowUp', ['kb_up_down', 'goUp', 'kb_up']],
    ['Home', 'Home', ['kb_home_down', 'kb_home']],
    [' ', 'Space', ['kb_space_down', 'kb_space', 'fold']],
    ['Escape', 'Escape', ['kb_esc_down', 'kb_esc']],
    ['F5', 'F5', []],
  ])('reports %s (%s), and its command', async (key, code, expected) => {
    await typist.type(key, code);
    expect(names()).toEqual(expected);
  });

  it.each([
    [['Control', 'z'], 'undo'],
    [['Meta', 'z'], 'undo'],
    [['Control', 'Shift', 'Z'], 'redo'],
    [['Control', 'Shift', 'Y'], 'redo'],
    [['Control', ' ', 'a'], 'selectLines'],
    [['Shift', 'Tab'], 'addCallout'],
    [['Shift', 'Enter'], 'addSibling'],
    [['Control', 'Enter'], undefined],
    [['Control', 'b'], undefined],
  ])('%j mean %s', async (held, expected) => {
    for (const key of held) await typist.down(key);
    for (const key of held) await typist.up(key);
    expect(names().find((name) => !name.startsWith('kb_'))).toBe(expected);
  });

  it('repeats only commands that may repeat while their keys are held', async () => {
    const seen: boolean[] = [];
    window.addEventListener('keydown', (event) => seen.push(event.defaultPrevented));
    for (const key of ['Tab', 'ArrowUp']) {
      await typist.down(key);
      await typist.down(key, '', { autoRepeat: true });
      await typist.up(key);
    }
    expect(names()).toEqual(['kb_tab_down', 'addTopic', 'kb_tab', 'kb_up_down', 'goUp', 'goUp', 'kb_up']);
    expect(seen.slice(0, 2)).toEqual([true, true]);
  });

  it('lets the browser paste only once while the keys are held', async () => {
    const seen: boolean[] = [];
    window.addEventListener('keydown', (event) => seen.push(event.defaultPrevented));
    await typist.down('Control');
    await typist.down('v', 'KeyV');
    await typist.down('v', 'KeyV', { autoRepeat: true });
    await typist.up('v', 'KeyV');
    await typist.up('Control');
    expect(seen).toEqual([false, false, true]);
  });

  it.each([
    ['the mouse was pressed', () => mouse.click(100, 100)],
    ['another key was pressed', () => typist.type('Shift')],
  ])('folds nothing with a Space that was held while %s', async (_, work) => {
    await typist.down(' ', 'Space');
    await work();
    await typist.up(' ', 'Space');
    expect(names()).not.toContain('fold');
  });

  it('releases keys together with the command key, as browsers report no release of their own', async () => {
    await typist.down('Meta');
    await typist.down('a', 'KeyA');
    names();
    expect(keys.super).toBe(true);
    await typist.up('Meta');
    expect(names()).toEqual(['kb_a', 'kb_super']);
  });

  it('does not take AltGr for Ctrl, which some systems report with it', async () => {
    await typist.down('Control');
    const altGr = { key: 'AltGraph', ctrlKey: true, altKey: true, modifierAltGraph: true };
    window.dispatchEvent(new KeyboardEvent('keydown', altGr));
    expect(names()).toEqual(['kb_ctrl_down', 'kb_ctrl']);
    window.dispatchEvent(new KeyboardEvent('keydown', { ...altGr, key: '@', code: 'KeyQ' }));
    expect(names()).toEqual(['kb_q_down', 'write']);
    window.dispatchEvent(new KeyboardEvent('keyup', { ...altGr, key: '@', code: 'KeyQ' }));
    await typist.up('Control');
  });

  it('leaves Alt with the left and right arrow to the browser, but notices when such a key is released with Alt', () => {
    const arrow = { key: 'ArrowLeft', code: 'ArrowLeft', cancelable: true };
    const isLeft = (type: string, altKey: boolean) =>
      window.dispatchEvent(new KeyboardEvent(type, { ...arrow, altKey }));
    expect([isLeft('keydown', true), isLeft('keyup', true), names()]).toEqual([true, true, []]);
    isLeft('keydown', false);
    isLeft('keyup', true);
    expect(names()).toEqual(['kb_left_down', 'goLeft', 'kb_left']);
  });

  it('recognizes Shift+Tab where the browser has no name for it', () => {
    const tab = { key: 'Unidentified', code: 'Tab', shiftKey: true };
    for (const type of ['keydown', 'keyup']) window.dispatchEvent(new KeyboardEvent(type, tab));
    expect(names()).toContain('addCallout');
  });

  it('releases all keys when the window loses the focus', async () => {
    await typist.down('Control');
    await typist.down('Enter');
    expect([keys.ctrl, keys.shift]).toEqual([true, false]);
    names();
    window.dispatchEvent(new FocusEvent('blur'));
    expect(names()).toEqual(['kb_ctrl', 'kb_enter']);
    expect(keys.ctrl).toBe(false);
    await typist.up('Enter');
    await typist.up('Control');
    expect(names()).toEqual([]);
  });

  it('notices with the next key that Ctrl was released unseen', async () => {
    await typist.down('Control');
    names();
    await new RealKeys().type('a', 'KeyA');
    expect(names()[0]).toBe('kb_ctrl');
    await typist.up('Control');
  });

  it('reports the release of Ctrl after a shortcut, although it was pressed in a text box', async () => {
    const box = focusOn('<input>');
    await typist.down('Control');
    box.remove();
    await typist.type('z');
    await typist.up('Control');
    expect(names()).toEqual(['kb_z_down', 'undo', 'kb_z', 'kb_ctrl']);
  });

  it.each([
    ['<input>', ['Enter', 'a', 'Delete', 'Tab', 'Control'], []],
    ['<div contenteditable>text</div>', ['Enter', 'a'], []],
    ['<div role="slider" tabindex="0"></div>', ['ArrowUp'], []],
    ['<button>Bold</button>', ['Enter', ' ', 'Insert', 'Tab'], ['addTopic']],
    ['<input id="hidden-input">', ['Enter', 'Delete'], ['addSibling', 'deleteSelected']],
  ])('leaves %s its own keys', async (html, typed, expected) => {
    focusOn(html);
    for (const key of typed) await typist.type(key);
    expect(names().filter((name) => !name.startsWith('kb_'))).toEqual(expected);
  });

  it.each([
    ['<input id="hidden-input">', ['zoomIn']],
    ['<button>Bold</button>', []],
  ])('enlarges the map by Ctrl+Plus, or else the browser the page: %s', async (html, expected) => {
    focusOn(html);
    await typist.down('Control');
    await typist.type('+');
    await typist.up('Control');
    expect(names().filter((name) => !name.startsWith('kb_'))).toEqual(expected);
  });

  it('ignores the release of a key whose press has removed the focused control', async () => {
    const button = focusOn('<button>Close</button>');
    button.addEventListener('keydown', () => button.remove());
    await typist.type('Enter');
    expect(names()).toEqual([]);
  });
});

describe('pointer and wheel', () => {
  it('reports surface pixels, and takes the focus from the control that had it', async () => {
    const field = focusOn('<input>');
    // No other test clicks at this place: two quick clicks would make a double tap.
    await mouse.click(100, 150);
    const tap = heard.find(({ name }) => name === 'tap')?.args as GestureArgs | undefined;
    expect(tap?.center.x).toBeCloseTo(200, 0);
    expect(document.activeElement).not.toBe(field);
  });

  it.each([
    ['q', 40, ['touch', 'kb_q_down', 'tap', 'release', 'write', 'kb_q']],
    ['Control', 80, ['touch', 'tap', 'release', 'kb_ctrl_down', 'kb_ctrl']],
  ])('ends a click when %s is pressed before the mouse button is released', async (key, x, expected) => {
    await mouse.move(x, 250);
    names();
    await Promise.all([mouse.press(x, 250), typist.type(key), mouse.release()]);
    expect(names()).toEqual(expected);
    // The key stood between the clicks, so these are no double click.
    await mouse.click(x, 250);
    expect(names()).toContain('tap');
  });

  it('reports a modifier that was pressed while a control had the focus', async () => {
    focusOn('<input>');
    await typist.down('Control');
    const press = { bubbles: true, ctrlKey: true, pointerId: 9 };
    surface.dispatchEvent(new PointerEvent('pointerdown', press));
    surface.dispatchEvent(new PointerEvent('pointerup', press));
    expect(names()).toEqual(['kb_ctrl_down', 'touch', 'tap', 'release']);
    await typist.up('Control');
    expect(names()).toEqual(['kb_ctrl']);
  });

  it('tells the page of each press once, on the map and beside it', async () => {
    await mouse.click(100, 50);
    expect(ui.touchDown.mock.calls).toEqual([[false]]);
    await mouse.click(100, 400);
    expect(ui.touchDown).toHaveBeenCalledTimes(2);
    const field = focusOn('<input id="link_text">');
    const { x, y } = field.getBoundingClientRect();
    await mouse.click(x + 5, y + 5);
    expect(ui.touchDown).toHaveBeenCalledTimes(2);
  });

  it.each(['middle', 'right'] as const)(
    'leaves a text open after a press of the %s button beside it',
    async (button) => {
      const field = focusOn('<textarea></textarea>');
      await mouse.click(100, 50, button);
      expect([document.activeElement, ui.touchDown.mock.calls]).toEqual([field, []]);
    },
  );

  it('reports hovering by a mouse, not by a finger', async () => {
    await mouse.move(20, 30);
    const hover = heard.find(({ name }) => name === 'hovermove')?.args as HoverArgs | undefined;
    expect(hover?.center.x).toBeCloseTo(40, 0);
    heard.length = 0;
    hooks.thor?.('pointermove', new MouseEvent('pointermove'), 'touch');
    hooks.thor?.('pointerdown', new MouseEvent('pointerdown'), 'mouse');
    expect(names()).toEqual([]);
  });

  it('zooms in by one step for each notch upwards, unless the page wants the wheel', async () => {
    // Fingers on a trackpad never go quite straight.
    await mouse.wheel(100, 50, -100, 3);
    await expect.poll(() => log.join()).toContain('zoom 1 at');
    heard.length = 0;
    ui.wheelMe.mockReturnValueOnce(false);
    await mouse.wheel(100, 50, -100);
    await expect.poll(() => ui.wheelMe).toHaveBeenCalledTimes(2);
    expect(names()).not.toContain('wheel');
    // With Ctrl, the browser would enlarge the page.
    const pinch = new WheelEvent('wheel', { ctrlKey: true, bubbles: true, cancelable: true });
    ui.wheelMe.mockReturnValueOnce(false);
    surface.dispatchEvent(pinch);
    expect(pinch.defaultPrevented).toBe(true);
  });

  it('zooms by a pinch on a trackpad in Safari too, and keeps the page from that', () => {
    const pinch = (type: string, scale: number) => {
      const event = new MouseEvent(type, { bubbles: true, cancelable: true, clientX: 100 });
      surface.dispatchEvent(Object.assign(event, { scale }));
      expect(event.defaultPrevented).toBe(true);
    };
    pinch('gesturestart', 1);
    log.length = 0;
    pinch('gesturechange', 1.05);
    pinch('gesturechange', 1);
    expect(log).toEqual([expect.stringMatching(/^zoom 0.4/), expect.stringMatching(/^zoom -0.4/)]);
  });
});
