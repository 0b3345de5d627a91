import type { Editor } from './borrowedEditor.ts';

/** The line in which one writes, without the width of the words. None when the cursor is elsewhere. */
function lineOfCursor(text: HTMLElement): DOMRect | undefined {
  const { focusNode: node, focusOffset: at } = getSelection() ?? {};
  if (!node || at === undefined || !text.contains(node)) return undefined;
  const range = document.createRange();
  range.setStart(node, at);
  // In an empty line only its break has a place.
  const beside = node.childNodes[at] ?? node;
  return (
    range.getClientRects()[0] ?? (beside instanceof Element ? beside.getBoundingClientRect() : undefined)
  );
}

/** How far the text must be scrolled until the cursor is seen, in pixels; nothing when it is. */
function wayToCursor(text: HTMLElement): number {
  const line = lineOfCursor(text);
  const { top } = text.getBoundingClientRect();
  if (!line) return 0;
  return Math.min(0, line.top - top) || Math.max(0, line.bottom - top - text.clientHeight);
}

/**
 * When a phone is turned or its keyboard comes, the text gets lower. The line that was seen with the cursor is still seen then;
 * who was reading elsewhere stays there.
 */
export function keepCursorInSight({ editor: text }: Editor, life: AbortSignal): void {
  let isSeen = false;
  let height = text.clientHeight;
  const look = () => {
    // It has got lower a moment ago: what was seen before that counts.
    if (text.clientHeight !== height) return;
    // Places are not rounded, and what is scrolled may be.
    isSeen = Math.abs(wayToCursor(text)) < 1;
  };
  text.addEventListener('scroll', look);
  document.addEventListener('selectionchange', look, { signal: life });
  const sizes = new ResizeObserver(() => {
    if (isSeen) text.scrollTop += wayToCursor(text);
    height = text.clientHeight;
  });
  sizes.observe(text);
  life.addEventListener('abort', () => sizes.disconnect());
}
