/** The kinds of font that every browser has; all others than these stand in as sans-serif. */
const KINDS: readonly [kind: string, names: RegExp][] = [
  ['monospace', /Courier|Consolas|Console|Mono\b/i],
  ['serif', /Georgia|Times|Palatino|Garamond|Cambria|(?<!Sans )Serif/i],
  ['cursive', /Comic/i],
];

/** Takes the name of a font, or a font text. */
export const kindOfFont = (font: string): string =>
  KINDS.find(([, names]) => names.test(font))?.[0] ?? 'sans-serif';

const stacks = new Map<string, string>();

/** A font text with a font of the same kind behind it, for computers that lack the map's font. */
export function withStandIn(font: string): string {
  const known = stacks.get(font);
  if (known) return known;
  const stack = `${font}, ${kindOfFont(font)}`;
  stacks.set(font, stack);
  return stack;
}

const heights = new Map<string, number>();

/** The size in a font text, in map units. */
export function heightOf(font: string): number {
  const known = heights.get(font);
  if (known !== undefined) return known;
  const height = Number.parseFloat(/[\d.]+px/.exec(font)?.[0] ?? '16');
  heights.set(font, height);
  return height;
}
