/** Who edits the map at the same time, and whether the line to them is broken. */
import { personColors } from '../../foundation/personColor.ts';
import { byId, find, make, show } from '../dom.ts';
import { speak } from '../spoken.ts';

const INDICATORS = ['collab_one', 'collab_many'];
const ALONE = {
  true: 'No connection: you are working alone. Your changes follow later.',
  false: '',
  slow: 'Your network slows sharing down: what others change shows up to 15 seconds later.',
  refused:
    'The server does not take your last change, so you are working alone. When you save, you can keep everything in a new map.',
  unkept: 'The server cannot store changes just now. This browser keeps yours until it can.',
};
/** How long news can be read, in milliseconds. */
const READING = 30_000;

let names: readonly string[] = [];

function toggleNames(isShown: boolean): void {
  show('collab_menu', isShown);
  for (const id of INDICATORS) find(id)?.setAttribute('aria-expanded', String(isShown));
}

export const hideNames = (): void => toggleNames(false);

function fillNames(): void {
  const rows = Array.from(personColors(names), ([name, color]) => {
    const row = make('li', '', name);
    row.style.setProperty('--person', color.replace('0x', '#'));
    return row;
  });
  find('collab_menu')?.replaceChildren(...rows);
}

const showNames = (): void => toggleNames(true);

/** The indicators tell names while the pointer or the keyboard is on them, or after a press. */
export function bindCompany(): void {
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

/** None when nobody else is there. */
export function showCompany(present: readonly string[] | null): void {
  if (present && present.join() !== names.join()) {
    names = present;
    fillNames();
    if (names.length > 1) speak(`Here now: ${names.join(', ')}`);
  }
  show('collab_many', present !== null && present.length > 1);
  show('collab_one', present !== null && present.length <= 1);
  if (!present) hideNames();
}

/** What can still be read, and until when. */
const news = new Map<string, ReturnType<typeof setTimeout>>();
let alone: keyof typeof ALONE = 'false';

function fillNote(): void {
  byId('working_alone').textContent = [...news.keys()].join('\n') || ALONE[alone];
}

/** The line is broken, or the service cannot take or store what was written here. */
export function showAlone(isAlone: boolean | 'slow' | 'refused' | 'unkept'): void {
  alone = `${isAlone}`;
  fillNote();
}

/** Tells what has happened to the map, while the hands go on. Words that gave way may stand nowhere else: nothing covers them. */
export function showNews(text: string): void {
  clearTimeout(news.get(text));
  news.set(
    text,
    setTimeout(() => takeBackNews(text), READING),
  );
  fillNote();
}

/** It may not be true any more. */
export function takeBackNews(text: string): void {
  clearTimeout(news.get(text));
  news.delete(text);
  fillNote();
}
