import { byId } from '../dom.ts';

/** A row of picture buttons of which one is current. While it has nothing to act on, a cover lies over it. */
export class ButtonRow {
  readonly #buttons: readonly HTMLButtonElement[];
  #current: string | undefined;

  constructor(
    private readonly cover: string,
    choose: (value: string) => void,
    /** Whether several items are selected: choosing the current value again then applies it to all of them. */
    isForSeveral = () => false,
  ) {
    const row = byId(cover).parentElement;
    this.#buttons = [...(row?.querySelectorAll('button') ?? [])];
    for (const button of this.#buttons) {
      button.role = 'radio';
      button.addEventListener('click', () => {
        const { value } = button;
        if (value === this.#current && !isForSeveral()) return;
        choose(value);
        this.show(value);
      });
    }
  }

  /** Marks the button with this value. Undefined disables and covers the row. */
  show(value: string | undefined): void {
    this.#current = value;
    byId(this.cover).hidden = value !== undefined;
    for (const button of this.#buttons) {
      button.disabled = value === undefined;
      button.ariaChecked = String(button.value === value);
    }
  }
}
