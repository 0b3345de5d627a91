/** Presses each key at the edge between two blocks of a note, for each pair of kinds of blocks. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { make } from '../../dom.ts';
import '../../styles/notes.css';
import { RichText } from '../richText.ts';
import { withoutMarks } from './joditEditor.ts';

let editor: RichText;
let text: HTMLElement;
beforeAll(() => {
  const area = make('textarea');
  document.body.replaceChildren(area);
  editor = new RichText({ area, popups: document.body, storePicture: async () => undefined });
  text = document.querySelector('.jodit-wysiwyg') as HTMLElement;
});
afterAll(() => editor.destroy());

const PICTURE = '<img src="data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7">';
const TABLE = '<table><tbody><tr><td>#</td><td>#</td></tr></tbody></table>';

/** Each # is a word. */
const BLOCKS = {
  paragraph: '<p>#</p>',
  heading: '<h1>#</h1>',
  list: '<ul><li>#</li><li>#</li></ul>',
  'inner list': '<ul><li>#<ul><li>#</li></ul></li></ul>',
  quotation: '<blockquote><p>#</p><p>#</p></blockquote>',
  code: '<pre>#</pre>',
  ruler: '<hr>',
  picture: `<p>${PICTURE}</p>`,
  table: TABLE,
  'table in a list': `<ul><li>#</li><li>#${TABLE}</li></ul>`,
};

/** A line as people see it, and its first node. */
interface Line {
  /** The names of the blocks around it, the outermost first. */
  kind: string;
  /** A picture counts as one character, and so does a break. */
  words: string;
  node?: Node;
}
const [IMAGE, BREAK] = ['*', '/'];
const KINDS = /^(BLOCKQUOTE|H1|HR|LI|P|PRE|TD)$/;

function linesIn(block: Node, around = ''): Line[] {
  const kind = KINDS.test(block.nodeName) ? `${around} ${block.nodeName.toLowerCase()}`.trim() : around;
  const lines: Line[] = [];
  let own: Line | undefined;
  for (const node of block.childNodes) {
    const isWords = node instanceof Text || /^(BR|IMG)$/.test(node.nodeName);
    if (!isWords) {
      own = undefined;
      lines.push(...linesIn(node, kind));
      continue;
    }
    if (!own) {
      own = { kind, words: '', node };
      lines.push(own);
    }
    own.words += node instanceof Text ? withoutMarks(node.data) : node.nodeName === 'BR' ? BREAK : IMAGE;
  }
  // The last break only holds its line open.
  for (const line of lines) if (line.kind === kind) line.words = line.words.replace(/\/$/, '');
  return lines.length > 0 ? lines : [{ kind, words: '', node: block }];
}

const shown = (lines: readonly Line[]) => lines.map(({ kind, words }) => `${kind}: ${words}`).join(' | ');

const wordsOf = (lines: readonly Line[]) => lines.map(({ words }) => words).join(' | ');

const CODES: Readonly<Record<string, number>> = { Backspace: 8, Tab: 9, Enter: 13, Delete: 46 };

/** Real keys would take minutes. These events suffice for Jodit, and `type` lets the browser insert a letter. */
function press(key: string): void {
  const shiftKey = key.startsWith('Shift+');
  const name = key.replace('Shift+', '');
  const keyCode = CODES[name] ?? 0;
  const event = { key: name, keyCode, which: keyCode, shiftKey, bubbles: true, cancelable: true };
  text.dispatchEvent(new KeyboardEvent('keydown', event));
}

function type(letter: string): void {
  press(letter);
  const event = new InputEvent('beforeinput', { inputType: 'insertText', data: letter, cancelable: true });
  if (text.dispatchEvent(event)) document.execCommand('insertText', false, letter);
}

const isCell = ({ kind }: Line) => kind.endsWith('td');
const isRuler = ({ kind }: Line) => kind.endsWith('hr');
const isItem = ({ kind }: Line) => kind.endsWith('li');
const depthOf = ({ kind }: Line) => kind.split('li').length - 1;

const write = (line: Line, words: string): Line => ({ ...line, words });

/** Inner items move one level out if the item around them is gone and no item above can hold them. */
function comeOut(item: Line, rest: readonly Line[], above?: Line): Line[] {
  const isInner = ({ kind }: Line) => isItem(item) && kind.startsWith(`${item.kind} li`);
  const end = rest.findIndex((line) => !isInner(line));
  const count = above && depthOf(above) >= depthOf(item) ? 0 : end < 0 ? rest.length : end;
  return rest.map((line, at) => (at < count ? { ...line, kind: line.kind.replace('li ', '') } : line));
}

/** Joins two lines, with the next letter between them. If nothing is left of one, it is removed. */
function join(above: Line, below: Line, rest: readonly Line[]): Line[] {
  const holdsInner = rest[0]?.kind.startsWith(`${below.kind} `);
  const isInside = below.kind.startsWith(`${above.kind} `);
  if (!above.words && isInside) return [write(above, `X${below.words}`), ...rest];
  if (!above.words && (below.words || holdsInner)) return [write(below, `X${below.words}`), ...rest];
  return [write(above, `${above.words}X${below.words}`), ...comeOut(below, rest, above)];
}

/** Joins two lines after their selected text was deleted. Rulers and cells can't be joined. */
function deleteSelected(above: Line, below: Line, rest: readonly Line[]): Line[] {
  if (isRuler(above) && (isRuler(below) || isCell(below)))
    return [above, { kind: 'p', words: 'X' }, below, ...rest];
  if (isRuler(above)) return [above, write(below, `X${below.words}`), ...rest];
  if (isCell(above) || isCell(below) || isRuler(below))
    return [write(above, `${above.words}X`), below, ...rest];
  return join(above, below, rest);
}

type Rule = (above: Line, below: Line, rest: readonly Line[]) => Line[] | undefined;

/** What a note should hold after a key is pressed between two lines and the letter X is typed. */
const RULES: Readonly<Record<string, Rule>> = {
  Delete(above, below, rest) {
    if (isRuler(above)) return undefined;
    if (isRuler(below) && !isCell(above)) return [write(above, `${above.words}X`), ...rest];
    // Items don't join a quotation.
    const isApart = isItem(above) && below.kind.startsWith('blockquote');
    return isApart ? [write(above, `${above.words}X`), below, ...rest] : deleteSelected(above, below, rest);
  },
  Backspace(above, below, rest) {
    if (isRuler(below)) return undefined;
    // The first item of a list loses its bullet.
    const [first] = isItem(below) ? [below.node?.parentElement] : [];
    if (first && !first.previousElementSibling) {
      const out = comeOut(below, rest);
      if (below.kind !== 'li') return [write(above, `${above.words}/X${below.words}`), ...out];
      return [above, { kind: 'p', words: `X${below.words}` }, ...out];
    }
    if (isCell(above) || isCell(below)) return [above, write(below, `X${below.words}`), ...rest];
    return isRuler(above) ? [write(below, `X${below.words}`), ...rest] : join(above, below, rest);
  },
  Enter(above, ...others) {
    if (isRuler(above)) return undefined;
    // In quotations, code and cells, Enter adds a line to the same paragraph.
    const isSame = /blockquote|pre|td/.test(above.kind);
    const lines = isSame
      ? [write(above, `${above.words}/X`)]
      : [above, { kind: above.kind.replace('h1', 'p'), words: 'X' }];
    return [...lines, ...others.flat()];
  },
  'Shift+Enter'(above, ...others) {
    if (isRuler(above)) return undefined;
    // In code, this begins a paragraph below it, and in a quotation another paragraph.
    const isOther = /blockquote|pre/.test(above.kind);
    const lines = isOther
      ? [above, { kind: above.kind.replace('pre', 'p'), words: 'X' }]
      : [write(above, `${above.words}/X`)];
    return [...lines, ...others.flat()];
  },
  // In a table, it leads to the next cell.
  Tab(above, ...others) {
    if (isRuler(above) || isCell(above)) return undefined;
    return [write(above, `${above.words}${above.kind === 'pre' ? '\t' : ''}X`), ...others.flat()];
  },
  'Shift+Tab': (above, ...others) =>
    isRuler(above) || isCell(above) ? undefined : [write(above, `${above.words}X`), ...others.flat()],
  'the upper line selected': (above, below, rest) => deleteSelected(write(above, ''), below, rest),
  'the lower line selected': (above, below, rest) => deleteSelected(above, write(below, ''), rest),
  'both lines selected': (above, below, rest) => deleteSelected(write(above, ''), write(below, ''), rest),
};

function placeIn({ node, words }: Line, isEnd: boolean): [Node, number] {
  if (node instanceof Text) return [node, isEnd ? node.length : 0];
  return words ? [node?.parentNode as Node, isEnd ? 1 : 0] : [node as Node, 0];
}

/** Presses a key between two lines, types a letter, and returns the lines of the note. */
function act(html: string, at: number, key: string): Line[] {
  editor.html = html;
  const [above, below] = linesIn(text).slice(at - 1) as [Line, Line];
  const isSelection = key.endsWith('selected');
  const start = placeIn(above, !/^(the upper|both)/.test(key));
  const end = placeIn(below, /^(the lower|both)/.test(key));
  const [from, to] = isSelection ? [start, end] : key === 'Backspace' ? [end, end] : [start, start];
  text.focus();
  getSelection()?.setBaseAndExtent(...from, ...to);
  press(isSelection ? 'Delete' : key);
  type('X');
  return linesIn(text);
}

/** If the whole note was selected, an empty paragraph is left. */
const isWhole = (lines: readonly Line[], key: string) =>
  key === 'both lines selected' && lines.length === 2 && !lines.some((line) => isRuler(line) || isItem(line));

const NAMES = Object.keys(BLOCKS) as (keyof typeof BLOCKS)[];

const linesOf = (html: string) =>
  linesIn(make('div', '', document.createRange().createContextualFragment(html)));

test.each(NAMES)('keys at the edges of this block delete and move nothing else: %s', (first) => {
  const found: Record<string, string> = {};
  const meant: Record<string, string> = {};
  for (const second of NAMES) {
    const words = 'ab cd ef gh ij kl mn op'.split(' ');
    const html = (BLOCKS[first] + BLOCKS[second]).replaceAll('#', () => words.shift() ?? '');
    const lines = linesOf(html);
    const edge = linesOf(BLOCKS[first]).length;
    // Edges within a block are the same in each note, so they are tested only once.
    for (let at = first === second ? 1 : edge; at <= edge; at++)
      for (const [key, rule] of Object.entries(RULES)) {
        const [above, below, ...rest] = lines.slice(at - 1) as [Line, Line, ...Line[]];
        const after = rule(above, below, rest);
        if (!after) continue;
        const name = `${key}: ${shown(lines)}, ${at}`;
        // Tab changes how far lines are indented, so only their words are compared.
        const show = key.endsWith('Tab') ? wordsOf : shown;
        meant[name] = show(
          isWhole(lines, key) ? [{ kind: 'p', words: 'X' }] : [...lines.slice(0, at - 1), ...after],
        );
        found[name] = show(act(html, at, key));
      }
  }
  expect(found).toEqual(meant);
});
