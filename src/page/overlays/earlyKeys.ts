import { letterOf } from '../../interaction/input/keyNames.ts';
import { typeText } from '../keys/fieldUndo.ts';
import { TEXT } from '../keys/focus.ts';

// The global scope is an outer edge: a small script of its own leaves there what is typed before the page has begun. Nothing says
// which of the two runs first.
const scope = globalThis as { earlyKeys?: KeyboardEvent[] };

function earlyKeys(): KeyboardEvent[] {
  scope.earlyKeys ??= [];
  return scope.earlyKeys;
}

/** Nobody waits until a message of progress has gone: what is typed under it is meant for what comes then. */
export function keepForLater(event: Event): void {
  if (event instanceof KeyboardEvent) earlyKeys().push(event);
}

const EDITS: Readonly<Record<string, string>> = {
  Backspace: 'delete',
  Delete: 'forwardDelete',
  Enter: 'insertParagraph',
};

/** Of a key that is sent again, the browser writes nothing by itself. */
function write(event: KeyboardEvent): void {
  const isShortcut = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
  if (isShortcut || !document.activeElement?.matches(TEXT)) return;
  const letter = letterOf(event);
  const edit = EDITS[event.key];
  if (letter) typeText(letter);
  else if (edit) document.execCommand(edit);
}

/** Whoever has the keyboard by now gets them, in their order. */
export function sendEarlyKeys(): void {
  for (const event of earlyKeys().splice(0)) {
    // Otherwise it would still count as answered.
    event.initEvent(event.type, true, true);
    const isOpen = (document.activeElement ?? document.body).dispatchEvent(event);
    if (isOpen && event.type === 'keydown') write(event);
  }
}
