/**
 * After an update, the next page comes up in a frame over the one before it (`shell/maps/pageOver.ts`). The address, the title
 * and the name that people and the browser know are those of the window below. Pages of two versions meet here.
 */

/** The frame's identifier. */
export const NEXT_PAGE = 'next_page';
/** The event by which the page in the frame hears that the one below it has closed the map. */
export const BEGIN = 'begin';

/** The frame in which this page stands, if it has come up over another one. */
export function frameOfPage(): HTMLElement | undefined {
  const { frameElement } = window;
  return frameElement?.id === NEXT_PAGE ? (frameElement as HTMLElement) : undefined;
}

export const wholeWindow = (): Window => (frameOfPage() ? window.parent : window);

/** Names of the page's styles. */
const INSETS = ['--inset-top', '--inset-right', '--inset-bottom', '--inset-left'];

/** Some browsers tell only the window of its notch and its bar for gestures. Others change the page's own styles at any time. */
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
 * Only the window itself knows of the keyboard of the screen, and of being zoomed. What listens here must not listen there: the
 * window would hold on to this page when the next one has taken its place.
 */
export function followWindow(): void {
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

/** Until there is something to see, the page below stays in sight. */
export function comeInSight(): void {
  const frame = frameOfPage();
  if (!frame) return;
  frame.style.transition = 'none';
  // At a second update, the page below had come up in a frame, too.
  const { previousElementSibling: below } = frame;
  if (below?.id === NEXT_PAGE) below.remove();
}
