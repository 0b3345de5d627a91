/** The editor of formatted text that the page borrows, behind what the page needs of it. Loaded with the first note. */
import { Jodit } from 'jodit';
import 'jodit/esm/plugins/clipboard/clipboard.js';
import 'jodit/esm/plugins/hr/hr.js';
import 'jodit/esm/plugins/indent/indent.js';
import 'jodit/esm/plugins/justify/justify.js';
import 'jodit/esm/plugins/paste/paste.js';
import 'jodit/esm/plugins/resize-cells/resize-cells.js';
import 'jodit/esm/plugins/resizer/resizer.js';
import 'jodit/esm/plugins/search/search.js';
import 'jodit/esm/plugins/select/select.js';
import 'jodit/esm/plugins/select-cells/select-cells.js';
import 'jodit/esm/plugins/source/source.js';
import 'jodit/esm/plugins/tab/tab.js';
import 'jodit/esm/plugins/table-keyboard-navigation/table-keyboard-navigation.js';
import './richText.css';
import { cleanHtml } from '../../foundation/cleanHtml.ts';

const BUTTONS = [
  ...['paragraph', 'bold', 'italic', 'strikethrough', 'brush', 'eraser', '|'],
  ...['ul', 'ol', 'outdent', 'indent', 'align', '|'],
  ...['link', 'image', 'table', 'hr', '|'],
  ...['undo', 'redo', 'find', 'source'],
];

/** Number of the mode in which the note is seen as HTML. */
const SOURCE = 2;

const HEADINGS = { p: 'Paragraph', h1: 'Heading 1', h2: 'Heading 2', h3: 'Heading 3', pre: 'Code' };

/** The little of the borrowed editor that is used; its own types are too deep for the compiler. */
interface Editor {
  value: string;
  readonly editor: HTMLElement;
  readonly container: HTMLElement;
  getMode(): number;
  readonly s: {
    focus(options?: FocusOptions): boolean;
    setCursorIn(node: Node, inStart?: boolean): void;
    insertCursorAtPoint(x: number, y: number): boolean;
  };
  readonly e: {
    on(event: string, listener: (event: ClipboardEvent) => void, options?: { top: boolean }): void;
    fire(event: string): void;
    stopPropagation(event: string): void;
  };
  synchronizeValues(): void;
  destruct(): void;
}

interface RichTextSettings {
  readonly area: HTMLTextAreaElement;
  /** Where lists and dialogs of the editor stand. */
  readonly popups: HTMLElement;
  /** Stores a picture and answers its address, or nothing. */
  keepPicture(picture: Blob): Promise<string | undefined>;
}

function optionsFor({ popups, keepPicture }: RichTextSettings): object {
  return {
    buttons: BUTTONS,
    controls: { paragraph: { list: Jodit.atom(HEADINGS) } },
    popupRoot: popups,
    statusbar: false,
    tabIndex: 0,
    toolbarButtonSize: matchMedia('(pointer: coarse)').matches ? 'large' : 'middle',
    colorPickerDefaultTab: 'color',
    // The panel decides how large the editor is.
    disablePlugins: ['size'],
    // Both would load scripts from elsewhere.
    sourceEditor: 'area',
    beautifyHTML: false,
    // Plain text comes as lines with breaks between them. With breaks left out, each line would become a paragraph.
    wrapNodes: { exclude: new Set(['hr', 'style']) },
    askBeforePasteHTML: false,
    useNativeTooltip: true,
    // What these would open is left out.
    toolbarInlineDisabledButtons: ['source', 'pencil', 'file'],
    // Links open beside the page in any case.
    link: { noFollowCheckbox: false, openInNewTabCheckbox: false, modeClassName: '' },
    uploader: {
      // Without an address it would take no pictures.
      url: '/',
      async customUploadFunction(form: FormData) {
        const pictures = [...form.values()].filter((value) => value instanceof File);
        const files: string[] = [];
        // One after the other: they share one message of progress.
        for (const picture of pictures) {
          const address = await keepPicture(picture);
          if (address) files.push(address);
        }
        return { success: true, data: { baseurl: '', files, isImages: files.map(() => true) } };
      },
    },
    events: {
      beforeSetNativeEditorValue(content: { value: string }) {
        content.value = cleanHtml(content.value);
      },
      afterOpenPopup: ({ container }: { container: HTMLElement }) =>
        container.querySelector<HTMLElement>('.jodit-ui-form input')?.focus(),
      beforePasteInsert: (html: unknown) => (typeof html === 'string' ? cleanHtml(html) : undefined),
    },
  };
}

/** Office programs put a picture of a copied text beside it, which nobody wants. */
function isText({ clipboardData }: ClipboardEvent): boolean {
  const html = clipboardData?.getData('text/html') ?? '';
  return new DOMParser().parseFromString(html, 'text/html').body.textContent.trim() !== '';
}

/** A strip that goes on beyond its edge ends in the middle of a tool there, so that people push it along. */
function spreadTools(strip: HTMLElement): void {
  strip.style.removeProperty('--apart');
  const tools = [...strip.querySelectorAll<HTMLElement>('.jodit-toolbar-button__button')];
  if (strip.scrollWidth <= strip.clientWidth) return;
  const start = strip.getBoundingClientRect().left - strip.scrollLeft;
  const middleOf = (tool: HTMLElement) => {
    const { left, width } = tool.getBoundingClientRect();
    return left + width / 2 - start;
  };
  const cut = tools.findLastIndex((tool) => middleOf(tool) <= strip.clientWidth);
  const tool = tools[cut];
  if (tool && cut > 0) strip.style.setProperty('--apart', `${(strip.clientWidth - middleOf(tool)) / cut}px`);
}

export class RichText {
  private readonly editor: Editor;
  private readonly life = new AbortController();
  private readonly sizes = new ResizeObserver(([entry]) => spreadTools(entry?.target as HTMLElement));

  constructor(private readonly settings: RichTextSettings) {
    const make = Jodit.make as (area: HTMLTextAreaElement, options: object) => Editor;
    this.editor = make.call(Jodit, settings.area, optionsFor(settings));
    Object.assign(this.editor.editor, { role: 'textbox', ariaMultiLine: 'true', ariaLabel: 'Note' });
    // One stop for Tab: arrows lead on from there, as among all tools of the page.
    const tool = this.editor.container.querySelector<HTMLElement>('.jodit-toolbar-button__button');
    if (tool) tool.tabIndex = 0;
    const strip = this.editor.container.querySelector<HTMLElement>('.jodit-toolbar__box');
    if (strip) this.sizes.observe(strip);
    const { e } = this.editor;
    e.on('beforePaste', (event) => isText(event) && e.stopPropagation('beforePaste'), { top: true });
    e.on('afterPaste', () => void this.keepEmbedded());
    // A dropped picture is inserted where the cursor is, once it is stored.
    const place = ({ clientX, clientY }: MouseEvent) => this.editor.s.insertCursorAtPoint(clientX, clientY);
    this.editor.editor.addEventListener('drop', place, true);
    const { signal } = this.life;
    settings.popups.addEventListener('keydown', (event) => this.leavePopup(event), { capture: true, signal });
  }

  get html(): string {
    // What is typed as source gets into the note a moment later.
    const source = this.editor.container.querySelector<HTMLTextAreaElement>('.jodit-source textarea');
    return this.editor.getMode() === SOURCE && source ? source.value : this.editor.value;
  }

  set html(html: string) {
    this.editor.value = html;
  }

  /** Also the form of a link or a picture, which would be lost with the panel. */
  get isDialogOpen(): boolean {
    return (
      this.settings.popups.querySelector('.jodit-dialog_active_true, .jodit-popup .jodit-ui-form') !== null
    );
  }

  /** Ready for typing after what is there. */
  focusEnd(): void {
    const { editor, s } = this.editor;
    // Otherwise the browser seeks a first place for the cursor, for minutes where a note has thousands of empty elements.
    getSelection()?.collapse(editor, editor.childNodes.length);
    s.focus({ preventScroll: true });
    s.setCursorIn(editor.lastElementChild ?? editor);
  }

  destroy(): void {
    this.life.abort();
    this.sizes.disconnect();
    this.editor.destruct();
  }

  /** Escape closes a list or dialog of the editor first, and the panel only when it is pressed again. */
  private leavePopup(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !this.settings.popups.querySelector('.jodit-popup')) return;
    event.preventDefault();
    event.stopPropagation();
    this.editor.e.fire('closeAllPopups');
  }

  /** Pictures that came inside a pasted text go where all others are. */
  private async keepEmbedded(): Promise<void> {
    for (const picture of this.editor.editor.querySelectorAll<HTMLImageElement>('img[src^="data:"]')) {
      const data = await fetch(picture.src);
      const address = await this.settings.keepPicture(await data.blob());
      // Meanwhile the panel may have closed.
      if (this.life.signal.aborted) return;
      if (address) picture.src = address;
    }
    this.editor.synchronizeValues();
  }
}
