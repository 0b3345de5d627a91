import { isComposing } from '../../foundation/browser/composing.ts';
import { backend } from '../backend.ts';
import { byId, make } from '../dom.ts';
import { limitUndo } from '../keys/fieldUndo.ts';
import type { PageActions } from '../pageActions.ts';
import type { Panels, Prepare } from '../panels/panels.ts';
import { type PanelIconName, panelIcon } from '../pictures/panelIcons.ts';
import {
  EMPTY_ROW,
  isSameLink,
  type LinkRow,
  newRows,
  openableAddress,
  readRows,
  splitAddresses,
  withAddress,
  writeRows,
} from './linkRows.ts';

/** How long the message about a refused address stays, in milliseconds. */
const READING = 3000;

/** A row of the panel. All rows are alike; the last one has no link yet. */
interface RowElements {
  readonly row: HTMLElement;
  readonly field: HTMLInputElement;
  readonly up: HTMLButtonElement;
  readonly open: HTMLAnchorElement;
  readonly remove: HTMLButtonElement;
  readonly undoEndsAt: (text: string) => void;
  /** The text that the panel last put into the field. If the field has another one, the user has typed. */
  shown: string;
}

/**
 * The links of the selected topics, one below the other. Each change is written at once. The rows stay the same elements,
 * so that the field or button to which the user goes next keeps its focus and its click.
 */
export class LinksPanel {
  readonly #holder = byId('links_container');
  readonly #problem = byId('link_err_msg');
  readonly #elements: RowElements[] = [];
  #links: readonly LinkRow[] = [];
  /** The topics that the panel was opened for. */
  #topics = '';
  #problemTimer = 0;

  constructor({ device }: PageActions, panels: Panels) {
    const handIn = () => this.#write((links) => links);
    // Not only on `focusout`: when the panel closes on a phone, nothing takes the focus from the field.
    panels.whenSubmitting('link_panel', handIn);
    this.#holder.addEventListener('focusout', handIn);
    // The handlers of these events find a link by its index, which other users may have changed.
    for (const type of ['click', 'paste']) this.#holder.addEventListener(type, () => this.#follow(), true);
    this.#holder.addEventListener('keydown', (event) => this.#press(event));
    this.#holder.addEventListener('paste', (event) => this.#paste(event));
    panels.whenOpened('link_panel', () => {
      this.#topics = selectedTopics();
      // On a phone the on-screen keyboard would cover the links, which the user may only want to open.
      if (!device.isMobile || this.#links.length === 0) {
        this.#elements.at(-1)?.field.focus({ preventScroll: true });
      }
    });
  }

  readonly prepare: Prepare = () => {
    const list = backend.getValueForLinks();
    if (list === null) return false;
    const links = readRows(list);
    this.#keepEditedRow(links);
    this.#show(links);
    return true;
  };

  /** Takes over changes by other users now. Otherwise they show with the next frame, and a hidden page gets none. */
  #follow(): void {
    if (selectedTopics() === this.#topics) this.prepare();
  }

  /** Keeps the row in which the user types with its link, when other users have added or removed links above it. */
  #keepEditedRow(links: readonly LinkRow[]): void {
    const elements = this.#elements;
    const edited =
      elements.find(({ field, shown }) => field.value !== shown) ??
      elements.find(({ row }) => row.contains(document.activeElement));
    if (!edited) return;
    const index = elements.indexOf(edited);
    const link = this.#links[index];
    const found = link ? links.findIndex((other) => isSameLink(other, link)) : -1;
    // If its link was removed, it becomes the last row, which is for a new link, and keeps what is typed there.
    const next = found < 0 ? links.length : found;
    for (let missing = next - index; missing > 0; missing--) this.#add(edited);
    for (const { row } of elements.splice(0, Math.max(0, index - next))) row.remove();
  }

  /** Takes over what was typed, applies the change, and sends the list to the core if it differs. */
  #write(change: (links: readonly LinkRow[]) => readonly LinkRow[]): void {
    this.#follow();
    const { rows, further } = this.#takeTyped();
    // Further rows are added only after the change, which finds rows by their index.
    const links = change(rows)
      .flatMap((row) => [row, ...(further.get(row) ?? [])])
      .filter(({ text }) => text);
    const list = writeRows(links);
    const isNew = list !== writeRows(this.#links);
    this.#show(links);
    if (isNew) backend.changeLinks(list, this.#topics);
  }

  /**
   * Returns the rows with what was typed into them. Where several addresses were typed into one row, `further` has the rows that
   * follow it. An address that another row already has is refused.
   */
  #takeTyped(): { rows: LinkRow[]; further: Map<LinkRow, LinkRow[]> } {
    const further = new Map<LinkRow, LinkRow[]>();
    const rows = this.#elements.map((_, index) => this.#links[index] ?? EMPTY_ROW);
    this.#elements.forEach(({ field, shown }, index) => {
      if (field.value === shown) return;
      const [address = '', ...others] = splitAddresses(field.value);
      const former = rows[index] ?? EMPTY_ROW;
      const typed = withAddress(former, address);
      field.value = shown;
      const isThere = typed.text && rows.some((row, other) => other !== index && isSameLink(row, typed));
      if (isThere) this.#refuse();
      else rows[index] = typed;
      further.set(isThere ? former : typed, newRows(others, rows));
    });
    return { rows, further };
  }

  #refuse(): void {
    this.#problem.textContent = 'This url link already exist';
    clearTimeout(this.#problemTimer);
    this.#problemTimer = window.setTimeout(() => this.#problem.replaceChildren(), READING);
  }

  /** Shows these links. Fields in which the user has typed keep their text. */
  #show(links: readonly LinkRow[]): void {
    this.#links = links;
    while (this.#elements.length <= links.length) this.#add();
    for (const { row } of this.#elements.splice(links.length + 1)) row.remove();
    this.#elements.forEach((elements, index) => {
      const link = links[index];
      const { field, up, open, remove, shown } = elements;
      elements.shown = link?.text ?? '';
      if (field.value === shown) {
        field.value = elements.shown;
        elements.undoEndsAt(elements.shown);
      }
      field.ariaLabel = link ? `Link ${index + 1}` : 'New link';
      field.placeholder = link ? '' : 'Add a link';
      const address = link && openableAddress(link);
      open.href = address ?? '';
      open.classList.toggle('away', !address);
      up.classList.toggle('away', !link || index === 0);
      remove.classList.toggle('away', !link);
    });
  }

  /** Adds a row above this one, or at the end. */
  #add(below?: RowElements): void {
    const field = make('input', 'field');
    field.type = 'url';
    const up = tool('button', 'move_up', 'Move up');
    up.classList.add('move');
    const remove = tool('button', 'remove', 'Remove');
    const open = tool('a', 'external', 'Open');
    Object.assign(open, { target: '_blank', rel: 'noopener noreferrer', tabIndex: 0 });
    const row = make('div', 'link_row', up, field, open, remove);
    const elements = { row, field, up, open, remove, undoEndsAt: limitUndo(field), shown: '' };
    const place = () => this.#elements.indexOf(elements);

    up.addEventListener('click', () => {
      const from = place();
      this.#write((links) => links.toSpliced(from, 1).toSpliced(from - 1, 0, links[from] ?? EMPTY_ROW));
      // Pressed by keyboard, the button keeps the focus, so that the row can be moved further.
      if (document.activeElement === up) this.#focusRow(from - 1, 'up');
    });
    remove.addEventListener('click', () => {
      const from = place();
      const byKeyboard = document.activeElement === remove;
      this.#write((links) => links.toSpliced(from, 1));
      if (byKeyboard) this.#focusRow(from, 'remove');
    });
    // Updates the address of the button, so that the browser opens what was just typed.
    open.addEventListener('click', () => this.#write((links) => links));
    this.#elements.splice(below ? this.#elements.indexOf(below) : this.#elements.length, 0, elements);
    this.#holder.insertBefore(row, below?.row ?? null);
  }

  #press(event: KeyboardEvent): void {
    const index = this.#elements.findIndex(({ field }) => field === event.target);
    if (!['Enter', 'Tab'].includes(event.key) || isComposing(event) || index < 0) return;
    const below = this.#elements.length - index - 1;
    // Before Tab leaves the field, so that the row already has the buttons to which it leads.
    this.#write((links) => links);
    if (event.key === 'Enter') this.#elements.at(-Math.max(1, below))?.field.focus();
  }

  /** Adds a link for each of several pasted addresses, below the row. The browser pastes a single one into the field. */
  #paste(event: ClipboardEvent): void {
    const addresses = splitAddresses(event.clipboardData?.getData('text/plain') ?? '');
    if (addresses.length < 2) return;
    event.preventDefault();
    const index = this.#elements.findIndex(({ field }) => field === event.target);
    // As with any paste, what is selected goes.
    this.#elements[index]?.field.setRangeText('');
    this.#write((links) => links.toSpliced(index + 1, 0, ...newRows(addresses, links)));
    this.#elements.at(-1)?.field.focus();
  }

  /** Focuses the button in this row, or the field where the row has no such button. */
  #focusRow(index: number, button: 'up' | 'remove'): void {
    const row = this.#elements[index];
    if (row) (row[button].matches('.away') ? row.field : row[button]).focus();
  }
}

function selectedTopics(): string {
  const selected = backend.function('getSelectedTopicIDs', '');
  return selected.ok === 1 ? selected.ids.join() : '';
}

function tool<K extends 'a' | 'button'>(
  tag: K,
  picture: PanelIconName,
  label: string,
): HTMLElementTagNameMap[K] {
  const element = make(tag, 'tool');
  element.ariaLabel = label;
  element.insertAdjacentHTML('afterbegin', panelIcon(picture));
  return element;
}
