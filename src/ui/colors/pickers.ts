/** The page's ten colour pickers: where each one opens, and which command gets the chosen colour. */
import { backend } from '../backend.ts';
import { byId } from '../dom.ts';
import { enter } from '../keys/focus.ts';
import { ignoreSecondClick } from '../keys/secondClicks.ts';
import { moveBeside, showItemBeside } from '../panels/panelPlace.ts';
import type { colorPanel } from './colorPanel.ts';
import { readColor } from './colorText.ts';
import { colorWords } from './colorWords.ts';
import { rememberColor } from './recent.ts';

type ColorCommand = 'changeLineColor' | 'changeFillColor' | 'changeFontColor' | 'changeBgColor';

interface PickerRow {
  readonly command: ColorCommand;
  /** A row of a panel, the toolbar, or the font panel. */
  readonly place: 'row' | 'toolbar' | 'font';
  readonly opaque?: true;
}

const PICKERS = {
  colorPickerTopicLineColor: { command: 'changeLineColor', place: 'row' },
  colorPickerTopicFillColor: { command: 'changeFillColor', place: 'row' },
  colorPickerRelationshipLineColor: { command: 'changeLineColor', place: 'row' },
  colorPickerBoundaryLineColor: { command: 'changeLineColor', place: 'row' },
  colorPickerBoundaryFillColor: { command: 'changeFillColor', place: 'row' },
  colorPickerLineColor: { command: 'changeLineColor', place: 'row' },
  colorPickerTieLineColor: { command: 'changeLineColor', place: 'row' },
  colorPickerFontColor: { command: 'changeFontColor', place: 'font', opaque: true },
  colorPickerTopicBoundaryFillColor: { command: 'changeFillColor', place: 'toolbar' },
  colorPickerBackgroundFillColor: { command: 'changeBgColor', place: 'toolbar', opaque: true },
} as const satisfies Record<string, PickerRow>;

export type PickerId = keyof typeof PICKERS;

interface PickersParts {
  closeLists(): void;
  closePanels(): void;
  fontChanged(): void;
  /** Loads what was left out at the start, then calls `open`. */
  whenLoaded(open: () => void): void;
}

export class ColorPickers {
  /** Makes the panel of a picker. It loads with the other panels. */
  makePanel: typeof colorPanel | undefined;
  #open: { panel: HTMLElement; trigger: HTMLElement; byKeyboard: boolean } | null = null;

  constructor(private readonly parts: PickersParts) {
    for (const id of Object.keys(PICKERS) as PickerId[]) {
      this.setColor(id, 'ffffff');
      this.#trigger(id).ariaHasPopup = 'dialog';
      this.#trigger(id).addEventListener('click', () => this.#toggle(id));
      // The guided tour opens a picker by a click on its input.
      byId(id).addEventListener('click', () => this.#toggle(id));
    }
    // A press beside the picker closes it and chooses nothing; the map reports its own presses.
    byId('controls').addEventListener(
      'pointerdown',
      ({ target }) => {
        const isInside =
          target instanceof Node &&
          (this.#open?.panel.contains(target) || this.#open?.trigger.contains(target));
        if (!isInside) this.close();
      },
      true,
    );
    // An on-screen keyboard opens or closes.
    visualViewport?.addEventListener('resize', () => this.place());
  }

  /** Shows a colour that the core has sent: six or eight hex digits, or an empty text for white. */
  setColor(id: PickerId, text: string): void {
    const color = readColor(text || 'ffffffff');
    if (!color) return;
    (byId(id) as HTMLInputElement).value = color;
    this.#trigger(id).style.setProperty('--color', `#${color}`);
    this.#trigger(id).setAttribute('aria-description', colorWords(color));
  }

  get openPanel(): HTMLElement | null {
    return this.#open?.panel ?? null;
  }

  /** Puts the open picker beside its button, which may have moved. */
  place(): void {
    if (!this.#open) return;
    const { panel, trigger } = this.#open;
    moveBeside(panel, trigger);
    if (panel.contains(document.activeElement)) document.activeElement?.scrollIntoView({ block: 'nearest' });
  }

  /** Closes the open picker, if there is one, and lets the map react again. */
  close(): void {
    const open = this.#open;
    this.#open = null;
    if (!open) return;
    open.panel.remove();
    open.trigger.ariaExpanded = 'false';
    if (open.byKeyboard) open.trigger.focus();
    backend.leaveBlockedState();
  }

  #trigger(id: PickerId): HTMLElement {
    const trigger = byId(id).parentElement?.querySelector('button');
    if (!trigger) throw new Error(`"${id}" stands beside no button`);
    return trigger;
  }

  #toggle(id: PickerId): void {
    const { makePanel } = this;
    if (!makePanel) {
      this.parts.whenLoaded(() => {
        if (!this.#open) this.#toggle(id);
      });
      return;
    }
    const trigger = this.#trigger(id);
    const wasOpen = this.#open?.trigger === trigger;
    const byKeyboard = document.activeElement === trigger;
    this.close();
    ignoreSecondClick();
    if (wasOpen) return;
    const { place, opaque }: PickerRow = PICKERS[id];
    if (place === 'row') this.parts.closeLists();
    if (place === 'toolbar') {
      this.parts.closePanels();
      backend.machinaQuit();
    }
    const color = (byId(id) as HTMLInputElement).value;
    const panel = makePanel(color, !opaque, (chosen) => this.#choose(id, chosen));
    byId('controls').append(panel);
    moveBeside(panel, trigger);
    const opener = trigger.closest<HTMLElement>('.panel');
    showItemBeside(panel, ...(opener ? [opener] : []));
    trigger.ariaExpanded = 'true';
    this.#open = { panel, trigger, byKeyboard };
    backend.enterBlockedState();
    if (byKeyboard) enter(panel);
  }

  #choose(id: PickerId, color: string): void {
    const { command, place }: PickerRow = PICKERS[id];
    this.setColor(id, color);
    rememberColor(color);
    this.close();
    ignoreSecondClick();
    backend[command](`0x${color}`);
    if (place === 'row') this.parts.closeLists();
    if (place === 'toolbar') this.parts.closePanels();
    if (place === 'font') this.parts.fontChanged();
  }
}
