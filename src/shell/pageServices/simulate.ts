/** Clicks that the guided tour makes for the user. */

/** The veil that covers the page during the tour, and would be the element at every point. */
const VEIL = '.myCanvasQT';
const BELOW_PAGE = '1998';

/**
 * Sends a pointer event to the elements that a selector picks, or to the element at the point when that has the class
 * behind an "@". "activate" opens a tab: "#tabs;1" the second one. Returns false if an "@" class is not at the point.
 */
export function dispatchEvent(selector: string, type: string, sx: number, sy: number): boolean {
  if (type === 'activate') {
    const [tabs = '', index] = selector.split(';');
    document.querySelectorAll<HTMLElement>(`${tabs} [role=tab]`)[Number(index)]?.click();
    return true;
  }
  const elements = selector.startsWith('@')
    ? elementAt(selector.slice(1), sx, sy)
    : [...document.querySelectorAll(selector)];
  for (const element of elements) {
    element.dispatchEvent(
      new MouseEvent(type, {
        bubbles: true,
        cancelable: true,
        view: window,
        button: 0,
        clientX: sx,
        clientY: sy,
      }),
    );
  }
  return elements.length > 0 || !selector.startsWith('@');
}

function elementAt(className: string, x: number, y: number): Element[] {
  const veils = [...document.querySelectorAll<HTMLElement>(VEIL)];
  const before = veils.map((veil) => veil.style.zIndex);
  for (const veil of veils) veil.style.zIndex = BELOW_PAGE;
  const element = document.elementFromPoint(x, y);
  veils.forEach((veil, place) => {
    veil.style.zIndex = before[place] ?? '';
  });
  return element?.classList.contains(className) ? [element] : [];
}
