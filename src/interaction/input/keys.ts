import { KeyArgs, type KeyEventName } from '../machine/events.ts';
import type { HeldKeys } from '../machine/parts.ts';
import { type KeyName, keyName } from './keyNames.ts';
import { isTakenByControl } from './keyOwners.ts';

type KeyReport = (name: KeyEventName, args: KeyArgs) => void;

const MODIFIERS = { shift: 'shiftKey', ctrl: 'ctrlKey', super: 'metaKey' } as const;
const RELEASE_ONLY = ['enter', 'delete', 'home', 'end', 'pageup', 'pagedown', 'space', 'esc'] as const;

interface KeyEvents {
  down: KeyEventName[];
  up: KeyEventName[];
}

/** What a key tells when it is pressed and when it is released. */
function eventsOf(key: KeyName, withSuper: boolean): KeyEvents {
  const isReleaseOnly = (name: KeyName): name is (typeof RELEASE_ONLY)[number] =>
    RELEASE_ONLY.some((other) => other === name);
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
  /** The keys that are down, with what to tell at their release, and whether the browser must leave them alone. */
  readonly #down = new Map<KeyName, { up: KeyEventName[]; isPrevented: boolean }>();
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
    page.addEventListener('pointerdown', (event) => this.#readModifiers(event), true);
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
    const { down, up } = eventsOf(key, event.metaKey);
    const entry = { up, isPrevented: false };
    this.#down.set(key, entry);
    this.#tell(down, event);
    entry.isPrevented = event.defaultPrevented;
    // While the command key is held, browsers tell of no other key's release.
    if (event.metaKey && key !== 'super') this.#letGo(key, event);
  }

  #release(event: KeyboardEvent): void {
    const key = keyName(event);
    if (key) this.#letGo(key, event);
    this.#readModifiers(event);
  }

  #letGo(key: KeyName, event: Event): void {
    const held = this.#down.get(key);
    if (!held) return;
    this.#down.delete(key);
    this.#tell(held.up, event);
  }

  /** Another window gets the keys now. Modifiers end what they hold open; other keys would act, so they are dropped. */
  #releaseAll(event: Event): void {
    Object.assign(this.#modifiers, { shift: false, ctrl: false, super: false });
    for (const key of [...this.#down.keys()]) {
      if (key in MODIFIERS) this.#letGo(key, event);
    }
    this.#down.clear();
  }

  /** Every event says which modifiers are held, also after a release that never arrived. */
  #readModifiers(event: KeyboardEvent | PointerEvent): void {
    for (const key of ['shift', 'ctrl', 'super'] as const) {
      this.#modifiers[key] = event[MODIFIERS[key]];
      if (!this.#modifiers[key]) this.#letGo(key, event);
    }
  }

  #tell(names: readonly KeyEventName[], event: Event): void {
    for (const name of names) this.#report(name, new KeyArgs(event));
  }
}
