/** Shows who has the map open at the same time, and warns about trouble with the connection. */
import { NETWORK_LIMIT_MESSAGE } from '../../foundation/browser/networkLimit.ts';
import { personColors } from '../../foundation/colors/personColor.ts';
import { byId, find, make, show } from '../dom.ts';
import type { UiEvents } from '../hooks.ts';
import { makeMessage } from '../overlays/messages.ts';

const INDICATORS = ['collab_one', 'collab_many'];
const ALONE = {
  true: 'No connection: you are working alone. Your changes follow later.',
  false: '',
  slow: 'Your network slows sharing down: what others change shows up to 15 seconds later.',
  limited: `Your changes do not reach the others, and stay in this browser. ${NETWORK_LIMIT_MESSAGE}`,
  refused:
    'The server does not take your last change, so you are working alone. When you save, you can keep everything in a new map.',
  unkept: 'The server cannot store changes just now. This browser keeps yours until it can.',
  overflowing:
    'Leave this page open until the server has your last changes, or they are lost: this browser has no room for them.',
  outdated:
    'The editor has been updated. This page reloads as soon as you pause, and keeps all your changes.',
};

/** Readers have no changes that could follow. */
const READING_ALONE = 'No connection: what others change shows later.';

/** The names now in the list and this user's name, joined, to see when the list has to change. */
let listed = '';

function toggleNames(isShown: boolean): void {
  show('collab_menu', isShown);
  for (const id of INDICATORS) find(id)?.setAttribute('aria-expanded', String(isShown));
}

export const hideNames = (): void => toggleNames(false);

function fillNames(names: readonly string[], me: string): void {
  const colors = personColors(names);
  const rows = names.map((name) => {
    const row = make('li', '', name === me ? `${name} (you)` : name);
    row.style.setProperty('--person', colors.get(name)?.replace('0x', '#') ?? '');
    return row;
  });
  find('collab_menu')?.replaceChildren(...rows);
}

const showNames = (): void => toggleNames(true);

/** The indicators tell names while the pointer or the keyboard is on them, or after a press. */
export function bindCollaborators(): void {
  for (const id of INDICATORS) {
    const indicator = find(id);
    for (const event of ['click', 'pointerenter', 'focus']) {
      indicator?.addEventListener(event, showNames);
    }
    for (const event of ['pointerleave', 'blur']) {
      indicator?.addEventListener(event, hideNames);
    }
  }
}

/** `present` is null while the user is alone. */
export function showCollaborators(present: readonly string[] | null, me = ''): void {
  if (present && [...present, me].join() !== listed) {
    listed = [...present, me].join();
    fillNames(present, me);
  }
  show('collab_many', present !== null && present.length > 1);
  show('collab_one', present !== null && present.length <= 1);
  if (!present) hideNames();
}

/** Shows the warning for this trouble with the connection, or removes it. */
export function showConnectionTrouble(isAlone: UiEvents['onWorkingAlone'], isReader = false): void {
  const text = isAlone === true && isReader ? READING_ALONE : ALONE[`${isAlone}`];
  byId('working_alone').replaceChildren(...(text ? [makeMessage(text)] : []));
}
