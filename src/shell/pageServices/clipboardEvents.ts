import { CLOSED_TEXT_BOX, MAP_INPUTS } from '../../foundation/browser/mapInputs.ts';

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

/** The page's part in copy and paste: passes the browser's events to the handlers that the core sets here. */
export class ClipboardEvents {
  /** Called with all text that was typed so far while the map had the focus, and that no key of the map has used. */
  hiddenInputListener: (text: string) => void = () => {};
  /** Returns what to copy, or nothing to leave the event to the browser. */
  onPopulateClipboard: (isCut: boolean, isIe: boolean) => CopyData | null | undefined = () => null;
  /** Returns a truthy value if it has pasted. */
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
    // Listens in the capture phase, before the text box, which has the focus in place of the field while it is closed.
    document.addEventListener('input', (event) => this.#read(event), true);
    for (const type of ['cut', 'copy', 'paste'] as const) {
      document.addEventListener(type, (event) => this.#handle(event));
    }
    // After a press of the mouse wheel anywhere, Firefox on Linux pastes where the focus is.
    document.addEventListener('auxclick', (event) => {
      const isOnLink = event.target instanceof Element && event.target.closest('a');
      if (this.#mapHasKeyboard && !isOnLink) event.preventDefault();
    });
    this.focusHiddenArea();
    if (this.isMobile) document.addEventListener('keydown', (event) => this.#takeCommandKey(event));
  }

  /** Gives the focus to the map. On mobile devices the focus doesn't move, since that would open the screen keyboard. */
  focusHiddenArea(): void {
    if (!this.#field) return;
    this.#field.value = ' ';
    // The blank must not be selected, or the browser would copy it whenever the core has nothing to copy.
    if (!this.isMobile) this.#focusField();
  }

  /**
   * An iPad reports copy and paste only while a field has the focus. Only an attached keyboard has a command key, and then no
   * keyboard opens on the screen.
   */
  #takeCommandKey({ key }: KeyboardEvent): void {
    const isTextSelected = document.getSelection()?.isCollapsed === false;
    if (key === 'Meta' && document.activeElement === document.body && !isTextSelected) this.#focusField();
  }

  #focusField(): void {
    const field = document.querySelector<HTMLElement>(CLOSED_TEXT_BOX) ?? this.#field;
    field?.focus({ preventScroll: true });
  }

  #read(event: Event): void {
    // While an input method composes a character, the field must not change.
    if (!(event instanceof InputEvent) || event.isComposing || !this.#mapHasKeyboard) return;
    this.#typed += event.data ?? '';
    this.hiddenInputListener(this.#typed);
    this.focusHiddenArea();
  }

  #handle(event: ClipboardEvent): void {
    const { target, clipboardData, type } = event;
    if (!clipboardData || (target instanceof Element && target.closest(OTHER_FIELDS))) return;
    // The user copies text of the page, such as a note that is open for reading.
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
