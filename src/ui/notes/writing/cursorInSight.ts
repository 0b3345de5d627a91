import type { NoteEditor } from './joditEditor.ts';

/** The box of the cursor, or of the empty line that it is in. Undefined when the cursor is elsewhere. */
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

/** How far the text must be scrolled to show the cursor, in pixels; 0 if it is in view. */
function distanceToCursor(text: HTMLElement): number {
  const line = lineOfCursor(text);
  const { top } = text.getBoundingClientRect();
  if (!line) return 0;
  return Math.min(0, line.top - top) || Math.max(0, line.bottom - top - text.clientHeight);
}

/**
 * When a phone is turned or its keyboard opens, the text gets less height. If the cursor was in view before, it stays in view.
 * For people who were reading elsewhere, nothing scrolls.
 */
export function keepCursorInSight({ editor: text }: NoteEditor, life: AbortSignal): void {
  let isSeen = false;
  let height = text.clientHeight;
  const look = () => {
    // If the height has just changed, what was in view before that counts.
    if (text.clientHeight !== height) return;
    // Positions are exact, but the browser may round how far a text is scrolled.
    isSeen = Math.abs(distanceToCursor(text)) < 1;
  };
  text.addEventListener('scroll', look);
  document.addEventListener('selectionchange', look, { signal: life });
  const sizes = new ResizeObserver(() => {
    if (isSeen) text.scrollTop += distanceToCursor(text);
    height = text.clientHeight;
  });
  sizes.observe(text);
  life.addEventListener('abort', () => sizes.disconnect());
}
