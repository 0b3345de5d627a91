/** The kinds of font that every browser has; all others than these stand in as sans-serif. */
const KINDS: readonly [kind: string, names: RegExp][] = [
  ['monospace', /Courier|Consolas|Console|Mono\b/i],
  ['serif', /Georgia|Times|Palatino|Garamond|Cambria|(?<!Sans )Serif/i],
  ['cursive', /Comic/i],
];

/** Takes the name of a font, or a font text. */
export const kindOfFont = (font: string): string =>
  KINDS.find(([, names]) => names.test(font))?.[0] ?? 'sans-serif';

/** Fonts whose letters are equally wide: one of them is on almost every computer, so texts break alike everywhere. */
const STAND_INS: Readonly<Record<string, string>> = {
  'sans-serif': 'Arial, "Liberation Sans", Arimo, Helvetica, sans-serif',
  serif: '"Times New Roman", "Liberation Serif", Tinos, Times, serif',
  monospace: '"Courier New", "Liberation Mono", Cousine, Courier, monospace',
};

const stacks = new Map<string, string>();

/**
 * Surfaces refuse a font whose name begins with a digit or holds other signs, and keep the one before: in quotes they take
 * any name.
 */
const asTaken = (font: string): string =>
  CSS.supports('font', font) ? font : font.replace(/(?<=px ).*/s, (name) => JSON.stringify(name));

/** A font text with a font of the same kind behind it, for computers that lack the map's font. */
export function withStandIn(font: string): string {
  const known = stacks.get(font);
  if (known) return known;
  const kind = kindOfFont(font);
  const stack = `${asTaken(font)}, ${STAND_INS[kind] ?? kind}`;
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
