import { MAP_INPUTS } from '../../foundation/browser/mapInputs.ts';
import { type Shortcut, shortcutOf } from '../keyTable.ts';
import { KeyArgs, type KeyEventName, ShortcutArgs } from '../machine/events.ts';
import type { HeldKeys } from '../machine/stateMachineParts.ts';
import { type KeyName, keyName, letterOf } from './keyNames.ts';
import { isTakenByControl } from './keyOwners.ts';

interface KeyReports {
  /** Returns whether the key event was handled. */
  key(name: KeyEventName, args: KeyArgs): boolean;
  /** Called only if `key` wasn't handled: an Escape that cancels a gesture does nothing else. */
  shortcut(args: ShortcutArgs): void;
}

const MODIFIERS = { shift: 'shiftKey', ctrl: 'ctrlKey', super: 'metaKey' } as const;
const NO_KEYS = { shift: false, ctrl: false, super: false, space: false };
const MODIFIER_NAMES = ['shift', 'ctrl', 'super'] as const;

const isForMap = ({ target }: Event): boolean => target instanceof Element && target.matches(MAP_INPUTS);

/** A key that is down. */
interface PressedKey {
  readonly shortcut: Shortcut | undefined;
  /** The browser must not act on the key's repeats: it did not on the press, or pastes only once. */
  preventsRepeats: boolean;
  /** Another key or the pointer was pressed while this one was held. */
  isLeftToOthers: boolean;
}

/** Turns the page's key events into events of the map and shortcuts of `KEY_TABLE`, and knows which keys are held. */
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

  /** Listens on the window, so that controls of the page can handle a key first. */
  listen(page: Window, reports: KeyReports): void {
    this.#reports = reports;
    page.addEventListener('keydown', (event) => this.#press(event));
    page.addEventListener('keyup', (event) => this.#release(event));
    page.addEventListener('pointerdown', (event) => this.#readPress(event), true);
    page.addEventListener('blur', (event) => this.#releaseAll(event));
    page.addEventListener('beforeinput', (event) => this.#readText(event));
  }

  /** Emoji pickers, dictation and on-screen keyboards enter text without key events. It has the same effect as a typed letter. */
  #readText(event: InputEvent): void {
    const { data } = event;
    if (!data?.trim() || !isForMap(event)) return;
    const shortcut = shortcutOf('character', NO_KEYS);
    if (shortcut) this.#reports.shortcut(new ShortcutArgs(shortcut, event, data));
  }

  #press(event: KeyboardEvent): void {
    this.#readModifiers(event);
    const key = keyName(event);
    // With Alt, these arrow keys take the browser to the previous or next page.
    if (!key || (event.altKey && (key === 'left' || key === 'right'))) return;
    if (event.repeat) this.#repeat(key, event);
    else if (!event.defaultPrevented && !isTakenByControl(event, key)) this.#reportPress(key, event);
  }

  #reportPress(key: KeyName, event: KeyboardEvent | PointerEvent): void {
    const shortcut = shortcutOf(key, this);
    const pressed: PressedKey = { shortcut, preventsRepeats: false, isLeftToOthers: false };
    this.#leaveToOthers();
    this.#down.set(key, pressed);
    const isAnswered = this.#reports.key(`kb_${key}_down`, new KeyArgs(event));
    if (shortcut?.onRelease) event.preventDefault();
    else if (shortcut && !isAnswered) {
      this.#noteModifiers();
      this.#reports.shortcut(new ShortcutArgs(shortcut, event, letterOf(event)));
    }
    pressed.preventsRepeats = event.defaultPrevented || shortcut?.when === 'ownClipboard';
  }

  /** After a shortcut, the map waits for the release of Ctrl, even if that was pressed in a text box that has closed since. */
  #noteModifiers(): void {
    for (const key of MODIFIER_NAMES)
      if (this.#modifiers[key] && !this.#down.has(key))
        this.#down.set(key, { shortcut: undefined, preventsRepeats: false, isLeftToOthers: true });
  }

  /** Repeats a shortcut, if the press of the key was for the map. */
  #repeat(key: KeyName, event: KeyboardEvent): void {
    const pressed = this.#down.get(key);
    // The text box in which the letter was first typed has closed: the key's repeats must not open another one.
    const isFromBefore = isForMap(event) && shortcutOf(key, this)?.does === 'write';
    if (pressed?.preventsRepeats || isFromBefore) event.preventDefault();
    if (pressed?.shortcut?.repeats) this.#reports.shortcut(new ShortcutArgs(pressed.shortcut, event));
  }

  #release(event: KeyboardEvent): void {
    this.#readModifiers(event);
    const key = keyName(event);
    const pressed = key && this.#down.get(key);
    if (!key || !pressed) return;
    this.#reportRelease(key, event);
    const { shortcut, isLeftToOthers } = pressed;
    if (shortcut?.onRelease && !isLeftToOthers) this.#reports.shortcut(new ShortcutArgs(shortcut, event));
  }

  #leaveToOthers(): void {
    for (const held of this.#down.values()) held.isLeftToOthers = true;
  }

  #reportRelease(key: KeyName, event: Event): void {
    if (!this.#down.delete(key)) return;
    // Browsers report no release for keys that are pressed together with the command key, so they are released with it.
    if (key === 'super')
      for (const other of this.#down.keys()) if (!(other in MODIFIERS)) this.#reportRelease(other, event);
    this.#reports.key(`kb_${key}`, new KeyArgs(event));
  }

  /** The window has lost the focus: the release of keys that are held now won't be reported here. */
  #releaseAll(event: Event): void {
    Object.assign(this.#modifiers, { shift: false, ctrl: false, super: false });
    for (const key of [...this.#down.keys()]) this.#reportRelease(key, event);
  }

  /** A modifier that was pressed while a control had the focus still counts for a press on the map. */
  #readPress(event: PointerEvent): void {
    this.#leaveToOthers();
    this.#readModifiers(event);
    for (const key of MODIFIER_NAMES)
      if (this.#modifiers[key] && !this.#down.has(key)) this.#reportPress(key, event);
  }

  /** Each event lists the held modifiers, so releases that were never reported show here. Some systems report AltGr as Ctrl. */
  #readModifiers(event: KeyboardEvent | PointerEvent): void {
    const isTyping = event.getModifierState('AltGraph');
    for (const key of MODIFIER_NAMES) {
      this.#modifiers[key] = event[MODIFIERS[key]] && !(key === 'ctrl' && isTyping);
      if (!this.#modifiers[key]) this.#reportRelease(key, event);
    }
  }
}
