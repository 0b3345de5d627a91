import { clamp } from '../../foundation/geometry/numbers.ts';
import { isForReading } from '../../foundation/settings.ts';
import { cleanHtml } from '../../foundation/texts/cleanHtml.ts';
import { mergeNotes } from '../../foundation/texts/mergeNotes.ts';
import type { UndoState } from '../../model/live/ports.ts';
import { backend, selectedTopicText } from '../backend.ts';
import { byId, find, make, onClick } from '../dom.ts';
import type { PageActions } from '../pageActions.ts';
import type { Panels, Prepare } from '../panels/panels.ts';
import { showStepsOfNote } from '../toolbar/undoTools.ts';
import { toStored } from './noteText.ts';
import { withPictureLinks } from './pictureLinks.ts';
import type { RichText } from './richText.ts';
import { storePicture } from './storePicture.ts';
import { type CursorPlace, rangeAt } from './writing/rangeAt.ts';

const BOTH_WROTE = [
  'Somebody else has changed the same lines of this note while you were writing.',
  'It holds what both of you wrote.',
];
const NO_TOOLS =
  'The tools for notes could not be loaded. You can write without them; open the note again to try once more.';

/** Milliseconds until a changed note is stored in the map: a crash or a power cut loses no more than that. */
const MAX_UNWRITTEN_TIME = 3000;
/** Storing a long note takes long. The next pause is so many times as long, up to `MAX_DELAY`, to keep typing fast. */
const DELAY_PER_WRITING = 50;
const MAX_DELAY = 15_000;

const fill = (element: HTMLElement, note: string) => {
  element.innerHTML = note === '' ? '<p><br></p>' : cleanHtml(note);
};

/**
 * The panel with the note of a topic. A changed note is stored in the map when the panel closes, before anything else happens to
 * the map, and now and then while somebody writes.
 */
export class NotesPanel {
  readonly #holder = byId('notes_holder');
  #editor: RichText | undefined;
  /** The note as plain editable HTML, in which people can write until the editor has loaded. */
  #paper: HTMLElement | undefined;
  /** The topic that the panel was opened for, and its note as the map has it. */
  #topic = '';
  #mapNote = '';
  /** The map's note when the editor last showed or stored it. */
  #shownNote = '';
  /** The HTML when the note was last stored or first touched. It can differ from the map's, as the editor writes it anew. */
  #baselineHtml: string | undefined;
  #hasWritten = false;
  /** Somebody else has changed the same lines, so the note has both versions of them. */
  #hasBothVersions = false;
  #isWriteScheduled = false;
  #pause = MAX_UNWRITTEN_TIME;
  /** The cursor's place, if a message has closed the note while somebody was writing. */
  #cursorBefore: CursorPlace | undefined;

  constructor(
    private readonly page: PageActions,
    private readonly panels: Panels,
  ) {
    panels.whenOpened('notes_panel', () => void this.#open());
    panels.whenSubmitting('notes_panel', () => this.#write());
    onClick('notes_close', () => panels.closeAll());
    for (const type of ['keydown', 'pointerdown', 'beforeinput', 'paste', 'drop']) {
      this.#holder.addEventListener(type, () => this.#touch(), true);
    }
    // The only event when an extension writes, as for dictation. The note has changed by then.
    this.#holder.addEventListener('input', ({ target }) => {
      // The field of a search, or of a form.
      if (target instanceof HTMLInputElement) return;
      this.#baselineHtml ??= this.#shownNote;
      this.#touch();
    });
    for (const way of ['undo', 'redo'] as const) {
      find(way)?.addEventListener('click', (event) => this.#step(way, event), true);
    }
  }

  get isDialogOpen(): boolean {
    return this.#editor?.isDialogOpen === true;
  }

  /** The cursor's place; undefined if the focus is outside the note. */
  get cursor(): CursorPlace | undefined {
    return this.#holder.contains(document.activeElement) ? this.#editor?.cursor : undefined;
  }

  /** Called when the note is open again after a message. Puts the cursor back, and returns whether there was one. */
  restoreCursor(): boolean {
    const editor = this.#editor;
    const cursorBefore = this.#cursorBefore;
    this.#cursorBefore = undefined;
    if (editor && cursorBefore) editor.focusAt(cursorBefore);
    return editor !== undefined && cursorBefore !== undefined;
  }

  readonly prepare: Prepare = () => {
    const note = backend.getValueForNotes();
    if (note === null) return false;
    if (this.page.settings.iOS) {
      backend.doShowNativeNotes(note);
      return false;
    }
    const topic = selectedTopicText();
    if (topic !== undefined) byId('notes_topic').textContent = topic;
    this.#mapNote = note;
    // While somebody is writing, changes by others are not shown, so that the text doesn't move.
    if (this.#hasUnshownChanges && !this.#isWriting) this.#load();
    return true;
  };

  async #open(): Promise<void> {
    this.#topic = backend.getLastSelectedTopicID() ?? '';
    this.#begin();
    const text = make('div', 'note_text');
    text.tabIndex = 0;
    fill(text, this.#shownHtml);
    this.#holder.replaceChildren(text);
    const isReading = isForReading(this.page.settings);
    byId('notes_panel').classList.toggle('reading', isReading);
    if (isReading) return;

    let isOpen = true;
    this.panels.onceClosed('notes_panel', () => {
      isOpen = false;
      if (this.#hasBothVersions) this.page.warn(BOTH_WROTE);
      this.#cursorBefore = document.querySelector('dialog[open]') ? this.#editor?.cursor : undefined;
      this.#editor?.destroy();
      this.#editor = undefined;
      this.#paper = undefined;
      this.#showSteps();
    });
    const place = this.page.cursorInNote;
    this.page.cursorInNote = undefined;
    this.#makeEditable(text, place);
    try {
      const { RichText, cursorIn } = await import('./richText.ts');
      if (isOpen) this.#edit(RichText, this.#isWriting || place ? cursorIn(text) : undefined);
    } catch (error) {
      console.error(error);
      text.ariaLabel = 'Note';
      text.before(make('p', 'problem', NO_TOOLS));
    }
  }

  #makeEditable(text: HTMLElement, place?: CursorPlace): void {
    text.contentEditable = 'true';
    // A browser that translates the page would change the note, and the next letter would store that for everybody.
    text.translate = false;
    this.#paper = text;
    text.addEventListener('input', () => this.#showSteps());
    this.#showSteps();
    if (place) {
      const { startContainer, startOffset } = rangeAt(text, place);
      getSelection()?.collapse(startContainer, startOffset);
      text.focus({ preventScroll: true });
    } else if (this.#isForWriting) {
      // Before the focus: otherwise the browser looks for a place for the cursor, for minutes in a note of thousands of elements.
      const { lastElementChild } = text;
      const last = lastElementChild && !lastElementChild.matches('hr, table') ? lastElementChild : text;
      getSelection()?.collapse(last, last.childNodes.length);
      text.focus({ preventScroll: true });
    }
  }

  /** On a phone, the keyboard would cover a note that people may only want to read. */
  get #isForWriting(): boolean {
    return !this.page.device.isMobile || this.#mapNote === '';
  }

  /** Replaces the plain note by the editor. Typing goes on at the cursor's place. */
  #edit(Editor: typeof RichText, cursor: CursorPlace | undefined): void {
    this.#write();
    this.#paper = undefined;
    const area = make('textarea', 'field');
    area.id = 'editor1';
    this.#holder.replaceChildren(area);
    this.#editor = new Editor({
      area,
      popups: byId('controls'),
      storePicture: (data) => storePicture(this.page, data),
    });
    this.#editor.whenStepsChange(() => this.#showSteps());
    this.#load();
    if (cursor) this.#editor.focusAt(cursor);
    else if (this.#isForWriting) this.#editor.focusEnd();
  }

  #load(): void {
    if (this.#editor) this.#editor.html = this.#shownHtml;
    else if (this.#paper) fill(this.#paper, this.#shownHtml);
    this.#begin();
  }

  /** The map's note, as this page can show it. */
  get #shownHtml(): string {
    return this.page.settings.standsAlone ? withPictureLinks(this.#mapNote) : this.#mapNote;
  }

  #begin(): void {
    this.#shownNote = this.#mapNote;
    this.#hasWritten = false;
    this.#hasBothVersions = false;
    this.#baselineHtml = undefined;
  }

  /** The note's HTML as it is now; undefined before the note can be edited. */
  get #html(): string | undefined {
    return this.#editor ? this.#editor.html : this.#paper?.innerHTML;
  }

  #touch(): void {
    this.#baselineHtml ??= this.#html;
    if (this.#isWriteScheduled) return;
    this.#isWriteScheduled = true;
    setTimeout(() => {
      this.#isWriteScheduled = false;
      const began = performance.now();
      this.#write();
      this.#pause = clamp((performance.now() - began) * DELAY_PER_WRITING, MAX_UNWRITTEN_TIME, MAX_DELAY);
    }, this.#pause);
  }

  get #isChanged(): boolean {
    return this.#baselineHtml !== undefined && this.#baselineHtml !== this.#html;
  }

  /** Whether somebody has changed the note here since it was shown. */
  get #isWriting(): boolean {
    return this.#hasWritten || this.#isChanged;
  }

  /** Whether the map's note has changes by others that the editor doesn't show. */
  get #hasUnshownChanges(): boolean {
    return this.#mapNote !== this.#shownNote;
  }

  #write(): void {
    const html = this.#html;
    const baselineHtml = this.#baselineHtml;
    if (html === undefined || baselineHtml === undefined || baselineHtml === html) return;
    this.#baselineHtml = html;
    const mine = toStored(html);
    // Read again, since the panel hears of changes by others only with the next frame, which may be late.
    if (backend.getLastSelectedTopicID() === this.#topic)
      this.#mapNote = backend.getValueForNotes() ?? this.#mapNote;
    const onLineConflict = () => {
      this.#hasBothVersions = true;
    };
    this.#mapNote = this.#hasUnshownChanges
      ? mergeNotes(mine, this.#mapNote, toStored(baselineHtml), onLineConflict)
      : mine;
    if (this.#mapNote === mine) this.#shownNote = mine;
    this.#hasWritten = true;
    backend.submitNotes(this.#mapNote, this.#topic);
  }

  /** Lets a tool of the page do in the open note what the keys do there. */
  #step(way: 'undo' | 'redo', click: Event): void {
    if (this.#html === undefined) return;
    click.stopPropagation();
    // Where there is nothing to take back, a phone would still open its keyboard for the note.
    if (!this.#steps?.[way === 'undo' ? 'canUndo' : 'canRedo']) return;
    const focused = document.activeElement;
    this.#touch();
    if (this.#editor) this.#editor.step(way);
    else document.execCommand(way);
    // The next key is meant for the same button, not for the note.
    if (focused instanceof HTMLButtonElement) focused.focus();
  }

  /** Undefined when no note is open for writing. */
  get #steps(): UndoState | undefined {
    const can = (way: string) => document.queryCommandEnabled(way);
    return this.#editor?.steps ?? (this.#paper && { canUndo: can('undo'), canRedo: can('redo') });
  }

  #showSteps(): void {
    showStepsOfNote(this.#steps);
  }
}
