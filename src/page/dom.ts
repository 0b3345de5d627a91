/** In place of controls that the page of a host lacks. Nobody sees them. */
const standIns = new Map<string, HTMLElement>();

/** The page's element with this id; the editor's own markup holds every id that the code names. */
export function byId(id: string): HTMLElement {
  const element = document.getElementById(id) ?? standIns.get(id);
  if (element) return element;
  const standIn = make('input');
  // A field for a colour stands beside a button.
  make('span', '', make('button'), standIn);
  standIns.set(id, standIn);
  return standIn;
}

/** The element with this id, unless the host or the kind of user had it removed. */
export const find = (id: string): HTMLElement | null => document.getElementById(id);

export function show(id: string, visible: boolean): void {
  const element = find(id);
  if (element) element.hidden = !visible;
}

export function onClick(id: string, action: (click: PointerEvent) => void): void {
  find(id)?.addEventListener('click', action);
}

/** A new element; text given as a child stays text, whatever it holds. */
export function make<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  className = '',
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag);
  if (className) element.className = className;
  element.append(...children);
  return element;
}
