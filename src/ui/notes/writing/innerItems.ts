/**
 * When a list tool is used on a later line of an item, that line becomes an inner item, as it was before the tool took its bullet
 * away. Jodit would split the outer item instead.
 */
import { make } from '../../dom.ts';
import { keepSelectionWhile, SELECTION_MARK } from './cursorPlace.ts';
import { isEmpty } from './insert.ts';
import { elementAt, type NoteEditor } from './joditEditor.ts';
import { BLOCKS } from './nesting.ts';

const LISTS: Readonly<Record<string, 'ol' | 'ul'>> = { insertorderedlist: 'ol', insertunorderedlist: 'ul' };

const isBreakOrBlock = (node: Node) => node instanceof Element && node.matches(`br, ${BLOCKS}`);

/** The nodes that are in one line with a part of an item. */
function nodesOfLine(part: Node): Node[] {
  const line = [part];
  if (isBreakOrBlock(part)) return line;
  for (let { previousSibling: node } = part; node && !isBreakOrBlock(node); node = node.previousSibling)
    line.unshift(node);
  for (let { nextSibling: node } = part; node && !isBreakOrBlock(node); node = node.nextSibling)
    line.push(node);
  return line;
}

/** Returns false if the selection is not within one later line. */
function makeInnerItem(item: Element, tag: 'ol' | 'ul'): boolean {
  const [start, end] = [...item.querySelectorAll(`.${SELECTION_MARK}`)].map((mark) =>
    [...item.childNodes].find((part) => part.contains(mark)),
  );
  if (!start || !end) return false;
  const line = nodesOfLine(start);
  const before = line[0]?.previousSibling;
  const after = line.at(-1)?.nextSibling;
  const isParagraph = start.nodeName === 'P';
  if (!before || !line.includes(end) || (isBreakOrBlock(start) && !isParagraph)) return false;

  const inner = make('li');
  const list = make(tag);
  list.append(inner);
  before.after(list);
  inner.append(...(isParagraph ? start.childNodes : line));
  if (isEmpty(inner)) inner.append(make('br'));
  if (isParagraph) start.remove();
  for (const beside of [before, after]) if (beside?.nodeName === 'BR') beside.remove();
  const [above, below] = [list.previousSibling, list.nextSibling];
  if (above?.nodeName === list.nodeName) {
    list.prepend(...above.childNodes);
    above.remove();
  }
  if (below?.nodeName === list.nodeName) {
    list.append(...below.childNodes);
    below.remove();
  }
  return true;
}

export function keepInnerItems(editor: NoteEditor): void {
  editor.e.on('beforeCommand', (command: string) => {
    const tag = LISTS[command];
    const item = tag && elementAt(editor, 'li');
    if (!item) return undefined;
    let isDone = false;
    keepSelectionWhile(editor, () => {
      isDone = makeInnerItem(item, tag);
    });
    return isDone ? false : undefined;
  });
}
