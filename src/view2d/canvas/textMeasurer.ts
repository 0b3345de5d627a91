import type { Measurer } from '../../model/live/ports.ts';
import { withStandIn } from './fontStack.ts';
import { originalWidth, SAMPLE_TEXT } from './fontWidths.ts';

/** Enough for the words of a very large map. */
const MAX_WIDTHS = 50_000;

/** The widths of the same font may differ this much between computers. Such differences aren't corrected. */
const SAME_WIDTH = 0.02;

/** Measures texts on a canvas of its own. Caches the widths, since every change of a topic needs those of the same words. */
export class TextMeasurer implements Measurer {
  readonly #context = document.createElement('canvas').getContext('2d');
  readonly #widths = new Map<string, Map<string, number>>();
  readonly #widenings = new Map<string, number>();
  #count = 0;
  #font = '';

  constructor() {
    // A font that has just loaded has other widths than its fallback.
    document.fonts.addEventListener('loadingdone', () => this.#forget());
  }

  #forget(): void {
    this.#widths.clear();
    this.#widenings.clear();
    this.#count = 0;
  }

  measureText(text: string): number {
    return this.measureWidth(text, '16px Arial');
  }

  measureWidth(text: string, font: string): number {
    const known = this.#widths.get(font)?.get(text);
    if (known !== undefined) return known;
    if (this.#count >= MAX_WIDTHS) this.#forget();
    const width = this.#measure(text, font);
    const widths = this.#widths.get(font) ?? new Map<string, number>();
    this.#widths.set(font, widths.set(text, width));
    this.#count += 1;
    return width;
  }

  wideningOf(font: string): number {
    const known = this.#widenings.get(font);
    if (known !== undefined) return known;
    const own = originalWidth(font);
    const exact = own ? this.measureWidth(SAMPLE_TEXT, font) / own : 1;
    const widening = Math.abs(exact - 1) < SAME_WIDTH ? 1 : exact;
    this.#widenings.set(font, widening);
    return widening;
  }

  #measure(text: string, font: string): number {
    if (!this.#context) return 0;
    if (font !== this.#font) {
      this.#context.font = withStandIn(font);
      this.#font = font;
    }
    return this.#context.measureText(text).width;
  }
}
