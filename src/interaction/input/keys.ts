import { MAP_INPUTS } from '../../foundation/mapInputs.ts';
import { type Shortcut, shortcutOf } from '../keyTable.ts';
import { KeyArgs, type KeyEventName, ShortcutArgs } from '../machine/events.ts';
import type { HeldKeys } from '../machine/parts.ts';
import { type KeyName, keyName, letterOf } from './keyNames.ts';
import { isTakenByControl } from './keyOwners.ts';

interface KeyReports {
  /** Answers whether the key has done something. */
  key(name: KeyEventName, args: KeyArgs): boolean;
  /** After a key that has done nothing by itself: Escape gives up a gesture, and no more than that. */
  shortcut(args: ShortcutArgs): void;
}

const MODIFIERS = { shift: 'shiftKey', ctrl: 'ctrlKey', super: 'metaKey' } as const;
const NO_KEYS = { shift: false, ctrl: false, super: false, space: false };
const MODIFIER_NAMES = ['shift', 'ctrl', 'super'] as const;

const isForMap = ({ target }: Event): boolean => target instanceof Element && target.matches(MAP_INPUTS);

/** A key that is down. */
interface PressedKey {
  readonly shortcut: Shortcut | undefined;
  /** The browser must leave its repeats alone too. */
  isPrevented: boolean;
  /** Another key or the pointer was pressed while this one was held. */
  isHeldForOthers: boolean;
}

/** Reads the page's keys as events of the map and as rows of the table of keys, and knows which keys are held. */
export class Keys implements HeldKeys {
  readonly #down = new Map<KeyName, PressedKey>();
  readonly #modifiers = { shift: false, ctrl: false, super: false };
  #reports: KeyReports = { key: () => false, shortcut() {} };

  get shift(): boolean {
    return this.#modifiers.shift;
  }

  get ctrl(): boolean {
    return this.#modifiers.ctrl;
  }

  get super(): boolean {
    return this.#modifiers.super;
  }

  get space(): boolean {
    return this.isHeld('space');
  }

  isHeld(key: KeyName): boolean {
    return this.#down.has(key);
  }

  /** Listens last of all, so that whoever answers a key in the page comes first. */
  listen(page: Window, reports: KeyReports): void {
    this.#reports = reports;
    page.addEventListener('keydown', (event) => this.#press(event));
    page.addEventListener('keyup', (event) => this.#release(event));
    page.addEventListener('pointerdown', (event) => this.#readPress(event), true);
    page.addEventListener('blur', (event) => this.#releaseAll(event));
    page.addEventListener('beforeinput', (event) => this.#readText(event));
  }

  /** Pickers of emoji, dictation and the keyboards of screens bring text without a key: it begins a text like a letter. */
  #readText(event: InputEvent): void {
    const { data } = event;
    if (!data?.trim() || !isForMap(event)) return;
    const shortcut = shortcutOf('character', NO_KEYS);
    if (shortcut) this.#reports.shortcut(new ShortcutArgs(shortcut, event, data));
  }

  #press(event: KeyboardEvent): void {
    this.#readModifiers(event);
    const key = keyName(event);
    if (!key) return;
    if (event.repeat) this.#repeat(key, event);
    else if (!event.defaultPrevented && !isTakenByControl(event, key)) this.#tellPress(key, event);
  }

  #tellPress(key: KeyName, event: KeyboardEvent | PointerEvent): void {
    const shortcut = shortcutOf(key, this);
    const pressed: PressedKey = { shortcut, isPrevented: false, isHeldForOthers: false };
    this.#holdForOthers();
    this.#down.set(key, pressed);
    const isAnswered = this.#reports.key(`kb_${key}_down`, new KeyArgs(event));
    if (shortcut?.whenLetGo) event.preventDefault();
    else if (shortcut && !isAnswered)
      this.#reports.shortcut(new ShortcutArgs(shortcut, event, letterOf(event)));
    pressed.isPrevented = event.defaultPrevented;
  }

  /** Of a key whose press was not for the map, nothing is heard. */
  #repeat(key: KeyName, event: KeyboardEvent): void {
    const pressed = this.#down.get(key);
    // The text in which the letter was begun has ended: the rest of it must not begin another one.
    const isLeftOver = isForMap(event) && shortcutOf(key, this)?.does === 'write';
    if (pressed?.isPrevented || isLeftOver) event.preventDefault();
    if (pressed?.shortcut?.repeats) this.#reports.shortcut(new ShortcutArgs(pressed.shortcut, event));
  }

  #release(event: KeyboardEvent): void {
    this.#readModifiers(event);
    const key = keyName(event);
    const pressed = key && this.#down.get(key);
    if (!key || !pressed) return;
    this.#letGo(key, event);
    const { shortcut, isHeldForOthers } = pressed;
    if (shortcut?.whenLetGo && !isHeldForOthers) this.#reports.shortcut(new ShortcutArgs(shortcut, event));
  }

  #holdForOthers(): void {
    for (const held of this.#down.values()) held.isHeldForOthers = true;
  }

  #letGo(key: KeyName, event: Event): void {
    if (!this.#down.delete(key)) return;
    // Beside the command key, browsers tell of no release: none of those keys may seem held for ever.
    if (key === 'super')
      for (const other of this.#down.keys()) if (!(other in MODIFIERS)) this.#letGo(other, event);
    this.#reports.key(`kb_${key}`, new KeyArgs(event));
  }

  /** Another window gets the keys now, and tells nobody here of their release. */
  #releaseAll(event: Event): void {
    Object.assign(this.#modifiers, { shift: false, ctrl: false, super: false });
    for (const key of [...this.#down.keys()]) this.#letGo(key, event);
  }

  /** A modifier may have been pressed while a control had the keys; for a press on the map it counts all the same. */
  #readPress(event: PointerEvent): void {
    this.#holdForOthers();
    this.#readModifiers(event);
    for (const key of MODIFIER_NAMES)
      if (this.#modifiers[key] && !this.#down.has(key)) this.#tellPress(key, event);
  }

  /** Every event says which modifiers are held, also after a release that never arrived. AltGr is no Ctrl, though some systems say so. */
  #readModifiers(event: KeyboardEvent | PointerEvent): void {
    const isTyping = event.getModifierState('AltGraph');
    for (const key of MODIFIER_NAMES) {
      this.#modifiers[key] = event[MODIFIERS[key]] && !(key === 'ctrl' && isTyping);
      if (!this.#modifiers[key]) this.#letGo(key, event);
    }
  }
}
