import { byId } from '../dom.ts';

interface SliderSettings {
  readonly id: string;
  /** Called before the first preview, so that one undo takes back the whole drag. */
  start(): void;
  preview(value: string): void;
  /** Called once, when the slider has come to rest. */
  choose(value: string): void;
}

/** A slider that shows its value on the map while it moves, by mouse, finger or keys. */
export class Slider {
  readonly #input: HTMLInputElement;
  #isMoving = false;
  #isKeyHeld = false;

  constructor(private readonly settings: SliderSettings) {
    const { id, start, preview } = settings;
    this.#input = byId(id) as HTMLInputElement;
    this.#input.addEventListener('input', () => {
      if (!this.#isMoving) start();
      this.#isMoving = true;
      preview(this.#input.value);
      this.#tell();
    });
    // A key that is held fires `change` at every step.
    this.#input.addEventListener('keydown', () => {
      this.#isKeyHeld = true;
    });
    this.#input.addEventListener('change', () => this.#isKeyHeld || this.endDrag());
    // Browsers fire no `change` when the slider is let go where it began.
    for (const end of ['keyup', 'blur', 'pointerup', 'pointercancel']) {
      this.#input.addEventListener(end, () => this.endDrag());
    }
  }

  /** Ends a drag that is under way. */
  endDrag(): void {
    this.#isKeyHeld = false;
    if (!this.#isMoving) return;
    this.#isMoving = false;
    this.settings.choose(this.#input.value);
  }

  /** Undefined disables the slider. */
  show(value: string | undefined): void {
    this.#input.disabled = value === undefined;
    if (this.#isMoving) return;
    this.#input.value = value ?? '0';
    this.#tell();
  }

  #tell(): void {
    const output = this.#input.nextElementSibling;
    if (output) output.textContent = this.#input.disabled ? '' : `${this.#input.value} %`;
  }
}
