import { KeyArgs, type KeyEventName } from '../machine/events.ts';
import type { HeldKeys } from '../machine/parts.ts';
import { type KeyName, keyName } from './keyNames.ts';
import { isTakenByControl } from './keyOwners.ts';

type KeyReport = (name: KeyEventName, args: KeyArgs) => void;

const MODIFIERS = { shift: 'shiftKey', ctrl: 'ctrlKey', super: 'metaKey' } as const;
const MODIFIER_NAMES = ['shift', 'ctrl', 'super'] as const;

const RELEASE_ONLY = ['enter', 'delete', 'home', 'end', 'pageup', 'pagedown', 'space', 'esc'] as const;
const isReleaseOnly = (name: KeyName): name is (typeof RELEASE_ONLY)[number] =>
  RELEASE_ONLY.some((other) => other === name);

/** What to tell when a key that is down is released, and whether the browser must leave the key alone. */
interface PressedKey {
  readonly up: KeyEventName[];
  isPrevented: boolean;
}

interface KeyEvents {
  down: KeyEventName[];
  up: KeyEventName[];
}

/** What a key tells when it is pressed and when it is released. */
function eventsOf(key: KeyName, withSuper: boolean): KeyEvents {
  if (isReleaseOnly(key)) return { down: [], up: [`kb_${key}`] };
  // One event for the pair, so that one press of the two undoes once.
  if (withSuper && (key === 'z' || key === 'y')) {
    return { down: [`kb_super_${key}_down`], up: [`kb_super_${key}`] };
  }
  const own: KeyEvents = { down: [`kb_${key}_down`], up: [`kb_${key}`] };
  if (key.length > 1) return own;
  return { down: ['kb_any_letter_down', ...own.down], up: ['kb_any_letter', ...own.up] };
}

/** Reads the page's keys as events of the map, and knows which keys are held. */
export class Keys implements HeldKeys {
  /** The keys that are down. */
  readonly #down = new Map<KeyName, PressedKey>();
  readonly #modifiers = { shift: false, ctrl: false, super: false };
  #report: KeyReport = () => {};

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
    return this.#down.has('space');
  }

  /** Listens last of all, so that whoever answers a key in the page comes first. */
  listen(page: Window, report: KeyReport): void {
    this.#report = report;
    page.addEventListener('keydown', (event) => this.#press(event));
    page.addEventListener('keyup', (event) => this.#release(event));
    page.addEventListener('pointerdown', (event) => this.#readPress(event), true);
    page.addEventListener('blur', (event) => this.#releaseAll(event));
  }

  #press(event: KeyboardEvent): void {
    this.#readModifiers(event);
    const key = keyName(event);
    if (!key) return;
    if (event.repeat) {
      if (this.#down.get(key)?.isPrevented) event.preventDefault();
      return;
    }
    if (event.defaultPrevented || isTakenByControl(event, key)) return;
    const pressed = this.#tellPress(key, event);
    // Shortcuts act at once: people let go of either key first, and beside the command key browsers tell of no release.
    const isShortcut = !(key in MODIFIERS) && (this.shift || this.ctrl || this.super);
    if (isShortcut) this.#tell(pressed.up.splice(0), event);
  }

  #tellPress(key: KeyName, event: KeyboardEvent | PointerEvent): PressedKey {
    const { down, up } = eventsOf(key, event.metaKey);
    const pressed = { up, isPrevented: false };
    this.#down.set(key, pressed);
    this.#tell(down, event);
    pressed.isPrevented = event.defaultPrevented;
    return pressed;
  }

  #release(event: KeyboardEvent): void {
    this.#readModifiers(event);
    const key = keyName(event);
    if (key) this.#letGo(key, event);
  }

  #letGo(key: KeyName, event: Event): void {
    const pressed = this.#down.get(key);
    if (!pressed) return;
    this.#down.delete(key);
    // The releases that were never told must not leave a key held.
    if (key === 'super')
      for (const other of this.#down.keys()) if (!(other in MODIFIERS)) this.#down.delete(other);
    this.#tell(pressed.up, event);
  }

  /** Another window gets the keys now. Modifiers end what they hold open; other keys would act, so they are dropped. */
  #releaseAll(event: Event): void {
    Object.assign(this.#modifiers, { shift: false, ctrl: false, super: false });
    for (const key of [...this.#down.keys()]) {
      if (key in MODIFIERS) this.#letGo(key, event);
    }
    this.#down.clear();
  }

  /** A modifier may have been pressed while a control had the keys; for a press on the map it counts all the same. */
  #readPress(event: PointerEvent): void {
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

  #tell(names: readonly KeyEventName[], event: Event): void {
    for (const name of names) this.#report(name, new KeyArgs(event));
  }
}
