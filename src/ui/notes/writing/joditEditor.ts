/** Creates Jodit, the library in which notes are edited: its plugins and tools, and types for the parts that are used here. */
import { Jodit } from 'jodit';
import 'jodit/esm/plugins/hr/hr.js';
import 'jodit/esm/plugins/indent/indent.js';
import 'jodit/esm/plugins/justify/justify.js';
import 'jodit/esm/plugins/resize-cells/resize-cells.js';
import 'jodit/esm/plugins/resizer/resizer.js';
import 'jodit/esm/plugins/select/select.js';
import 'jodit/esm/plugins/select-cells/select-cells.js';
import 'jodit/esm/plugins/source/source.js';
import 'jodit/esm/plugins/tab/tab.js';
import 'jodit/esm/plugins/table-keyboard-navigation/table-keyboard-navigation.js';
import { cleanHtml } from '../../../foundation/texts/cleanHtml.ts';
import { panelIcon } from '../../pictures/panelIcons.ts';
import { embeddedPicture } from '../storePicture.ts';
import { selectedCells } from './cells.ts';
import { paste, selectAll } from './clipboardTools.ts';
import type { StorePicture } from './insertedPictures.ts';

const BUTTONS = [
  ...['paragraph', 'bold', 'italic', 'strikethrough', 'brush', 'eraser', '|'],
  ...['ul', 'ol', 'outdent', 'indent', 'align', '|'],
  ...['link', 'image', 'table', 'hr', '|'],
  ...['undo', 'redo', 'find', 'source', '|'],
  // Seen last on a phone, where people scroll the tools sideways. Its keyboard and the menu of a text have most of these, too.
  ...['direction', 'cut', 'copy', 'paste', 'selectall'],
];

/** Number of the mode in which the note is seen as HTML. */
export const SOURCE = 2;

const HEADINGS = { p: 'Paragraph', h1: 'Heading 1', h2: 'Heading 2', h3: 'Heading 3', pre: 'Code' };

interface Tables {
  getAllSelectedCells(): HTMLTableCellElement[];
  addSelection(cell: HTMLTableCellElement): void;
  /** For each row the cells that stand in it or reach into it, column by column. */
  formalMatrix(table: HTMLTableElement): HTMLTableCellElement[][];
  /** Adds a row above or below `neighbour`, or at the end of the table if that is false. */
  appendRow(table: HTMLTableElement, neighbour: HTMLTableRowElement | false, isBelow: boolean): void;
}

/** The parts of Jodit that are used. Its own types are too deep for the compiler. */
export interface NoteEditor {
  value: string;
  readonly editor: HTMLElement;
  readonly container: HTMLElement;
  readonly workplace: HTMLElement;
  getMode(): number;
  execCommand(command: string, shows?: boolean, value?: string | object): void;
  /** The settings. Jodit reads most of them each time it needs them. */
  readonly o: { readonly tab: object; direction: '' | 'rtl' };
  readonly message: { info(text: string, milliseconds: number): void };
  getInstance(name: 'Table', options: object): Tables;
  readonly history: object;
  readonly s: {
    readonly range: Range;
    focus(options?: FocusOptions): boolean;
    setCursorIn(node: Node, inStart?: boolean): Node;
    setCursorAfter(node: Node): unknown;
    insertCursorAtPoint(x: number, y: number): boolean;
    insertHTML(html: string): void;
    select(node: Node): void;
    selectRange(range: Range): void;
    expandSelection(): unknown;
  };
  readonly e: {
    on(events: string, listener: (...values: never[]) => unknown, options?: { top: boolean }): void;
    off(events: string): void;
    fire(event: string, ...values: unknown[]): void;
  };
  synchronizeValues(): void;
  destruct(): void;
}

/** The invisible character with which Jodit marks places of the cursor. */
export const MARK = '\uFEFF';

export const withoutMarks = (text: string): string => text.replaceAll(MARK, '');

/** Elements that format a part of a line. */
export const INLINE_FORMATS = 'b, code, em, font, i, s, small, span, strike, strong, sub, sup, u';

/** The innermost element of this kind that the cursor is in. */
export function elementAt({ s: { range } }: NoteEditor, selector: string): HTMLElement | null {
  const { startContainer: place } = range;
  return (place instanceof Element ? place : place.parentElement)?.closest<HTMLElement>(selector) ?? null;
}

export const RIGHT_TO_LEFT = '[dir="rtl"]';

/** Whether the cursor, or the beginning of the selection, is in text that is written from right to left. */
export function isInRightToLeftText({ s: { range } }: NoteEditor): boolean {
  const { startContainer, startOffset } = range;
  const place = startContainer.childNodes[startOffset] ?? startContainer;
  return (place instanceof Element ? place : place.parentElement)?.closest(RIGHT_TO_LEFT) != null;
}

/** The first item of a list can't be indented: there is no item before it to which it could belong. */
const isFirstItem = (editor: NoteEditor): boolean => {
  const item = elementAt(editor, 'li, td, th');
  return item?.tagName === 'LI' && item.previousElementSibling === null;
};

const isNothingSelected = (editor: NoteEditor) =>
  editor.s.range.collapsed && selectedCells(editor).length < 2;

interface JoditParts {
  readonly area: HTMLTextAreaElement;
  /** Where lists and dialogs of the editor stand. */
  readonly popups: HTMLElement;
  readonly storePicture: StorePicture;
  /** Shows the fields in which a word is searched. */
  find(): void;
}

export function createJodit({ area, popups, storePicture, find }: JoditParts): NoteEditor {
  const make = Jodit.make as (area: HTMLTextAreaElement, options: object) => NoteEditor;
  const isForFingers = matchMedia('(pointer: coarse)').matches;
  const editor: NoteEditor = make.call(Jodit, area, {
    buttons: BUTTONS,
    controls: {
      paragraph: { list: Jodit.atom(HEADINGS) },
      // The size of a table is chosen in a grid. Its squares are larger for fingers, so there is room for fewer of them.
      table: { data: isForFingers ? { cols: 6, rows: 5 } : {} },
      indent: { isDisabled: isFirstItem },
      eraser: { command: 'removeFormat', tooltip: 'Clear Formatting' },
      find: { tooltip: 'Find and replace', exec: find },
      direction: { command: 'direction', tooltip: 'Text from right to left', isActive: isInRightToLeftText },
      cut: { command: 'cut', tooltip: 'Cut', isDisabled: isNothingSelected },
      copy: { command: 'copy', tooltip: 'Copy', isDisabled: isNothingSelected },
      paste: { tooltip: 'Paste', exec: paste },
      selectall: { tooltip: 'Select all', exec: selectAll },
    },
    extraIcons: {
      find: panelIcon('search'),
      direction: panelIcon('right_to_left'),
      cut: panelIcon('icon_cut'),
      copy: panelIcon('icon_copy'),
      paste: panelIcon('icon_paste'),
      selectall: panelIcon('select_all'),
    },
    popupRoot: popups,
    statusbar: false,
    tabIndex: 0,
    toolbarButtonSize: isForFingers ? 'large' : 'middle',
    colorPickerDefaultTab: 'color',
    history: { enable: false },
    // As far as lists indent their items.
    indentMargin: 40,
    // Pictures come in their own size. What is wider than the note is made narrower by its styles.
    imageDefaultWidth: null,
    // The panel sets the size of the editor, and `deleteRange` deletes what is selected.
    disablePlugins: ['size', 'deleteCommand'],
    // Both would load scripts from elsewhere.
    sourceEditor: 'area',
    beautifyHTML: false,
    // By default, Jodit also leaves out `br`, and so makes a paragraph of each line of plain text.
    wrapNodes: { exclude: new Set(['hr', 'style']) },
    useNativeTooltip: true,
    // They open plugins that are not loaded.
    toolbarInlineDisabledButtons: ['source', 'pencil', 'file'],
    // Links open beside the page in any case, and the tool opens their form.
    link: {
      noFollowCheckbox: false,
      openInNewTabCheckbox: false,
      modeClassName: '',
      hotkeys: Jodit.atom([]),
    },
    // `clipboardAndDrops` handles what is pasted or dropped.
    enableDragAndDropFileToEditor: false,
    uploader: {
      // Without an address it would take no pictures.
      url: '/',
      async customUploadFunction(form: FormData) {
        const chosen = [...form.values()].filter((value) => value instanceof File);
        const read = await Promise.all(chosen.map(embeddedPicture));
        // This only tells the user that a file is no picture.
        if (read.includes(undefined)) void storePicture(undefined);
        const files = read.filter((data) => data !== undefined);
        return { success: true, data: { baseurl: '', files, isImages: files.map(() => true) } };
      },
    },
    events: {
      beforeSetNativeEditorValue(content: { value: string }) {
        content.value = cleanHtml(content.value);
      },
      afterCommand(command: string) {
        const isRuler = command === 'inserthorizontalrule';
        const around = isRuler ? editor.editor : command === 'formatblock' ? elementAt(editor, 'pre') : null;
        // A mark that is left behind would show as an empty line, at the end of code or beside a ruler.
        for (const node of [...(around?.childNodes ?? [])])
          if (node.nodeValue === MARK && node !== editor.s.range.startContainer) node.remove();
      },
      beforeCommand(command: string) {
        return command === 'indent' && isFirstItem(editor) ? false : undefined;
      },
    },
  });
  return editor;
}
