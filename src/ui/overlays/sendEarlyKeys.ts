import { letterOf } from '../../interaction/input/keyNames.ts';
import { typeText } from '../keys/fieldUndo.ts';
import { TEXT } from '../keys/focus.ts';

// A small script (`shell/scripts/earlyKeys.ts`) keeps here what is typed before the page's other scripts have run. Either may run
// first.
const scope = globalThis as { earlyKeys?: KeyboardEvent[] };

function earlyKeys(): KeyboardEvent[] {
  scope.earlyKeys ??= [];
  return scope.earlyKeys;
}

/** Keeps a key that was pressed under a progress message, for `sendEarlyKeys`. */
export function keepForLater(event: Event): void {
  if (event instanceof KeyboardEvent) earlyKeys().push(event);
}

const EDITS: Readonly<Record<string, string>> = {
  Backspace: 'delete',
  Delete: 'forwardDelete',
  Enter: 'insertParagraph',
};

/** Types what the key stands for, since browsers type nothing for an event that a script dispatches. */
function write(event: KeyboardEvent): void {
  const isShortcut = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
  if (isShortcut || !document.activeElement?.matches(TEXT)) return;
  const letter = letterOf(event);
  const edit = EDITS[event.key];
  if (letter) typeText(letter);
  else if (edit) document.execCommand(edit);
}

/** Sends the kept keys, in their order, to the element that has the focus by now. */
export function sendEarlyKeys(): void {
  for (const event of earlyKeys().splice(0)) {
    // Resets the event, which would otherwise still count as prevented.
    event.initEvent(event.type, true, true);
    const isOpen = (document.activeElement ?? document.body).dispatchEvent(event);
    if (isOpen && event.type === 'keydown') write(event);
  }
}
