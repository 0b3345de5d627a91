/** Invisible elements in place of those that a host's page lacks, so that callers need not check. */
const standIns = new Map<string, HTMLElement>();

/** Returns the element with this id, or a stand-in where a host's page lacks it. */
export function byId(id: string): HTMLElement {
  const element = document.getElementById(id) ?? standIns.get(id);
  if (element) return element;
  const standIn = make('input');
  // Colour pickers expect a button beside their field.
  make('span', '', make('button'), standIn);
  standIns.set(id, standIn);
  return standIn;
}

/** Returns null where a host's page lacks the element, or it was removed for this host or kind of user. */
export const find = (id: string): HTMLElement | null => document.getElementById(id);

export function show(id: string, visible: boolean): void {
  const element = find(id);
  if (element) element.hidden = !visible;
}

export function onClick(id: string, action: (click: PointerEvent) => void): void {
  find(id)?.addEventListener('click', action);
}

/** Creates an element. Strings among the children are added as text, never as HTML. */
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
