import { bothNotes } from '../../foundation/bothNotes.ts';
import { isForReading } from '../../foundation/settings.ts';
import { backend } from '../backend.ts';
import { byId, make, onClick } from '../dom.ts';
import type { Page } from '../page.ts';
import type { Panels, Prepare } from '../panels/panels.ts';
import { keepPicture } from './notePictures.ts';
import { toStored } from './noteText.ts';
import type { RichText } from './richText.ts';

const BOTH_WROTE = [
  'Somebody else has changed this note while you were writing.',
  'It holds what both of you wrote.',
];
const NO_EDITOR =
  'The note can only be read: its editor could not be loaded. Open it again to try once more, or reload the page.';

/** Who writes for long loses no more than this when the browser or the power fails. In milliseconds. */
const LONGEST_UNWRITTEN = 15_000;

/** What cleans the HTML comes with the first note. Without it, the note shows as plain text. */
async function fill(element: HTMLElement, note: string): Promise<void> {
  try {
    const { cleanHtml } = await import('../../foundation/cleanHtml.ts');
    element.innerHTML = cleanHtml(note);
  } catch (error) {
    console.error(error);
    element.textContent = new DOMParser().parseFromString(note, 'text/html').body.textContent;
  }
}

/**
 * The note of one topic: shown at once, and edited as soon as the editor is there. It is written when the panel closes,
 * before anything else happens to the map, and now and then, but only if somebody has changed it.
 */
export class NotesPanel {
  private readonly holder = byId('notes_holder');
  private editor: RichText | undefined;
  /** The topic that the panel was opened for, and its note as the map has it. */
  private topic = '';
  private note = '';
  /** The note with which the editor has begun. */
  private begun = '';
  /** What the editor has made of the note, which it writes in its own way; known as soon as somebody turns to it. */
  private unchanged: string | undefined;
  private isTimed = false;

  constructor(
    private readonly page: Page,
    private readonly panels: Panels,
  ) {
    panels.whenOpened('notes_panel', () => void this.open());
    panels.whenWritten('notes_panel', () => this.write());
    onClick('notes_close', () => panels.closeAll());
    for (const type of ['keydown', 'pointerdown', 'beforeinput', 'paste', 'drop']) {
      this.holder.addEventListener(type, () => this.touch(), true);
    }
  }

  get isDialogOpen(): boolean {
    return this.editor?.isDialogOpen === true;
  }

  readonly prepare: Prepare = () => {
    const note = backend.getValueForNotes();
    if (note === null) return false;
    if (this.page.settings.iOS) {
      backend.doShowNativeNotes(note);
      return false;
    }
    const topic = backend.function('getSelectedTopicText', '');
    if (topic.ok === 1) byId('notes_topic').textContent = topic.text;
    const isOther = note !== this.note;
    this.note = note;
    // What is being written stays, whatever others do to the note.
    if (isOther && this.editor && !this.isChanged(this.editor)) this.load(this.editor);
    return true;
  };

  private async open(): Promise<void> {
    this.topic = backend.getLastSelectedTopicID() ?? '';
    const text = make('div', 'note_text');
    text.tabIndex = 0;
    void fill(text, this.note);
    this.holder.replaceChildren(text);
    const isReading = isForReading(this.page.settings);
    byId('notes_panel').classList.toggle('reading', isReading);
    if (isReading) return;

    let isOpen = true;
    this.panels.whenClosing('notes_panel', () => {
      isOpen = false;
      this.editor?.destroy();
      this.editor = undefined;
    });
    try {
      const { RichText } = await import('./richText.ts');
      if (isOpen) this.edit(RichText);
    } catch (error) {
      console.error(error);
      text.before(make('p', 'problem', NO_EDITOR));
    }
  }

  private edit(Editor: typeof RichText): void {
    const area = make('textarea', 'field');
    area.id = 'editor1';
    this.holder.replaceChildren(area);
    this.editor = new Editor({
      area,
      popups: byId('controls'),
      keepPicture: (picture) => keepPicture(this.page, picture),
    });
    this.load(this.editor);
    // On a phone the keyboard would cover what may only be read.
    if (!this.page.device.isMobile || this.note === '') this.editor.focusEnd();
  }

  private load(editor: RichText): void {
    editor.html = this.note;
    this.begun = this.note;
    this.unchanged = undefined;
  }

  private touch(): void {
    this.unchanged ??= this.editor?.html;
    if (this.isTimed) return;
    this.isTimed = true;
    setTimeout(() => {
      this.isTimed = false;
      // What others write meanwhile joins it later: nothing moves under the hand.
      if (!this.hasOthers) this.write();
    }, LONGEST_UNWRITTEN);
  }

  private isChanged(editor: RichText): boolean {
    return this.unchanged !== undefined && this.unchanged !== editor.html;
  }

  /** Others have changed the note since the editor got it. */
  private get hasOthers(): boolean {
    return this.note !== this.begun;
  }

  private write(): void {
    if (!this.editor || !this.isChanged(this.editor)) return;
    this.unchanged = this.editor.html;
    const mine = toStored(this.unchanged);
    const both = this.hasOthers ? bothNotes(mine, this.note, this.begun) : mine;
    this.note = both;
    this.begun = both;
    backend.submitNotes(both, this.topic);
    if (both === mine) return;
    this.load(this.editor);
    this.page.warn(BOTH_WROTE);
  }
}
