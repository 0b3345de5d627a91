import { backend } from '../backend.ts';
import { byId, find, show } from '../dom.ts';
import { enter, isAtControl } from '../keys/focus.ts';
import { oneClickIsEnough } from '../keys/secondClicks.ts';
import { OPENINGS, type Opener, type Opening, type PanelId } from './openings.ts';
import { moveBeside, moveMapBack, showItemBeside } from './place.ts';

interface OpenPanel {
  readonly id: string;
  readonly opener: HTMLElement | null;
  /** The opener had the keyboard; Escape gives it back. */
  readonly byKeyboard?: boolean;
  readonly blocksMap?: true | undefined;
  /** It changes what is selected, as its opener shows only for some selections. */
  readonly isForItems?: boolean | undefined;
}

/**
 * Shows in a panel how things are: before it opens, and again after every change on the map while it is open. False when
 * the panel has nothing to act on: then it closes, or stays closed.
 */
export type Prepare = () => boolean;

/** Opens and closes the panels: one at a time, and beside it at most one list that belongs to one of its rows. */
export class Panels {
  private main: OpenPanel | null = null;
  private list: OpenPanel | null = null;
  private readonly openingWork = new Map<string, () => void>();
  private readonly writingWork = new Map<string, () => void>();
  private readonly closingWork = new Map<string, () => void>();
  private prepare: Partial<Record<string, Prepare>> = {};
  /** A panel that grows moves up, rather than out of the window. */
  private readonly sizes = new ResizeObserver(() => this.place());

  /** `panelClosing` puts away what floats above a panel; `mapGetsKeys` gives the keyboard back to the map. */
  constructor(private readonly around: { panelClosing(): void; mapGetsKeys(): void }) {}

  /** Lets every opener open its panel. */
  connect(prepare: Partial<Record<Opener, Prepare>>): void {
    this.prepare = prepare;
    // The keyboard of the screen comes and goes.
    visualViewport?.addEventListener('resize', () => this.place());
    for (const opening of OPENINGS) {
      const opener = byId(opening.opener);
      const panel = byId(opening.panel);
      panel.role = 'dialog';
      panel.ariaLabel ??= panel.querySelector('h2')?.textContent ?? null;
      this.sizes.observe(panel);
      opener.ariaHasPopup = 'dialog';
      opener.ariaExpanded = 'false';
      opener.addEventListener('click', () => this.toggle(opening, opener));
    }
  }

  /** For panels that load later. */
  prepareBy(prepare: Partial<Record<Opener, Prepare>>): void {
    Object.assign(this.prepare, prepare);
  }

  isOpen(panel: PanelId): boolean {
    return this.main?.id === panel || this.list?.id === panel;
  }

  get isAnyOpen(): boolean {
    return this.main !== null;
  }

  /** The row whose list is open. */
  get openRow(): HTMLElement | null {
    return this.list?.opener ?? null;
  }

  /** The panel or list that was opened last; the text box looks after its keys itself. */
  get innermost(): HTMLElement | null {
    const open = this.list ?? this.main;
    return open?.opener ? byId(open.id) : null;
  }

  /**
   * Work that must happen once at each opening, such as building what the panel holds or setting the focus. The panel is
   * already seen, and is placed afterwards by the size that it has then.
   */
  whenOpened(panel: PanelId, work: () => void): void {
    this.openingWork.set(panel, work);
  }

  /** Work that gives the map what was written in the panel: as it closes, and whenever the map must be complete. */
  whenWritten(panel: PanelId, work: () => void): void {
    this.writingWork.set(panel, work);
  }

  /** Gives the map what is being written; the panel stays open. */
  write(): void {
    if (this.main) this.writingWork.get(this.main.id)?.();
  }

  /** Before something else happens to the map. The text box hands its text in by closing. */
  handIn(): void {
    if (this.isOpen('userInputHolder')) this.closeAll();
    else this.write();
  }

  /** Work that must happen when the panel closes next, on whatever way it closes. */
  whenClosing(panel: PanelId, work: () => void): void {
    this.closingWork.set(panel, work);
  }

  /** Shows in what is open how things are now. */
  refresh(): void {
    const openers = [this.main, this.list].map((open) => open?.opener?.id ?? '');
    if (openers.some((opener) => this.prepare[opener]?.() === false)) this.closeAll();
    // What was changed may have grown until it is covered.
    this.place();
  }

  /** Opens what this control opens, as if it had been pressed; it may be hidden, but not taken away. */
  openBy(opener: Opener): void {
    const element = find(opener);
    const opening = OPENINGS.find((row) => row.opener === opener);
    if (element && opening && this.main?.opener !== element) this.toggle(opening, element);
  }

  /** Opens a panel that no control opens; the interaction on the map goes on. */
  open(panel: PanelId): void {
    if (!this.isOpen(panel)) this.closeAll();
    byId(panel).hidden = false;
    this.main = { id: panel, opener: null };
  }

  /** Closes the innermost one, as Escape does. */
  back(): void {
    const open = this.list ?? this.main;
    if (this.list) this.closeList();
    else this.closeAll();
    if (open?.byKeyboard) open.opener?.focus();
  }

  closeList(): void {
    const list = this.list;
    this.list = null;
    if (!list) return;
    oneClickIsEnough();
    const hadKeyboard = byId(list.id).contains(document.activeElement);
    this.conceal(list);
    if (hadKeyboard) list.opener?.focus();
  }

  closeAll(): void {
    this.closeList();
    // A host's page may have one of its own.
    show('help_menu', false);
    const main = this.main;
    this.main = null;
    if (main) {
      this.around.panelClosing();
      this.conceal(main);
    }
    // Whoever has pressed a tool by keys may press it again.
    if (!isAtControl()) this.around.mapGetsKeys();
  }

  private toggle({ panel, inside, blocksMap, shows }: Opening, opener: HTMLElement): void {
    const isOpen = (inside ? this.list : this.main)?.opener === opener;
    // A click of the mouse leaves the keyboard with the map, so a focused opener was pressed by a key.
    const byKeyboard = document.activeElement === opener;
    if (inside) this.closeList();
    else this.closeAll();
    if (isOpen) return;
    // What the closed panels had to hand in is in; only now may the interaction on the map end.
    backend.machinaQuit();
    if (this.prepare[opener.id]?.() === false) {
      this.closeAll();
      return;
    }
    const element = byId(panel);
    element.hidden = false;
    opener.ariaExpanded = 'true';
    oneClickIsEnough();
    const isForItems = shows !== undefined || (inside && this.main?.isForItems);
    const open = { id: panel, opener, byKeyboard, blocksMap, isForItems };
    if (inside) this.list = open;
    else this.main = open;
    if (blocksMap) backend.enterBlockedState();
    this.openingWork.get(panel)?.();
    this.place();
    element.querySelector('[aria-checked=true]')?.scrollIntoView({ block: 'nearest' });
    if (byKeyboard && !element.contains(document.activeElement)) enter(element);
  }

  /** Puts what is open beside its opener, which may have moved. */
  place(): void {
    const shown: HTMLElement[] = [];
    for (const open of [this.main, this.list]) {
      if (!open?.opener) continue;
      const panel = byId(open.id);
      moveBeside(panel, open.opener);
      if (open.isForItems) shown.push(panel);
    }
    if (shown.length > 0) showItemBeside(...shown);
  }

  // Closing work may change the selection, which closes all panels once more: by then this one must count as closed.
  private conceal({ id, opener, blocksMap, isForItems }: OpenPanel): void {
    const work = this.closingWork.get(id);
    this.closingWork.delete(id);
    byId(id).hidden = true;
    if (opener) opener.ariaExpanded = 'false';
    this.writingWork.get(id)?.();
    work?.();
    if (blocksMap) backend.leaveBlockedState();
    if (isForItems && this.main === null) moveMapBack();
  }
}
