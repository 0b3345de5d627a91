/** Names colours for screen readers: "light blue", "dark gray", "red, 50 % opaque". */

/** Where each name ends on the wheel of hues, in degrees. */
const HUES: readonly [end: number, name: string][] = [
  [14, 'red'],
  [42, 'orange'],
  [68, 'yellow'],
  [160, 'green'],
  [196, 'turquoise'],
  [250, 'blue'],
  [290, 'purple'],
  [340, 'pink'],
  [360, 'red'],
];

/** The highest lightness for each word, from 0 to 1. */
const SHADES: readonly [most: number, word: string][] = [
  [0.2, 'very dark '],
  [0.37, 'dark '],
  [0.64, ''],
  [0.82, 'light '],
  [1, 'very light '],
];

const below = (rows: readonly [number, string][], value: number): string =>
  rows.find(([most]) => value <= most)?.[1] ?? '';

/** Takes eight hex digits, opacity last. */
export function colorWords(digits: string): string {
  const [red = 0, green = 0, blue = 0, alpha = 1] = (digits.match(/../g) ?? []).map(
    (pair) => Number.parseInt(pair, 16) / 255,
  );
  if (alpha === 0) return 'transparent';
  const opacity = alpha < 1 ? `, ${Math.round(alpha * 100)} % opaque` : '';
  return nameOf(red, green, blue) + opacity;
}

function nameOf(red: number, green: number, blue: number): string {
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const lightness = (most + least) / 2;
  const range = most - least;
  if (lightness < 0.04) return 'black';
  if (lightness > 0.985) return 'white';
  const shade = below(SHADES, lightness);
  if (range < 0.05) return `${shade}gray`;
  const sector =
    most === red
      ? (green - blue) / range
      : most === green
        ? 2 + (blue - red) / range
        : 4 + (red - green) / range;
  return shade + below(HUES, (sector * 60 + 360) % 360);
}
