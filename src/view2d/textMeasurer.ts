import type { IMeasureText } from '../model/live/ports.ts';
import { withStandIn } from './fontStack.ts';
import { LINE, ownWidth } from './ownLetters.ts';

/** Enough for the words of a very large map. */
const MOST_WIDTHS = 50_000;

/** The same font may differ so much from computer to computer. Texts there wrap as they always have. */
const SAME = 0.02;

/** Measures texts on a canvas of its own, each once: the same words are measured again with every change of a topic. */
export class TextMeasurer implements IMeasureText {
  readonly #context = document.createElement('canvas').getContext('2d');
  readonly #widths = new Map<string, Map<string, number>>();
  #count = 0;
  #font = '';

  constructor() {
    // A font that has arrived measures other than the one that stood in for it.
    document.fonts.addEventListener('loadingdone', () => this.#forget());
  }

  #forget(): void {
    this.#widths.clear();
    this.#count = 0;
  }

  measureTextWithFont(text: string, font: string): number {
    const known = this.#widths.get(font)?.get(text);
    if (known !== undefined) return known;
    if (this.#count >= MOST_WIDTHS) this.#forget();
    const width = this.#measure(text, font);
    const widths = this.#widths.get(font) ?? new Map<string, number>();
    this.#widths.set(font, widths.set(text, width));
    this.#count += 1;
    return width;
  }

  wideningOf(font: string): number {
    const own = ownWidth(font);
    const widening = own ? this.measureTextWithFont(LINE, font) / own : 1;
    return Math.abs(widening - 1) < SAME ? 1 : widening;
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
