/**
 * After an update, the next page comes up in a frame over this one. Browsers lose what is typed while a window goes from one page
 * to the other, but between a page and its frame the keyboard passes in one turn.
 */
import { BEGIN, NEXT_PAGE, wholeWindow } from '../../foundation/wholeWindow.ts';

/** It has loaded, and waits where nobody sees it. */
export interface PageOver {
  /** From now on it gets every key, and keeps them until its map is open. */
  takeKeyboard(): void;
  /** This page has closed the map. */
  begin(): void;
  remove(): void;
}

const STYLE = 'position: fixed; inset: 0; width: 100%; height: 100%; border: 0; z-index: 10000; opacity: 0;';

/** Nothing when there is no editor at this address, or the service cannot be reached. */
export async function loadPageOver(address: string): Promise<PageOver | undefined> {
  const { body, title } = wholeWindow().document;
  const frame = document.createElement('iframe');
  Object.assign(frame, { id: NEXT_PAGE, src: address, title });
  frame.style = `${STYLE} pointer-events: none`;
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  body.append(frame);
  await loaded;
  const { contentDocument, contentWindow } = frame;
  if (!contentWindow || !contentDocument?.body.dataset.ready) {
    frame.remove();
    return undefined;
  }
  return {
    takeKeyboard() {
      // It comes in sight by itself when its map takes longer to open.
      frame.style = `${STYLE} opacity: 1; transition: opacity 0s 2s`;
      // Nothing below may take it back.
      for (const other of body.children) if (other !== frame) other.toggleAttribute('inert', true);
      contentWindow.focus();
    },
    begin: () => void contentWindow.dispatchEvent(new Event(BEGIN)),
    remove: () => frame.remove(),
  };
}

/** So long nobody has to have seen the window before it goes to the page in its frame, in milliseconds. That forgets what could be undone. */
const AWAY = 600_000;

/** A page in a frame is a bridge: the one below it still takes room. */
export function whenLongUnseen(work: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  document.addEventListener('visibilitychange', () => {
    clearTimeout(timer);
    if (document.hidden) timer = setTimeout(work, AWAY);
  });
}

/** What this page was still about to do, the one over it does: no call is sent any more, and none is answered. */
export function fallSilent(): void {
  window.fetch = () => new Promise(() => {});
  navigator.sendBeacon = () => true;
}
