import { isComposing } from '../../../foundation/browser/composing.ts';
import { make } from '../../dom.ts';
import { type PanelIconName, panelIcon } from '../../pictures/panelIcons.ts';
import type { NoteEditor } from '../writing/joditEditor.ts';
import type { NoteHistory } from '../writing/noteHistory.ts';
import { findWords } from './foundWords.ts';

const ALL = 'note-found';
const CURRENT = 'note-found-now';

/** Older browsers can't mark the words, and only scroll to them. */
const mark = (name: string, ranges: readonly Range[]) => CSS.highlights?.set(name, new Highlight(...ranges));

function button(name: string, action: () => void, image?: PanelIconName): HTMLButtonElement {
  const element = make('button', image ? 'tool' : 'button', image ? '' : name);
  element.type = 'button';
  if (image) {
    element.innerHTML = panelIcon(image);
    element.ariaLabel = name;
    element.title = name;
    // Keys of the field do the same, and Tab leads on to the other field.
    element.tabIndex = -1;
  }
  element.addEventListener('click', action);
  return element;
}

function field(name: string): HTMLInputElement {
  const element = make('input', 'field');
  element.placeholder = name;
  element.ariaLabel = name;
  return element;
}

/** Finds words in a note and replaces them. The keyboard stays in its fields until it is closed. */
export class FindBar {
  readonly #searchField = field('Find');
  readonly #replacementField = field('Replace with');
  readonly #count = make('output');
  readonly #bar = make(
    'div',
    'find_bar',
    make(
      'div',
      'find_row',
      this.#searchField,
      this.#count,
      button('Previous', () => this.#go(-1), 'move_up'),
      button('Next', () => this.#go(1), 'move_up'),
      button('Close search', () => this.close(), 'close'),
    ),
    make(
      'div',
      'find_row',
      this.#replacementField,
      button('Replace', () => this.#replace(false)),
      button('All', () => this.#replace(true)),
    ),
  );
  #found: Range[] = [];
  #current = 0;
  /** Where the cursor was in the text. */
  #cursorBefore: Range | undefined;

  constructor(
    private readonly editor: NoteEditor,
    private readonly history: NoteHistory,
  ) {
    this.#bar.role = 'search';
    // On the container, so that Escape closes the search also from within the text, and not the whole note.
    editor.container.addEventListener('keydown', (event) => this.#press(event));
    this.#searchField.addEventListener('input', () => this.#search(this.#cursorBefore));
    editor.e.on('change', () => {
      if (this.#bar.isConnected) this.#search(this.#found[this.#current]);
    });
    editor.e.on('beforeSetMode', () => this.close());
  }

  open(): void {
    const { s, workplace } = this.editor;
    this.#cursorBefore = s.range.cloneRange();
    const selected = String(getSelection()).trim();
    if (selected && !selected.includes('\n')) this.#searchField.value = selected;
    workplace.parentElement?.before(this.#bar);
    this.#searchField.select();
    this.#search(this.#cursorBefore);
  }

  /** Selects the current match in the text. */
  close(): void {
    if (!this.#bar.isConnected) return;
    const range = this.#found[this.#current] ?? this.#cursorBefore;
    this.destroy();
    if (range) this.editor.s.selectRange(range);
  }

  destroy(): void {
    this.#bar.remove();
    this.#found = [];
    for (const name of [ALL, CURRENT]) CSS.highlights?.delete(name);
  }

  #search(from: Range | undefined): void {
    this.#found = findWords(this.editor.editor, this.#searchField.value);
    const next = from
      ? this.#found.findIndex((range) => range.compareBoundaryPoints(Range.START_TO_START, from) >= 0)
      : 0;
    this.#current = Math.max(0, next);
    this.#show();
  }

  #show(): void {
    const range = this.#found[this.#current];
    mark(ALL, this.#found);
    mark(CURRENT, range ? [range] : []);
    const isAsked = this.#searchField.value.trim() !== '';
    this.#count.value = range ? `${this.#current + 1} of ${this.#found.length}` : isAsked ? 'None' : '';
    const node = range?.startContainer.parentElement;
    node?.scrollIntoView({ block: 'nearest' });
  }

  #go(steps: number): void {
    const { length } = this.#found;
    if (length === 0) return;
    this.#current = (this.#current + steps + length) % length;
    this.#show();
  }

  #replace(isAll: boolean): void {
    const current = this.#found[this.#current];
    if (!current) return;
    const ranges = isAll ? this.#found : [current];
    // Jodit may report an earlier change now, which searches again.
    this.history.end();
    const { value } = this.#replacementField;
    // From the end, since a word inserted at the edge of a range would belong to the range before it.
    for (const range of ranges.toReversed()) {
      const { startContainer, startOffset } = range;
      range.deleteContents();
      // Into the first text node, so that it looks like the first letter.
      (startContainer as Text).insertData(startOffset, value);
      range.setStart(startContainer, startOffset + value.length);
    }
    // Jodit reports the change a moment later. Until then, the next press would replace the same place again.
    this.#search(current);
    this.editor.synchronizeValues();
  }

  #press(event: KeyboardEvent): void {
    if (isComposing(event) || !this.#bar.isConnected) return;
    const { key, target, shiftKey } = event;
    if (key === 'Escape') this.close();
    else if (key === 'Enter' && target === this.#searchField) this.#go(shiftKey ? -1 : 1);
    else if (key === 'Enter' && target === this.#replacementField) {
      if (!event.repeat) this.#replace(false);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  }
}
