import type { UndoState } from '../../../model/live/ports.ts';
import { type SelectedRange, select, selectedIn } from './cursorPlace.ts';
import { INLINE_FORMATS, type NoteEditor, SOURCE } from './joditEditor.ts';
import { mendNesting } from './nesting.ts';

interface Moment {
  html: string;
  /** The selection right after the change that led here. */
  readonly firstSelected: SelectedRange | undefined;
  /** The selection right before the next change. */
  lastSelected: SelectedRange | undefined;
}

/** A moment holds the whole note: this is enough for half an hour, and not too much for the memory. */
const MAX_MOMENTS = 1000;

/** Milliseconds after which the next typed word begins a new step, and length of a rest after which the next deletion does. */
const LONG = 1000;

/**
 * Jodit removes empty formats and fills empty blocks a moment after each change. The same is done here before texts are compared,
 * so that it doesn't count as a change.
 */
const EMPTY_FORMAT = new RegExp(`<(${INLINE_FORMATS.replaceAll(', ', '|')})\\b[^>]*></\\1>`, 'g');
const EMPTY_BLOCK = /<(blockquote|div|h[1-6]|li|p|pre|td|th)\b([^>]*)><\/\1>/g;

function settled(html: string): string {
  const fewer = html.replace(EMPTY_FORMAT, '');
  return fewer === html ? html.replace(EMPTY_BLOCK, '<$1$2><br></$1>') : settled(fewer);
}

/**
 * The history for undo and redo: the exact HTML of the note at some moments, and the selection. Jodit's own history misses what
 * changes between two steps, and cleans what it brings back.
 */
export class NoteHistory {
  #moments: Moment[] = [];
  /** Which of the moments is shown. */
  #at = 0;
  /** Whether the note has changed since the moment that is shown. Then a step is open, which is not a moment yet. */
  #isOpen = false;
  /** When the open step began, and when it last changed something; by `performance.now()`. */
  #stepStart = 0;
  #lastChange = 0;

  constructor(private readonly editor: NoteEditor) {
    const { e, editor: text, history } = editor;
    this.clear();
    e.on('change', () => this.#open());
    // What Jodit corrects by itself is no step, but a part of the current moment.
    e.on('internalChange internalUpdate', () => {
      if (!this.#isOpen) this.#now.html = this.#html;
    });
    for (const type of ['keydown', 'beforeinput'])
      text.addEventListener(type, () => this.#rememberSelection(), true);
    // Makes Jodit's tools, keys and source view use this history.
    Object.assign(history, {
      undo: () => this.#go(-1),
      redo: () => this.#go(1),
      canUndo: () => this.steps.canUndo,
      canRedo: () => this.steps.canRedo,
    });
  }

  get steps(): UndoState {
    return {
      canUndo: this.#isOpen || this.#at > 0,
      canRedo: !this.#isOpen && this.#at < this.#moments.length - 1,
    };
  }

  /** Forgets all steps, so that undo can't go back beyond this. */
  clear(): void {
    mendNesting(this.editor);
    const selected = this.#selected;
    this.#moments = [{ html: this.#html, firstSelected: selected, lastSelected: selected }];
    this.#at = 0;
    this.#close();
  }

  /** Ends the current step: whatever changes next belongs to another one. */
  end(): void {
    if (this.editor.getMode() !== SOURCE) mendNesting(this.editor);
    // Otherwise Jodit would look at the changed text only a moment later.
    this.editor.e.fire('synchro');
    const html = this.#html;
    const selected = this.#selected;
    if (html === this.#now.html) this.#now.lastSelected = selected ?? this.#now.lastSelected;
    else {
      this.#moments.splice(this.#at + 1, Number.POSITIVE_INFINITY, {
        html,
        firstSelected: selected,
        lastSelected: selected,
      });
      if (this.#moments.length > MAX_MOMENTS) this.#moments.shift();
      this.#at = this.#moments.length - 1;
    }
    this.#close();
  }

  /** For changes that nobody has asked for. They are no step of their own, since a new step would make redo impossible. */
  change(work: () => void): void {
    this.end();
    work();
    this.#updateMoment();
  }

  /** Called between two typed words. Ends the current step if it began long ago. */
  endWord(): void {
    if (performance.now() - this.#stepStart > LONG) this.endIfOpen();
  }

  /** Ends the current step if nothing has changed for long. */
  endAfterRest(): void {
    if (performance.now() - this.#lastChange > LONG) this.endIfOpen();
  }

  /** Ends the current step, if there is one. */
  endIfOpen(): void {
    if (this.#isOpen) this.end();
  }

  get #now(): Moment {
    return this.#moments[this.#at] as Moment;
  }

  get #html(): string {
    return settled(this.editor.value);
  }

  get #selected(): SelectedRange | undefined {
    return selectedIn(this.editor.editor);
  }

  #open(): void {
    this.#lastChange = performance.now();
    if (this.#isOpen) return;
    this.#isOpen = true;
    this.#stepStart = this.#lastChange;
    this.editor.e.fire('changeStack');
  }

  #close(): void {
    this.#isOpen = false;
    this.editor.e.fire('changeStack');
  }

  /** Notes the selection before something changes. */
  #rememberSelection(): void {
    if (!this.#isOpen && this.#html === this.#now.html)
      this.#now.lastSelected = this.#selected ?? this.#now.lastSelected;
  }

  #go(direction: -1 | 1): void {
    this.end();
    const moment = this.#moments[this.#at + direction];
    if (!moment) return;
    this.#at += direction;
    const { editor: text } = this.editor;
    const { scrollTop } = text;
    text.innerHTML = moment.html;
    text.scrollTop = scrollTop;
    const selected = direction < 0 ? moment.lastSelected : moment.firstSelected;
    if (selected && this.editor.getMode() !== SOURCE) select(text, selected);
    this.#updateMoment();
  }

  #updateMoment(): void {
    this.editor.e.fire('synchro');
    this.#now.html = this.#html;
    this.#close();
  }
}
