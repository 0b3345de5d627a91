/**
 * After an update, the next page comes up in a frame over this one. Browsers lose what is typed while a window goes from one page
 * to the other, but between a page and its frame the keyboard passes in one turn.
 */
import { readDevice } from '../../foundation/device.ts';
import { BEGIN, frameOfPage, NEXT_PAGE, wholeWindow } from '../../foundation/wholeWindow.ts';

/** It has loaded, and waits where nobody sees it. */
export interface PageOver {
  /** From now on it gets every key, and keeps them until its map is open. */
  takeKeyboard(): void;
  /** This page has closed the map. */
  begin(): void;
  remove(): void;
}

/** With what `scripts/earlyKeys.ts` keeps there. */
type Scope = Window & typeof globalThis & { earlyKeys?: KeyboardEvent[] };

const PLACE = 'position: fixed; inset: 0; width: 100%; height: 100%; border: 0; z-index: 10000';

/** Nothing when there is no editor at this address, or a proxy lets no page stand in a frame. */
export async function loadPageOver(address: string): Promise<PageOver | undefined> {
  const whole = wholeWindow().document;
  const { body, title } = whole;
  // A frame that this page had made would hold on to it when it is gone.
  const frame = whole.createElement('iframe');
  Object.assign(frame, { id: NEXT_PAGE, src: address, title, inert: true });
  frame.style = `${PLACE}; opacity: 0`;
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  body.append(frame);
  await loaded;
  const { contentDocument, contentWindow } = frame;
  const isEditor = contentDocument?.body.dataset.ready && 'earlyKeys' in (contentWindow ?? {});
  if (!contentWindow || !isEditor) {
    frame.remove();
    return undefined;
  }
  return {
    takeKeyboard() {
      // Messages would stand above it.
      for (const layer of body.querySelectorAll('dialog')) layer.remove();
      for (const other of body.children) other.toggleAttribute('inert', other !== frame);
      // A page that stands in a frame itself would take the keyboard back as it goes: an inert frame does not keep it from that.
      if (frameOfPage()) document.body.inert = true;
      contentWindow.focus();
      // Those that this page has kept go along. The other one knows only its own kind of events.
      const { earlyKeys, KeyboardEvent: Key } = contentWindow as Scope;
      for (const key of (window as Scope).earlyKeys?.splice(0) ?? []) earlyKeys?.push(new Key(key.type, key));
      // It comes in sight when its map is open, or takes long to open.
      frame.style = `${PLACE}; transition: opacity 0s 2s`;
    },
    begin: () => void contentWindow.dispatchEvent(new Event(BEGIN)),
    remove: () => frame.remove(),
  };
}

/**
 * So long nobody has seen the window, in milliseconds: whoever comes back later hardly wants to undo anything. After five minutes,
 * phones let hidden pages do nothing any more.
 */
const AWAY = { onPhone: 240_000, elsewhere: 600_000 };

/** A page in a frame is only a bridge, and the one below it takes room. */
export function whenLongUnseen(work: () => void): void {
  const away = readDevice(navigator).isMobile ? AWAY.onPhone : AWAY.elsewhere;
  let timer: ReturnType<typeof setTimeout> | undefined;
  document.addEventListener('visibilitychange', () => {
    clearTimeout(timer);
    if (document.hidden) timer = setTimeout(work, away);
  });
}

/** What this page was still about to do, the one over it does: no call is sent any more, and none is answered. */
export function fallSilent(): void {
  window.fetch = () => new Promise(() => {});
  navigator.sendBeacon = () => true;
}
