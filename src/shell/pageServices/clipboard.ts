import { CLOSED_TEXT_BOX, MAP_INPUTS } from '../../foundation/mapInputs.ts';

/** What goes to the system clipboard, or comes from it. */
interface CopyData {
  readonly text: string;
  readonly html: string;
  /** Stays empty. It is there for hosts that read all three. */
  readonly json?: string;
}

/** The field that has the keyboard while the map does: browsers raise clipboard events only for editable elements. */
const FIELD = 'hidden-input';
const OTHER_FIELDS = `:is(input, textarea, [contenteditable]):not(${MAP_INPUTS})`;

/** The page's half of copy and paste: passes the browser's events to the core, which fills the slots. */
export class Manipulator {
  /** Told of everything that was typed while the map had the keyboard, and no use for it. */
  hiddenInputListener: (text: string) => void = () => {};
  /** What to copy; nothing leaves the clipboard to the browser. */
  onPopulateClipboard: (isCut: boolean, isIe: boolean) => CopyData | null | undefined = () => null;
  /** Answers whether it has pasted. */
  onPasteFromClipboard: (data: CopyData, isIe: boolean) => unknown = () => null;
  copyData: CopyData = { json: '', text: '', html: '' };

  #typed = '';
  #field: HTMLInputElement | undefined;

  constructor(
    private readonly usesClipboard: boolean,
    private readonly isMobile: boolean,
  ) {}

  start(): void {
    const field = document.getElementById(FIELD);
    if (!(field instanceof HTMLInputElement)) return;
    this.#field = field;
    if (!this.usesClipboard) return;
    // Before the text box hears of it: closed, it has the keyboard in the field's place.
    document.addEventListener('input', (event) => this.#read(event), true);
    for (const type of ['cut', 'copy', 'paste'] as const) {
      document.addEventListener(type, (event) => this.#handle(event));
    }
    this.focusHiddenArea();
  }

  /** Gives the keyboard to the map. On mobile devices that would open the one on the screen. */
  focusHiddenArea(): void {
    if (!this.#field) return;
    this.#field.value = ' ';
    // Nothing in it is selected, or a copy that the core declines would put the blank on the clipboard.
    if (this.isMobile) return;
    const field = document.querySelector<HTMLElement>(CLOSED_TEXT_BOX) ?? this.#field;
    field.focus({ preventScroll: true });
  }

  #read(event: Event): void {
    // An input method needs the field as it is until it has its character.
    if (!(event instanceof InputEvent) || event.isComposing || !this.#mapHasKeyboard) return;
    this.#typed += event.data ?? '';
    this.hiddenInputListener(this.#typed);
    this.focusHiddenArea();
  }

  #handle(event: ClipboardEvent): void {
    const { target, clipboardData, type } = event;
    if (!clipboardData || (target instanceof Element && target.closest(OTHER_FIELDS))) return;
    // Somebody copies text of the page, such as a note that is only read.
    if (type !== 'paste' && !this.#mapHasKeyboard && !document.getSelection()?.isCollapsed) return;
    const isDone = type === 'paste' ? this.#paste(clipboardData) : this.#copy(clipboardData, type === 'cut');
    if (!isDone) return;
    event.preventDefault();
    this.focusHiddenArea();
  }

  get #mapHasKeyboard(): boolean {
    return document.activeElement?.matches(MAP_INPUTS) === true;
  }

  #copy(clipboard: DataTransfer, isCut: boolean): boolean {
    const data = this.onPopulateClipboard(isCut, false);
    if (!data) return false;
    this.copyData = data;
    if (data.text) clipboard.setData('text/plain', data.text);
    if (data.html) clipboard.setData('text/html', data.html);
    return true;
  }

  #paste(clipboard: DataTransfer): boolean {
    const [text, html] = [clipboard.getData('text/plain'), clipboard.getData('text/html')];
    this.copyData = { json: '', text, html };
    return Boolean(this.onPasteFromClipboard(this.copyData, false));
  }
}
