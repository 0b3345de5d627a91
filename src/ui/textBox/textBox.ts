import { isComposing } from '../../foundation/browser/composing.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { keyName, keyOf } from '../../interaction/input/keyNames.ts';
import { shortcutOf } from '../../interaction/keyTable.ts';
import { backend, selectedTopicText } from '../backend.ts';
import { byId } from '../dom.ts';
import { limitUndo, typeText } from '../keys/fieldUndo.ts';
import { heldIn } from '../keys/keyboard.ts';
import type { PageActions } from '../pageActions.ts';
import { selectedBox } from '../panels/panelPlace.ts';
import type { Panels } from '../panels/panels.ts';
import { Suggestions } from './suggestions.ts';
import { growWithText, placeOver, type TextPlace } from './textBoxPlace.ts';

/** Keys that end a text, and what they do on the map then. */
const ENDINGS: Readonly<Record<string, () => void>> = {
  Enter() {},
  Escape() {},
  Tab: () => backend.addTopic(),
  Insert: () => backend.addTopic(),
  'Shift+Tab': () => backend.addCallout(),
};

/** A text, and what of it is selected. */
interface Written {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

/**
 * The box in which the text of a topic or relationship is typed. Every way of closing it sends the text to the core, except
 * Escape. While it is closed, it has the focus for the map, since an input method stays with the field in which it began.
 */
export class TextBox {
  readonly #area = byId('userInput') as HTMLTextAreaElement;
  readonly #holder = byId('userInputHolder');
  readonly #hasSuggestions: boolean;
  #suggestions: Suggestions | undefined;
  readonly #isMobile: boolean;
  /** The text before an input method began its present word; null while none is composing. */
  #beforeComposition: Written | null = null;
  /** The length of that word after each change. */
  #wordLengths: number[] = [];
  readonly #undoEndsAt = limitUndo(this.#area);
  /** The middle of the text on the map, in page pixels. */
  #text: TextPlace = { x: 0, y: 0 };

  constructor(
    private readonly panels: Panels,
    { device, settings }: Pick<PageActions, 'device' | 'settings'>,
    private readonly ideaChanged: (text: string) => void,
  ) {
    this.#isMobile = device.isMobile;
    this.#hasSuggestions = !device.isMobile && !settings.standsAlone;
  }

  /** Binds its keys and buttons; once. */
  init(): void {
    this.#area.addEventListener('input', (event) => {
      if (this.#isOpen) this.#place();
      else {
        event.stopImmediatePropagation();
        // The map's listener has run before, and has no use for this text.
        this.#clear();
      }
    });
    // Created only now, since the listener above stops the events of the closed box.
    if (this.#hasSuggestions) this.#suggestions = new Suggestions(this.#area);
    this.#area.addEventListener('compositionstart', () => {
      const { value, selectionStart, selectionEnd } = this.#area;
      this.#beforeComposition = { text: value, start: selectionStart, end: selectionEnd };
      this.#wordLengths = [];
    });
    this.#area.addEventListener('compositionupdate', ({ data }) => this.#wordLengths.push(data.length));
    this.#area.addEventListener('compositionend', () => this.#endComposition());
    this.#area.addEventListener('paste', (event) => this.#paste(event));
    // Like the map around it, the box prevents the browser from zooming the page.
    this.#holder.addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), {
      passive: false,
    });
    const newLine = byId('new_line');
    newLine.addEventListener('pointerdown', (event) => event.preventDefault());
    newLine.addEventListener('click', () => this.#breakLine());
    // An on-screen keyboard opens or closes.
    visualViewport?.addEventListener('resize', () => this.#place());
    this.#area.addEventListener('keydown', (event) => {
      if (this.#isOpen) this.#press(event);
    });
    // The browser's own search leaves the focus at what it has found, where the next letters would get lost.
    const returnFocus = (event: KeyboardEvent) => {
      const { target } = event;
      if (!this.#isOpen || !(target instanceof Element) || !target.matches('body, .map *')) return;
      this.#area.focus();
      // The map would take a space or Enter from the text.
      event.stopPropagation();
      this.#press(event);
    };
    window.addEventListener('keydown', returnFocus, true);
  }

  get #isOpen(): boolean {
    return this.panels.isOpen('userInputHolder');
  }

  #place(): void {
    if (!this.#isOpen) return;
    growWithText(this.#area);
    placeOver(this.#text, this.#holder, parentArea());
  }

  /** Moves the box to where the text is after a resize, as when a phone is turned. */
  follow(): void {
    if (!this.#isOpen) return;
    const { left, top, width, height } = selectedBox();
    this.goTo({ x: left + width / 2, y: top + height / 2 });
    // The box may be lower now, and browsers look for the cursor only with the next letter.
    const { value, selectionEnd, scrollHeight, clientHeight } = this.#area;
    this.#area.scrollTop = (scrollHeight * selectionEnd) / value.length - clientHeight / 2;
  }

  goTo(text: TextPlace): void {
    this.#text = { ...text, edge: edgeThatStays() };
    this.#place();
  }

  /** Opens the box over the text on the map, whose middle is at `x` and `y`. */
  show(x: number, y: number, _matrix: string, text: string, selectAll?: boolean | null): void {
    const selectsAll = selectAll ?? true;
    // In some browsers the map hears of a key only after an input method has begun in the closed box: its word is the new text.
    const isBegun = this.#beforeComposition !== null && selectsAll;
    if (isBegun) this.#beforeComposition = { text, start: 0, end: text.length };
    else this.#area.value = text;
    this.#undoEndsAt(isBegun ? '' : text);
    this.#text = { x, y, edge: edgeThatStays() };
    this.panels.open('userInputHolder');
    this.#coverOldText();
    this.#place();
    this.#area.ariaLabel = 'Text';
    this.panels.onceClosed('userInputHolder', () => {
      const { value } = this.#area;
      this.#clear();
      this.#suggestions?.close();
      // The input method was cancelled: ending the interaction removes what was created for its word.
      if (isBegun && value === text) backend.machinaQuit();
      backend.submitText(value);
      this.ideaChanged(value);
      // The keyboard on the screen goes with the box.
      if (this.#isMobile) this.#area.blur();
    });
    this.#area.focus();
    if (isBegun) return;
    if (selectsAll) this.#area.select();
    else this.#area.setSelectionRange(text.length, text.length);
  }

  /** Shows what somebody else has made of the old text, unless that was changed here, or is selected to be replaced. */
  take(old: string, text: string): boolean {
    const { value, selectionStart, selectionEnd } = this.#area;
    if (!this.#isOpen || this.#beforeComposition || value !== old || selectionStart !== selectionEnd)
      return false;
    // The cursor keeps its place in front of the same words, or behind them.
    const isInSame = selectionStart < old.length && text.startsWith(old.slice(0, selectionStart));
    const cursor = isInSame ? selectionStart : Math.max(0, text.length - old.length + selectionStart);
    this.#area.value = text;
    this.#area.setSelectionRange(cursor, cursor);
    this.#undoEndsAt(text);
    this.#place();
    return true;
  }

  /** Where the cursor stands in a text, for pages of hosts. */
  getCaret({ selectionStart }: Pick<HTMLInputElement, 'selectionStart'>): number {
    return selectionStart || 0;
  }

  /** Makes the box at least as large as the old text on the map, which would otherwise show beside it. */
  #coverOldText(): void {
    const { style, offsetWidth, offsetHeight } = this.#area;
    const { width, height } = selectedBox();
    const isTopic = selectedTopicText() !== undefined;
    style.minWidth = `min(${isTopic ? width : offsetWidth}px, 100vw - 1rem)`;
    // Topics with pictures are higher than their text.
    style.minHeight = `${Math.min(offsetHeight, height)}px`;
  }

  #breakLine(): void {
    // Keyboards of phones are still composing the last word, and would write it again after the line break.
    if (this.#beforeComposition) this.#area.blur();
    this.#area.focus();
    this.#goBehindSelection();
    typeText('\n');
  }

  /** Call this before a line break: the box opens with all its text selected, which the break must not replace. */
  #goBehindSelection(): void {
    this.#area.selectionStart = this.#area.selectionEnd;
  }

  /**
   * Spreadsheets end every row by a line break, also a single cell, and what is typed next belongs behind it. Lines of slides end by a
   * vertical tab, which shows as nothing.
   */
  #paste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const pasted = text.replace(/\r?\n$/, '').replaceAll('\v', '\n');
    if (!this.#isOpen || pasted === text) return;
    event.preventDefault();
    typeText(pasted);
  }

  /** Restores selected text that an input method has replaced, if its word was cancelled rather than erased letter by letter. */
  #endComposition(): void {
    const before = this.#beforeComposition;
    this.#beforeComposition = null;
    if (!before || this.#wordLengths.slice(-3).join() === '2,1,0') return;
    const { text, start, end } = before;
    if (start === end || this.#area.value !== text.slice(0, start) + text.slice(end)) return;
    typeText(text.slice(start, end));
    this.#area.setSelectionRange(start, end);
    this.#place();
  }

  /** Empties the closed box, which has the focus for the map: an old text must not be read out there, nor join the next one. */
  #clear(): void {
    // An emptied box gets no event when its input method ends.
    this.#beforeComposition = null;
    this.#area.value = '';
    Object.assign(this.#area.style, { height: '', minWidth: '', minHeight: '' });
    this.#area.ariaLabel = 'Map';
  }

  #press(event: KeyboardEvent): void {
    // Escape cancels a word, also one that was nearly erased letter by letter. Not all input methods report the key.
    if (event.code === 'Escape') this.#wordLengths = [];
    const name = keyName(event);
    if (name && shortcutOf(name, heldIn(event))?.notInText) event.preventDefault();
    // Ignores keys of an input method, and repeated ones: they may be held since before the box opened.
    if (isComposing(event) || event.repeat) return;
    if (this.#suggestions?.handleKey(event.key)) {
      event.preventDefault();
      return;
    }
    const key = event.shiftKey ? `Shift+${keyOf(event)}` : keyOf(event);
    // The browser copies.
    if (event.ctrlKey && key === 'Insert') return;
    const follow = ENDINGS[key];
    // The browser would paste.
    if (follow || key === 'Shift+Insert') event.preventDefault();
    if (key === 'Shift+Enter') this.#goBehindSelection();
    if (!follow) return;
    // Once the interaction on the map has ended, the core ignores the text, and the old one stays.
    if (key === 'Escape') backend.machinaQuit();
    this.panels.closeAll();
    follow();
  }
}

/** The place of the edited topic's parent, which is to stay visible. */
function parentArea(): Rect | undefined {
  const parent = backend.function('getSelectedParentGeometry', '');
  return parent.ok === 1 ? new Rect(parent.x, parent.y, parent.w, parent.h) : undefined;
}

/** Topics grow away from the central one, and so does the box; otherwise it would cover the parent. */
function edgeThatStays(): number {
  const central = backend.function('getCentralTopicGeometry', '');
  if (selectedTopicText() === undefined || central.ok !== 1) return 0;
  const { left, width } = selectedBox();
  const way = Math.round(central.x + central.w / 2 - left - width / 2);
  return (Math.sign(way) * width) / 2;
}
