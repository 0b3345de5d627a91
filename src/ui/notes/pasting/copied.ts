import { make } from '../../dom.ts';

/** Copied along with a part of them: without its list or table, that part would be something else. */
const WHOLES = 'ol, table, tbody, ul';

const isAround = (element: Element) =>
  element.matches(WHOLES) || getComputedStyle(element).display === 'inline';

/** What is selected, with the formats that it has and the list or table that it belongs to. */
function selectedParts(range: Range): HTMLElement {
  let html = make('div');
  html.append(range.cloneContents());
  const { commonAncestorContainer: common } = range;
  let outer = common instanceof Element ? common : common.parentElement;
  for (; outer && isAround(outer); outer = outer.parentElement) {
    const whole = outer.cloneNode() as HTMLElement;
    whole.append(...html.childNodes);
    html = make('div', '', whole);
  }
  return html;
}

/** A list as lines of an outline, with a tab for each level: on a map they become topics. */
function outlineOf(list: Element, level = 0): string[] {
  return [...list.children].flatMap((item) => {
    const inner = [...item.children].filter((child) => child.matches('ol, ul'));
    const own = [...item.childNodes].filter((node) => !(node instanceof Element && inner.includes(node)));
    const text = own.map(({ textContent }) => textContent).join('');
    return ['\t'.repeat(level) + text.trim(), ...inner.flatMap((deeper) => outlineOf(deeper, level + 1))];
  });
}

/** What is selected, as HTML and as plain text. */
export function copied(range: Range): { html: string; text: string } {
  const parts = selectedParts(range);
  const [list] = parts.children;
  const isList = parts.childNodes.length === 1 && list?.matches('ol, ul');
  return {
    html: parts.innerHTML,
    text: list && isList ? outlineOf(list).join('\n') : String(getSelection()),
  };
}
