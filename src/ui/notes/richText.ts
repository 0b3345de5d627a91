/** The editor of formatted text in notes: Jodit, with many changes to how it behaves. Loaded with the first note. */
import './richText.css';
import type { UndoState } from '../../model/live/ports.ts';
import { bindClipboardAndDrops } from './pasting/clipboardAndDrops.ts';
import { bindDirection } from './tools/direction.ts';
import { FindBar } from './tools/findBar.ts';
import { formatCells } from './tools/formatCells.ts';
import { bindForms, isFormOpen } from './tools/forms.ts';
import { spreadTools } from './tools/spreadTools.ts';
import { alignNewRows, scrollByTables, writeInSelectedCells } from './writing/cells.ts';
import { keepCursorInSight } from './writing/cursorInSight.ts';
import { linesIn, placeAfterChange, placeIn, selectedIn } from './writing/cursorPlace.ts';
import { endCompositions } from './writing/endCompositions.ts';
import { keepInnerItems } from './writing/innerItems.ts';
import { InsertedPictures, type StorePicture } from './writing/insertedPictures.ts';
import { createJodit, type NoteEditor, SOURCE } from './writing/joditEditor.ts';
import { bindLineJoining } from './writing/joinLines.ts';
import { keepLastBlank } from './writing/lastBlank.ts';
import { bindNesting } from './writing/nesting.ts';
import { NoteHistory } from './writing/noteHistory.ts';
import { bindKeys } from './writing/noteKeys.ts';
import { bindPhoneBackspace } from './writing/phoneBackspace.ts';
import { givePlaceToWords } from './writing/placeForWords.ts';
import { type CursorPlace, rangeAt } from './writing/rangeAt.ts';
import { splitLinesForLists } from './writing/splitLines.ts';
import { bindArrows } from './writing/tableArrows.ts';
import { separateSteps } from './writing/undoSteps.ts';

/** The cursor's place in the plain note that the editor is about to replace. */
export const cursorIn = (text: HTMLElement): CursorPlace | undefined => selectedIn(text)?.[1];

/** At the end of a note, typing goes on below these, and not in the last cell of a table. */
const WORDLESS = 'hr, table';

interface RichTextSettings {
  readonly area: HTMLTextAreaElement;
  /** Where lists and dialogs of the editor stand. */
  readonly popups: HTMLElement;
  readonly storePicture: StorePicture;
}

export class RichText {
  readonly #editor: NoteEditor;
  readonly #history: NoteHistory;
  readonly #findBar: FindBar;
  readonly #pictures: InsertedPictures;
  readonly #life = new AbortController();
  readonly #sizes = new ResizeObserver(([entry]) => spreadTools(entry?.target as HTMLElement));

  constructor(private readonly settings: RichTextSettings) {
    this.#editor = createJodit({ ...settings, find: () => this.#findBar.open() });
    this.#history = new NoteHistory(this.#editor);
    this.#findBar = new FindBar(this.#editor, this.#history);
    const { container, editor: text } = this.#editor;
    Object.assign(text, {
      role: 'textbox',
      ariaMultiLine: 'true',
      ariaLabel: 'Note',
      ariaDescription: 'F6 leads to the tools, Escape out of the note',
      // Browsers may translate the tools, but not what somebody writes.
      translate: false,
    });
    // One stop for Tab: arrows lead on from there, as among all tools of the page.
    const tool = container.querySelector<HTMLElement>('.jodit-toolbar-button__button');
    if (tool) tool.tabIndex = 0;
    const strip = container.querySelector<HTMLElement>('.jodit-toolbar__box');
    if (strip) this.#sizes.observe(strip);
    // Keeps the focus in the text, also when somebody presses a tool that is disabled.
    strip?.addEventListener('mousedown', (event) => event.preventDefault());
    // Their listeners run in this order. `givePlaceToWords` has to come after two of them: `separateSteps` ends a step of undo before
    // the text changes, and `formatCells` gives back the selection that it has replaced.
    endCompositions(this.#editor);
    separateSteps(this.#editor, this.#history);
    bindLineJoining(this.#editor);
    bindPhoneBackspace(this.#editor);
    keepLastBlank(this.#editor);
    formatCells(this.#editor);
    splitLinesForLists(this.#editor);
    keepInnerItems(this.#editor);
    bindNesting(this.#editor);
    bindDirection(this.#editor);
    givePlaceToWords(this.#editor);
    writeInSelectedCells(this.#editor);
    scrollByTables(this.#editor);
    alignNewRows(this.#editor);
    bindForms(this.#editor, settings.popups, this.#life.signal);
    bindArrows(this.#editor);
    bindKeys(this.#editor);
    keepCursorInSight(this.#editor, this.#life.signal);
    this.#pictures = new InsertedPictures(this.#editor, this.#history, settings.storePicture);
    bindClipboardAndDrops(this.#editor, this.#pictures);
  }

  get steps(): UndoState {
    return this.#history.steps;
  }

  /** Calls `tell` whenever `steps` may have changed. */
  whenStepsChange(tell: () => void): void {
    this.#editor.e.on('changeStack', tell);
  }

  /** Does what the keys for undo and redo do. */
  step(way: 'undo' | 'redo'): void {
    this.#editor.execCommand(way);
  }

  get html(): string {
    // What is typed in the source view gets into `value` only a moment later.
    const source = this.#editor.container.querySelector<HTMLTextAreaElement>('.jodit-source textarea');
    return this.#editor.getMode() === SOURCE && source ? source.value : this.#editor.value;
  }

  /** Shows another note. Undo doesn't go back beyond this. */
  set html(html: string) {
    const { editor } = this.#editor;
    const isWriting = document.activeElement === editor;
    const { cursor } = this;
    const before = linesIn(editor);
    this.#editor.value = html;
    this.#pictures.leaveEmbedded();
    this.#history.clear();
    if (!isWriting) return;
    const place = cursor && placeAfterChange(cursor, before, linesIn(editor));
    // Otherwise the next letter would stand before the note.
    if (place) this.focusAt(place);
    else this.focusEnd();
  }

  /** Also true for the form of a link or a picture: what is typed there would be lost with the panel. */
  get isDialogOpen(): boolean {
    return isFormOpen(this.settings.popups);
  }

  /** Puts the cursor at the end of the note. */
  focusEnd(): void {
    const { editor, s } = this.#editor;
    // Otherwise the browser looks for a place for the cursor, for minutes where a note has thousands of empty elements.
    getSelection()?.collapse(editor, editor.childNodes.length);
    s.focus({ preventScroll: true });
    let last: Element = editor;
    while (last.lastElementChild && !last.matches(WORDLESS)) last = last.lastElementChild;
    if (last.matches(WORDLESS)) getSelection()?.collapse(last.parentNode, last.parentNode?.childNodes.length);
    else s.setCursorIn(editor.lastElementChild ?? editor);
  }

  get cursor(): CursorPlace | undefined {
    const { editor, s } = this.#editor;
    return placeIn(editor, s.range.startContainer, s.range.startOffset);
  }

  /** Puts the cursor there. */
  focusAt(place: CursorPlace): void {
    const { editor, s } = this.#editor;
    editor.focus({ preventScroll: true });
    s.selectRange(rangeAt(editor, place));
  }

  destroy(): void {
    this.#life.abort();
    this.#sizes.disconnect();
    this.#findBar.destroy();
    this.#editor.destruct();
  }
}
