/**
 * The keyboard between the map and the page's controls. A control that has the focus gets its own keys, everything else
 * goes on to the map; and a key is released where it was pressed, so that Enter on a button never makes a topic.
 */
import { backend } from '../backend.ts';
import { isArrow } from './arrows.ts';
import { enter, followArrow, isSeen, TEXT } from './focus.ts';

/** What every control needs, and what only a button does. */
const MOVING = new Set(['Tab', 'Escape', 'Home', 'End', 'PageUp', 'PageDown']);
const PRESSING = new Set(['Enter', ' ']);

function isOwn(event: KeyboardEvent): boolean {
  const target = event.target as HTMLElement;
  if (target.matches(TEXT) || target.closest('dialog')) return true;
  const withCommand = event.ctrlKey || event.metaKey;
  if (target.matches('select')) return !withCommand;
  return (
    isArrow(event.key) ||
    MOVING.has(event.key) ||
    (PRESSING.has(event.key) && target.matches('button, [tabindex="0"]'))
  );
}

export interface KeyboardSettings {
  readonly controls: HTMLElement;
  /** The panel that was opened last and is still open. */
  openPanel(): HTMLElement | null;
  closePanel(): void;
  mapGetsKeys(): void;
}

export function shareKeyboard({ controls, openPanel, closePanel, mapGetsKeys }: KeyboardSettings): void {
  const pressedHere = new Set<string>();
  let releasedHere = false;
  const isHere = (event: Event): boolean => event.target instanceof Node && controls.contains(event.target);

  window.addEventListener(
    'keydown',
    (event) => {
      const panel = openPanel();
      const leadsIn = event.key === 'Tab' || event.key === 'Escape' || isArrow(event.key);
      const ours = isHere(event) ? isOwn(event) : panel !== null && leadsIn;
      if (ours) pressedHere.add(event.code);
      else pressedHere.delete(event.code);
      if (!ours || isHere(event)) return;
      // The map has the keyboard while a panel is open: these keys lead into the panel, or close it.
      event.preventDefault();
      event.stopImmediatePropagation();
      if (event.key === 'Escape') closePanel();
      else if (panel) enter(panel);
    },
    true,
  );
  window.addEventListener(
    'keyup',
    (event) => {
      releasedHere = pressedHere.delete(event.code);
      if (releasedHere && !isHere(event)) event.stopImmediatePropagation();
    },
    true,
  );
  controls.addEventListener('keyup', (event) => {
    if (releasedHere) event.stopPropagation();
  });

  controls.addEventListener('keydown', (event) => {
    if (isOwn(event)) {
      event.stopPropagation();
      if (event.defaultPrevented) return;
      if (event.key === 'Escape' && openPanel()) closePanel();
      else if (event.key === 'Escape') mapGetsKeys();
      else if (isArrow(event.key)) followArrow(event);
    } else if ((event.ctrlKey || event.metaKey) && !event.altKey && steps(event)) {
      event.stopPropagation();
      event.preventDefault();
    }
  });

  // Tab adds a topic on the map, so it must not leave it; F6 goes round the map, the open panel and the toolbars.
  window.addEventListener('keydown', (event) => {
    if (event.key === 'Tab' && !isHere(event)) event.preventDefault();
    if (event.key !== 'F6' || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    const panel = openPanel();
    const bars = [...controls.querySelectorAll<HTMLElement>('[role=toolbar]')].filter(isSeen);
    const stops = panel ? [panel, ...bars] : bars;
    const at = stops.findIndex((stop) => stop.contains(document.activeElement));
    const next = event.shiftKey && at < 0 ? stops.at(-1) : stops[at + (event.shiftKey ? -1 : 1)];
    if (next) enter(next);
    else mapGetsKeys();
  });
}

/** Undo and redo also work while a panel has the keyboard. */
function steps(event: KeyboardEvent): boolean {
  const key = event.key.toLowerCase();
  if (key === 'y' || (key === 'z' && event.shiftKey)) backend.redo();
  else if (key === 'z') backend.undo();
  else return false;
  return true;
}
