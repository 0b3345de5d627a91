/**
 * After an update, the new page opens in a frame over the old one (`shell/maps/pageInFrame.ts`). The address, the title and the
 * name of the window are still those of the page below. As the two pages have different versions, they must go on to
 * understand each other's identifiers and events.
 */

/** The frame's identifier. */
export const NEXT_PAGE = 'next_page';
/** The event by which the page in the frame hears that the one below it has closed the map. */
export const BEGIN_MESSAGE = 'begin';

/** The frame in which this page stands, if it has come up over another one. */
export function frameOfPage(): HTMLElement | undefined {
  const { frameElement } = window;
  return frameElement?.id === NEXT_PAGE ? (frameElement as HTMLElement) : undefined;
}

export const outerWindow = (): Window => (frameOfPage() ? window.parent : window);

/** The page's CSS variables for the room that a notch or a system bar takes. */
const INSETS = ['--inset-top', '--inset-right', '--inset-bottom', '--inset-left'];

/** Takes these from the window, since some browsers don't tell a frame. In others, the frame's own values may change any time. */
function takeInsets(): void {
  const { documentElement: root } = document;
  const [own, ofWindow] = [getComputedStyle(root), getComputedStyle(window.parent.document.documentElement)];
  for (const name of INSETS) {
    root.style.removeProperty(name);
    const inset = ofWindow.getPropertyValue(name);
    if (inset !== own.getPropertyValue(name)) root.style.setProperty(name, inset);
  }
}

/**
 * Lets `visualViewport` of this page report the values of the window: only these include the keyboard on the screen and
 * zooming. Listeners belong on this page's `visualViewport`. On that of the window, they would keep this page in memory after
 * the next one has replaced it.
 */
export function followOuterWindow(): void {
  takeInsets();
  const [own, ofWindow] = [window.visualViewport, window.parent.visualViewport];
  if (!own || !ofWindow) return;
  for (const name of ['offsetLeft', 'offsetTop', 'width', 'height', 'scale'] as const)
    Object.defineProperty(own, name, { get: () => ofWindow[name] });
  const tell = () => {
    takeInsets();
    own.dispatchEvent(new Event('resize'));
  };
  ofWindow.addEventListener('resize', tell);
  window.addEventListener('pagehide', () => ofWindow.removeEventListener('resize', tell));
}

/** Shows this page at once, as it has something to show. Otherwise its frame appears after a delay. */
export function revealPage(): void {
  const frame = frameOfPage();
  if (!frame) return;
  frame.style.transition = 'none';
  // After a second update, the page below is in a frame itself.
  const { previousElementSibling: framedPage } = frame;
  if (framedPage?.id === NEXT_PAGE) framedPage.remove();
}
