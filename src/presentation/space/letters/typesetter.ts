import type { Font, PathCommand } from 'opentype.js';
import { parse } from 'opentype.js/dist/opentype.mjs';
import { type Face, runsOf } from './faces.ts';

/** The outline of a character, as its font has it: y grows upwards. */
export interface Glyph {
  /** Equal for equal outlines. */
  readonly id: string;
  readonly commands: readonly PathCommand[];
  /** The height of a font of size 1, in units of the outline. */
  readonly unitsPerEm: number;
}

/** A line of letters in a font of size 1. */
export interface SetLine {
  readonly letters: readonly { readonly glyph: Glyph; readonly x: number }[];
  readonly width: number;
}

interface LoadedFont {
  readonly font: Font;
  /** By character; undefined where the font lacks it. */
  readonly letters: Map<string, LoadedLetter | undefined>;
}

interface LoadedLetter {
  readonly glyph: Glyph;
  /** The distance to the next letter, in a font of size 1. */
  readonly advance: number;
}

/** Arranges lines of text as outlines, of which 3D letters are made. Loaded fonts are kept. */
export class Typesetter {
  readonly #fonts = new Map<string, LoadedFont>();

  /** `read` gives the content of a font file. */
  constructor(private readonly read: (file: string) => Promise<ArrayBuffer>) {}

  /** Loads the fonts that these texts need. One that can't be loaded is tried again the next time. */
  async prepare(texts: Iterable<readonly [text: string, face: Face]>): Promise<void> {
    const files = new Set<string>();
    for (const [text, face] of texts) for (const { file } of runsOf(text, face) ?? []) files.add(file);
    const load = async (file: string) => {
      this.#fonts.set(file, { font: parse(await this.read(file)), letters: new Map() });
    };
    await Promise.allSettled([...files].filter((file) => !this.#fonts.has(file)).map(load));
  }

  /** Returns undefined when the fonts lack a character. */
  set(text: string, face: Face): SetLine | undefined {
    const letters: { glyph: Glyph; x: number }[] = [];
    let width = 0;
    for (const run of runsOf(text, face) ?? [{ file: '', text }]) {
      for (const character of run.text) {
        const letter = this.#letterOf(run.file, character);
        if (!letter) return undefined;
        const { glyph, advance } = letter;
        // Spaces have no outline.
        if (glyph.commands.length > 0) letters.push({ glyph, x: width });
        width += advance;
      }
    }
    return { letters, width };
  }

  #letterOf(file: string, character: string): LoadedLetter | undefined {
    const loaded = this.#fonts.get(file);
    if (!loaded) return undefined;
    const { font, letters } = loaded;
    if (letters.has(character)) return letters.get(character);
    const { index, path, advanceWidth = 0 } = font.charToGlyph(character);
    const glyph = { id: `${file} ${index}`, commands: path.commands, unitsPerEm: font.unitsPerEm };
    // Glyph 0 is the box that a font shows for characters that it lacks.
    const letter = index === 0 ? undefined : { glyph, advance: advanceWidth / font.unitsPerEm };
    letters.set(character, letter);
    return letter;
  }
}
