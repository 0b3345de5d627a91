import { MAP_INPUTS } from '../../foundation/browser/mapInputs.ts';
import type { KeyName } from './keyNames.ts';

/** Controls that use letters or arrows themselves. */
const TYPING = [
  'input:not([type=button], [type=submit], [type=reset], [type=checkbox], [type=file], [type=image])',
  'textarea',
  'select',
  '[contenteditable]:not([contenteditable=false])',
  ...['slider', 'spinbutton', 'textbox', 'combobox', 'listbox', 'option', 'menu', 'menuitem'].map(
    (role) => `[role=${role}]`,
  ),
].join();

const PRESSING = ':is(button, input, a[href], summary, [role], [tabindex]):not(canvas)';
const PRESSING_KEYS: ReadonlySet<KeyName> = new Set(['enter', 'space', 'tab']);
/** With Ctrl or Command, browsers zoom the page by these keys. */
const ENLARGING_KEYS: ReadonlySet<KeyName> = new Set(['plus', 'minus']);

/** Whether the control that has the focus answers this key by itself. */
export function isTakenByControl(event: KeyboardEvent, key: KeyName): boolean {
  // The innermost element, also inside custom elements.
  const focused = event.composedPath()[0];
  if (!(focused instanceof Element) || focused.matches(MAP_INPUTS)) return false;
  if (focused.closest(TYPING)) return true;
  if (!focused.matches(PRESSING)) return false;
  return PRESSING_KEYS.has(key) || ((event.ctrlKey || event.metaKey) && ENLARGING_KEYS.has(key));
}
