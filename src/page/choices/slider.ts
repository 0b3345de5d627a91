import { byId } from '../dom.ts';

interface SliderSettings {
  readonly id: string;
  /** Before the first preview: what a drag changes comes back with one undo. */
  start(): void;
  preview(value: string): void;
  /** Once, when the slider has come to rest. */
  choose(value: string): void;
}

/** A slider that shows its value on the map while it moves, by mouse, finger or keys. */
export class Slider {
  private readonly input: HTMLInputElement;
  private isMoving = false;
  private isKeyHeld = false;

  constructor(private readonly settings: SliderSettings) {
    const { id, start, preview } = settings;
    this.input = byId(id) as HTMLInputElement;
    this.input.addEventListener('input', () => {
      if (!this.isMoving) start();
      this.isMoving = true;
      preview(this.input.value);
      this.tell();
    });
    // A key that is held tells a change with every step.
    this.input.addEventListener('keydown', () => {
      this.isKeyHeld = true;
    });
    this.input.addEventListener('change', () => this.isKeyHeld || this.rest());
    // A slider that is back where it was tells no change, only that it was let go.
    for (const end of ['keyup', 'blur', 'pointerup', 'pointercancel']) {
      this.input.addEventListener(end, () => this.rest());
    }
  }

  /** Ends a drag that is under way. */
  rest(): void {
    this.isKeyHeld = false;
    if (!this.isMoving) return;
    this.isMoving = false;
    this.settings.choose(this.input.value);
  }

  /** Without a value there is nothing to slide. */
  show(value: string | undefined): void {
    this.input.disabled = value === undefined;
    if (this.isMoving) return;
    this.input.value = value ?? '0';
    this.tell();
  }

  private tell(): void {
    const output = this.input.nextElementSibling;
    if (output) output.textContent = this.input.disabled ? '' : `${this.input.value} %`;
  }
}
