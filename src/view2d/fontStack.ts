/** The kinds of font that every browser has; all others than these stand in as sans-serif. */
const KINDS: readonly [kind: string, names: RegExp][] = [
  ['monospace', /Courier|Consolas|Console|Mono\b/i],
  ['serif', /Georgia|Times|Palatino|Garamond|Cambria|(?<!Sans )Serif/i],
  ['cursive', /Comic/i],
];

const stacks = new Map<string, string>();

/** A font text with a font of the same kind behind it, for computers that lack the map's font. */
export function withStandIn(font: string): string {
  const known = stacks.get(font);
  if (known) return known;
  const [kind = 'sans-serif'] = KINDS.find(([, names]) => names.test(font)) ?? [];
  const stack = `${font}, ${kind}`;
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
