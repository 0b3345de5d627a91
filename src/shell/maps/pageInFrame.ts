/**
 * After an update, the new page loads in a frame over this one. Browsers lose keys while a window goes from one page to another,
 * but the focus can move from a page to its frame without losing any.
 */
import { readDevice } from '../../foundation/browser/device.ts';
import { BEGIN_MESSAGE, frameOfPage, NEXT_PAGE, outerWindow } from '../../foundation/browser/outerWindow.ts';

/** The new page, which has loaded in an invisible frame. */
export interface PageInFrame {
  /** Gives the focus to the new page, which keeps all keys until its map is open. */
  takeKeyboard(): void;
  /** Starts the editor there. To call when this page has closed the map. */
  begin(): void;
  remove(): void;
}

/** A page's global scope, where `scripts/earlyKeys.ts` keeps the first keys. */
type Scope = Window & typeof globalThis & { earlyKeys?: KeyboardEvent[] };

const OVER_PAGE = 'position: fixed; inset: 0; width: 100%; height: 100%; border: 0; z-index: 10000';

/** Resolves to undefined when there is no editor at this address, or when a proxy forbids pages in frames. */
export async function loadPageInFrame(address: string): Promise<PageInFrame | undefined> {
  const whole = outerWindow().document;
  const { body, title } = whole;
  // Created by the outer document, since an element keeps the page that created it in memory, also after that is gone.
  const frame = whole.createElement('iframe');
  Object.assign(frame, { id: NEXT_PAGE, src: address, title, inert: true });
  frame.style = `${OVER_PAGE}; opacity: 0`;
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
      // Open dialogs would lie above the frame.
      for (const layer of body.querySelectorAll('dialog')) layer.remove();
      for (const other of body.children) other.toggleAttribute('inert', other !== frame);
      // If this page is itself in a frame, it would take the focus back when it is removed, although that frame is inert.
      if (frameOfPage()) document.body.inert = true;
      contentWindow.focus();
      // Passes on the keys that this page has kept, as events of the frame's own `KeyboardEvent` class.
      const { earlyKeys, KeyboardEvent: Key } = contentWindow as Scope;
      for (const key of (window as Scope).earlyKeys?.splice(0) ?? []) earlyKeys?.push(new Key(key.type, key));
      // The frame becomes visible when its map is open, or after two seconds.
      frame.style = `${OVER_PAGE}; transition: opacity 0s 2s`;
    },
    begin: () => void contentWindow.dispatchEvent(new Event(BEGIN_MESSAGE)),
    remove: () => frame.remove(),
  };
}

/**
 * For how many milliseconds the window has to be hidden: users who come back later hardly want to undo anything. On phones it is
 * less than five minutes, since hidden pages are suspended then.
 */
const AWAY = { onPhone: 240_000, elsewhere: 600_000 };

/** For a page in a frame: calls `work` when the window can load the page itself, to free the memory of the old one below it. */
export function whenLongHidden(work: () => void): void {
  const away = readDevice(navigator).isMobile ? AWAY.onPhone : AWAY.elsewhere;
  let timer: ReturnType<typeof setTimeout> | undefined;
  document.addEventListener('visibilitychange', () => {
    clearTimeout(timer);
    if (document.hidden) timer = setTimeout(work, away);
  });
}

/** Stops all further requests of this page to the service, since the new page does that work now. */
export function stopRequests(): void {
  window.fetch = () => new Promise(() => {});
  navigator.sendBeacon = () => true;
}
