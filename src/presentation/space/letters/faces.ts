/** Finds the font file that has a character. There is one for each script; they are served with the product's pictures. */
import ranges from '@fontsource/noto-sans/unicode.json';
import type { ShownFont } from '../../../model/live/measures/webFont.ts';
import { kindOfFont } from '../../../view2d/canvas/fontStack.ts';

export interface Face {
  readonly family: 'noto-sans' | 'noto-sans-mono' | 'noto-serif';
  readonly weight: 400 | 700;
}

/** The 3D font that comes nearest to a font of the map. There are no italic ones. */
export function faceOf({ name, bold }: Pick<ShownFont, 'name' | 'bold'>): Face {
  const kind = kindOfFont(name.getValue());
  if (kind === 'monospace') return { family: 'noto-sans-mono', weight: 400 };
  return { family: kind === 'serif' ? 'noto-serif' : 'noto-sans', weight: bold.getValue() ? 700 : 400 };
}

/** Scripts whose letters stand side by side as they are; others need the browser to join them. */
const SCRIPTS = [
  'latin',
  'latin-ext',
  'greek',
  'cyrillic',
  'vietnamese',
  'greek-ext',
  'cyrillic-ext',
] as const;

type Script = (typeof SCRIPTS)[number];
type Range = readonly [from: number, to: number];

/** From texts such as "U+0000-00FF,U+0131". */
const RANGES: readonly (readonly [Script, readonly Range[]])[] = SCRIPTS.map((script) => [
  script,
  ranges[script].split(',').map((range) => {
    const [from = '', to = from] = range.replace('U+', '').split('-');
    return [Number.parseInt(from, 16), Number.parseInt(to, 16)];
  }),
]);

const known = new Map<string, Script | undefined>();

function scriptOf(character: string): Script | undefined {
  if (known.has(character)) return known.get(character);
  const code = character.codePointAt(0) ?? 0;
  const [script] = RANGES.find(([, all]) => all.some(([from, to]) => code >= from && code <= to)) ?? [];
  known.set(character, script);
  return script;
}

/** Successive characters that are in the same font file. */
export interface Run {
  readonly file: string;
  readonly text: string;
}

/** Returns undefined when a character of the text is in none of the files. */
export function runsOf(text: string, { family, weight }: Face): Run[] | undefined {
  const runs: { file: string; text: string }[] = [];
  for (const character of text.normalize('NFC')) {
    const script = scriptOf(character);
    if (!script) return undefined;
    const file = `${family}-${script}-${weight}-normal.woff`;
    const last = runs.at(-1);
    if (last?.file === file) last.text += character;
    else runs.push({ file, text: character });
  }
  return runs;
}
