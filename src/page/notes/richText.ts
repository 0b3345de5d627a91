/** The editor of formatted text that the page borrows, behind what the page needs of it. Loaded with the first note. */
import { Jodit } from 'jodit';
import 'jodit/esm/plugins/clipboard/clipboard.js';
import 'jodit/esm/plugins/hr/hr.js';
import 'jodit/esm/plugins/image-properties/image-properties.js';
import 'jodit/esm/plugins/indent/indent.js';
import 'jodit/esm/plugins/justify/justify.js';
import 'jodit/esm/plugins/paste/paste.js';
import 'jodit/esm/plugins/resize-cells/resize-cells.js';
import 'jodit/esm/plugins/resizer/resizer.js';
import 'jodit/esm/plugins/search/search.js';
import 'jodit/esm/plugins/select-cells/select-cells.js';
import 'jodit/esm/plugins/source/source.js';
import 'jodit/esm/plugins/tab/tab.js';
import './richText.css';
import { cleanHtml } from '../../foundation/cleanHtml.ts';

const BUTTONS = [
  ...['paragraph', 'bold', 'italic', 'strikethrough', 'brush', 'eraser', '|'],
  ...['ul', 'ol', 'outdent', 'indent', 'align', '|'],
  ...['link', 'image', 'table', 'hr', '|'],
  ...['undo', 'redo', 'find', 'source'],
];

const HEADINGS = { p: 'Paragraph', h1: 'Heading 1', h2: 'Heading 2', h3: 'Heading 3', pre: 'Code' };

/** The little of the borrowed editor that is used; its own types are too deep for the compiler. */
interface Editor {
  value: string;
  readonly editor: HTMLElement;
  readonly s: { setCursorIn(node: Node, inStart?: boolean): void; focus(options?: FocusOptions): boolean };
  destruct(): void;
}

export interface RichTextSettings {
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
    // The panel decides how large the editor is.
    disablePlugins: ['size'],
    // Both would load scripts from elsewhere.
    sourceEditor: 'area',
    beautifyHTML: false,
    askBeforePasteHTML: false,
    uploader: {
      async customUploadFunction(form: FormData) {
        const pictures = [...form.values()].filter((value) => value instanceof File);
        const files: string[] = [];
        // One after the other: they share one message of progress.
        for (const picture of pictures)
          files.push(...[await keepPicture(picture)].filter((kept) => kept !== undefined));
        return { success: true, data: { baseurl: '', files, isImages: files.map(() => true) } };
      },
    },
    events: {
      beforeSetNativeEditorValue(content: { value: string }) {
        content.value = cleanHtml(content.value);
      },
      beforePasteInsert: (html: unknown) => (typeof html === 'string' ? cleanHtml(html) : undefined),
    },
  };
}

export class RichText {
  private readonly editor: Editor;

  constructor(settings: RichTextSettings) {
    const make = Jodit.make as (area: HTMLTextAreaElement, options: object) => Editor;
    this.editor = make.call(Jodit, settings.area, optionsFor(settings));
  }

  get html(): string {
    return this.editor.value;
  }

  set html(html: string) {
    this.editor.value = html;
  }

  /** Ready for typing after what is there. */
  focusEnd(): void {
    const { editor, s } = this.editor;
    s.focus({ preventScroll: true });
    s.setCursorIn(editor.lastElementChild ?? editor);
  }

  destroy(): void {
    this.editor.destruct();
  }
}
