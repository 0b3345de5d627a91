import { backend } from '../backend.ts';
import { byId, find, show } from '../dom.ts';
import { enter, isAtControl } from '../keys/focus.ts';
import { ignoreSecondClick } from '../keys/secondClicks.ts';
import { OPENINGS, type Opener, type Opening, type PanelId } from './openings.ts';
import { moveBeside, moveMapBack, showItemBeside } from './panelPlace.ts';

interface OpenPanel {
  readonly id: string;
  readonly opener: HTMLElement | null;
  /** The opener had the focus, which returns to it on Escape. */
  readonly byKeyboard?: boolean;
  readonly blocksMap?: true | undefined;
  /** The panel changes the selected items, which must stay visible beside it. True where the opener depends on the selection. */
  readonly isForItems?: boolean | undefined;
}

/**
 * Updates a panel to the map's state: before it opens, and after every change of the map while it is open. Returns false when
 * the panel has nothing to act on: it then closes, or stays closed.
 */
export type Prepare = () => boolean;

/** Opens and closes the panels: one at a time, and beside it at most one list that belongs to one of its rows. */
export class Panels {
  #main: OpenPanel | null = null;
  #list: OpenPanel | null = null;
  readonly #openingWork = new Map<string, () => void>();
  readonly #writingWork = new Map<string, () => void>();
  readonly #closingWork = new Map<string, () => void>();
  #prepare: Partial<Record<string, Prepare>> = {};
  /** A panel that grows moves up, rather than out of the window. */
  readonly #sizes = new ResizeObserver(() => this.place());

  /** `panelClosing` closes what is open above a panel; `returnFocusToMap` gives the keyboard back to the map. */
  constructor(private readonly parts: { panelClosing(): void; returnFocusToMap(): void }) {}

  /** Lets every opener open its panel. */
  connect(prepare: Partial<Record<Opener, Prepare>>): void {
    this.#prepare = prepare;
    // An on-screen keyboard opens or closes.
    visualViewport?.addEventListener('resize', () => this.place());
    for (const opening of OPENINGS) {
      const opener = byId(opening.opener);
      const panel = byId(opening.panel);
      panel.role = 'dialog';
      panel.ariaLabel ??= panel.querySelector('h2')?.textContent ?? null;
      this.#sizes.observe(panel);
      opener.ariaHasPopup = 'dialog';
      opener.ariaExpanded = 'false';
      opener.addEventListener('click', () => this.#toggle(opening, opener));
    }
  }

  /** Adds the functions of panels that load later. */
  prepareBy(prepare: Partial<Record<Opener, Prepare>>): void {
    Object.assign(this.#prepare, prepare);
  }

  isOpen(panel: PanelId): boolean {
    return this.#main?.id === panel || this.#list?.id === panel;
  }

  get isAnyOpen(): boolean {
    return this.#main !== null;
  }

  /** The row whose list is open. */
  get openRow(): HTMLElement | null {
    return this.#list?.opener ?? null;
  }

  /** The panel or list that was opened last; null for the text box, which handles its keys itself. */
  get innermost(): HTMLElement | null {
    const open = this.#list ?? this.#main;
    return open?.opener ? byId(open.id) : null;
  }

  /**
   * Sets what to do each time the panel opens, such as building its content or setting the focus. The panel is already visible
   * then, and gets its place afterwards, when its size is known.
   */
  whenOpened(panel: PanelId, work: () => void): void {
    this.#openingWork.set(panel, work);
  }

  /** Sets how to send the core what was written in the panel: done as it closes, and before anything that needs the whole map. */
  whenSubmitting(panel: PanelId, work: () => void): void {
    this.#writingWork.set(panel, work);
  }

  /** Sends the core what is being written; the panel stays open. */
  submit(): void {
    if (this.#main) this.#writingWork.get(this.#main.id)?.();
  }

  /** Sends the core what is being written, before another command changes the map. For that, the text box has to close. */
  submitOrClose(): void {
    if (this.isOpen('userInputHolder')) this.closeAll();
    else this.submit();
  }

  /** Sets what to do when the panel closes next, however that happens. Later ones do nothing. */
  onceClosed(panel: PanelId, work: () => void): void {
    this.#closingWork.set(panel, work);
  }

  /** Updates the open panel and list to the map's state. */
  refresh(): void {
    const openers = [this.#main, this.#list].map((open) => open?.opener?.id ?? '');
    if (openers.some((opener) => this.#prepare[opener]?.() === false)) this.closeAll();
    // The changed item may have grown under the panel.
    this.place();
  }

  /** Opens the control's panel as if the control had been pressed. It may be hidden; if it was removed, nothing happens. */
  openBy(opener: Opener): void {
    const element = find(opener);
    const opening = OPENINGS.find((row) => row.opener === opener);
    if (element && opening && this.#main?.opener !== element) this.#toggle(opening, element);
  }

  /** Opens a panel that no control opens; the interaction on the map goes on. */
  open(panel: PanelId): void {
    if (!this.isOpen(panel)) this.closeAll();
    byId(panel).hidden = false;
    this.#main = { id: panel, opener: null };
  }

  /** Closes the open list or else the panel, as Escape does. */
  back(): void {
    const open = this.#list ?? this.#main;
    if (this.#list) this.closeList();
    else this.closeAll();
    if (open?.byKeyboard) open.opener?.focus();
  }

  closeList(): void {
    const list = this.#list;
    this.#list = null;
    if (!list) return;
    ignoreSecondClick();
    const hadKeyboard = byId(list.id).contains(document.activeElement);
    this.#conceal(list);
    if (hadKeyboard) list.opener?.focus();
  }

  closeAll(): void {
    this.closeList();
    // Only some hosts' pages have this menu.
    show('help_menu', false);
    const main = this.#main;
    this.#main = null;
    if (main) {
      this.parts.panelClosing();
      this.#conceal(main);
    }
    // A tool that was pressed by keyboard keeps the focus, so that it can be pressed again.
    if (!isAtControl()) this.parts.returnFocusToMap();
  }

  #toggle({ panel, inside, blocksMap, shows }: Opening, opener: HTMLElement): void {
    const isOpen = (inside ? this.#list : this.#main)?.opener === opener;
    // A click of the mouse leaves the keyboard with the map, so a focused opener was pressed by a key.
    const byKeyboard = document.activeElement === opener;
    if (inside) this.closeList();
    else this.closeAll();
    if (isOpen) return;
    // Only after closing the others: once the interaction on the map has ended, the core takes no text from the text box.
    backend.machinaQuit();
    if (this.#prepare[opener.id]?.() === false) {
      this.closeAll();
      return;
    }
    const element = byId(panel);
    element.hidden = false;
    opener.ariaExpanded = 'true';
    ignoreSecondClick();
    const isForItems = shows !== undefined || (inside && this.#main?.isForItems);
    const open = { id: panel, opener, byKeyboard, blocksMap, isForItems };
    if (inside) this.#list = open;
    else this.#main = open;
    if (blocksMap) backend.enterBlockedState();
    this.#openingWork.get(panel)?.();
    this.place();
    element.querySelector('[aria-checked=true]')?.scrollIntoView({ block: 'nearest' });
    if (byKeyboard && !element.contains(document.activeElement)) enter(element);
  }

  /** Places the open panel and list beside their openers, which may have moved. */
  place(): void {
    const shown: HTMLElement[] = [];
    for (const open of [this.#main, this.#list]) {
      if (!open?.opener) continue;
      const panel = byId(open.id);
      moveBeside(panel, open.opener);
      if (open.isForItems) shown.push(panel);
    }
    if (shown.length > 0) showItemBeside(...shown);
  }

  // `work` may change the selection, which closes all panels once more: by then this one must count as closed.
  #conceal({ id, opener, blocksMap, isForItems }: OpenPanel): void {
    const work = this.#closingWork.get(id);
    this.#closingWork.delete(id);
    byId(id).hidden = true;
    if (opener) opener.ariaExpanded = 'false';
    this.#writingWork.get(id)?.();
    work?.();
    if (blocksMap) backend.leaveBlockedState();
    if (isForItems && this.#main === null) moveMapBack();
  }
}
