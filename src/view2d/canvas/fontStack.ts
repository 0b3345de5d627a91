/** Generic font families, and the names of fonts that belong to them. All other fonts count as sans-serif. */
const KINDS: readonly [kind: string, names: RegExp][] = [
  ['monospace', /Courier|Consolas|Console|Mono\b/i],
  ['serif', /Georgia|Times|Palatino|Garamond|Cambria|(?<!Sans )Serif/i],
  ['cursive', /Comic/i],
];

/** The generic family of a font, which is given by its name or by a CSS font text such as "bold 16px Arial". */
export const kindOfFont = (font: string): string =>
  KINDS.find(([, names]) => names.test(font))?.[0] ?? 'sans-serif';

/** Fallback fonts with equally wide letters. Almost every computer has one of each row, so texts wrap alike everywhere. */
const STAND_INS: Readonly<Record<string, string>> = {
  'sans-serif': 'Arial, "Liberation Sans", Arimo, Helvetica, sans-serif',
  serif: '"Times New Roman", "Liberation Serif", Tinos, Times, serif',
  monospace: '"Courier New", "Liberation Mono", Cousine, Courier, monospace',
};

const stacks = new Map<string, string>();

/**
 * Canvases ignore a font whose name begins with a digit or contains special characters, and keep the previous one. In quotes,
 * they accept any name.
 */
const asStored = (font: string): string =>
  CSS.supports('font', font) ? font : font.replace(/(?<=px ).*/s, (name) => JSON.stringify(name));

/** Adds fallback fonts of the same kind to a CSS font text, for computers that lack the map's font. */
export function withStandIn(font: string): string {
  const known = stacks.get(font);
  if (known) return known;
  const kind = kindOfFont(font);
  const stack = `${asStored(font)}, ${STAND_INS[kind] ?? kind}`;
  stacks.set(font, stack);
  return stack;
}

const heights = new Map<string, number>();

/** The font size in a CSS font text, in map units. */
export function fontSizeOf(font: string): number {
  const known = heights.get(font);
  if (known !== undefined) return known;
  const height = Number.parseFloat(/[\d.]+px/.exec(font)?.[0] ?? '16');
  heights.set(font, height);
  return height;
}
