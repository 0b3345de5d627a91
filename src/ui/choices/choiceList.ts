import { make } from '../dom.ts';
import { rovingTabIndex } from '../keys/rovingTabIndex.ts';
import { type PanelIconName, panelIcon } from '../pictures/panelIcons.ts';
import { areSeveralSelected } from './severalSelected.ts';

export interface Choice {
  /** The number that is sent, and that marks this choice as the current one. */
  readonly value: number;
  readonly label: string;
  readonly picture?: PanelIconName;
  /** Thickness of a sample line, in pixels. */
  readonly line?: number;
  /** Dashes and gaps of a sample line, in pixels. */
  readonly dash?: string;
  /** Further stored numbers that this choice stands for. */
  readonly also?: readonly number[];
}

interface ChoiceListSettings {
  readonly holder: HTMLElement;
  /** Pictures side by side, or samples one below the other. */
  readonly layout: 'choices' | 'samples';
  readonly choices: readonly Choice[];
  /** The current number, as the core tells it. */
  current(): string | undefined;
  choose(value: string): void;
  /** After a choice was sent and marked. */
  chosen?(choice: Choice): void;
}

export const standsFor = (choice: Choice, value: string | undefined): boolean =>
  value !== undefined && (choice.value === Number(value) || (choice.also?.includes(Number(value)) ?? false));

/** What a choice looks like: its picture or its sample line. */
export function sampleOf({ picture, line, dash = '' }: Choice): Node {
  const markup = picture
    ? panelIcon(picture)
    : `<svg class="line" aria-hidden="true" height="${line ?? 2}" stroke="currentColor" stroke-width="${line ?? 2}" ` +
      `stroke-dasharray="${dash}"><line x2="100%" y1="50%" y2="50%"/></svg>`;
  return document.createRange().createContextualFragment(markup);
}

/** A set of choices of which one is current: it shows the core's value, and sends another one when the user picks it. */
export class ChoiceList {
  readonly #buttons = new Map<Choice, HTMLButtonElement>();
  readonly #setTabStop: ReturnType<typeof rovingTabIndex>;

  constructor(private readonly settings: ChoiceListSettings) {
    const { holder, layout, choices } = settings;
    const list = make('div', layout);
    list.role = 'radiogroup';
    list.ariaLabel = holder.ariaLabel ?? 'Shape';
    for (const choice of choices) list.append(this.#button(choice));
    holder.append(list);
    this.#setTabStop = rovingTabIndex(list);
  }

  /** Marks the current value. */
  refresh(): void {
    const value = this.settings.current();
    for (const [choice, button] of this.#buttons) button.ariaChecked = String(standsFor(choice, value));
    const buttons = [...this.#buttons.values()];
    this.#setTabStop(buttons.find(({ ariaChecked }) => ariaChecked === 'true') ?? buttons[0]);
  }

  #button(choice: Choice): HTMLButtonElement {
    // The guided tour finds the pictures of shapes by the second class.
    const button = make('button', this.settings.layout === 'choices' ? 'choice img_shape' : 'choice');
    button.role = 'radio';
    button.ariaChecked = 'false';
    button.ariaLabel = choice.label;
    if (choice.line) button.append(make('span', '', choice.label));
    else button.title = choice.label;
    button.append(sampleOf(choice));
    button.addEventListener('click', () => this.#pick(choice));
    this.#buttons.set(choice, button);
    return button;
  }

  #pick(choice: Choice): void {
    const { current, choose, chosen } = this.settings;
    if (standsFor(choice, current()) && !areSeveralSelected()) return;
    choose(String(choice.value));
    for (const [other, button] of this.#buttons) button.ariaChecked = String(other === choice);
    chosen?.(choice);
  }
}
