import type { Font, PathCommand } from 'opentype.js';
import { parse } from 'opentype.js/dist/opentype.mjs';
import { type Face, runsOf } from './faces.ts';

/** The figure of a character, as its font has it: y grows upwards. */
export interface Glyph {
  /** The same for the same figure. */
  readonly id: string;
  readonly commands: readonly PathCommand[];
  /** How many units of the figure a font of size 1 is high. */
  readonly unitsPerEm: number;
}

/** A line of letters in a font of size 1. */
export interface SetLine {
  readonly letters: readonly { readonly glyph: Glyph; readonly x: number }[];
  readonly width: number;
}

/** Sets texts in letters that can stand in space. It keeps every font that it has loaded. */
export class Typesetter {
  readonly #fonts = new Map<string, Font>();
  readonly #glyphs = new Map<string, Glyph>();

  /** `read` gives the content of a font file. */
  constructor(private readonly read: (file: string) => Promise<ArrayBuffer>) {}

  /** Loads what these texts need. A font that cannot be had is asked for again the next time. */
  async prepare(texts: Iterable<readonly [text: string, face: Face]>): Promise<void> {
    const files = new Set<string>();
    for (const [text, face] of texts) for (const { file } of runsOf(text, face) ?? []) files.add(file);
    const missing = [...files].filter((file) => !this.#fonts.has(file));
    await Promise.allSettled(
      missing.map(async (file) => void this.#fonts.set(file, parse(await this.read(file)))),
    );
  }

  /** Nothing when the fonts lack a character. */
  set(text: string, face: Face): SetLine | undefined {
    const letters: { glyph: Glyph; x: number }[] = [];
    let width = 0;
    let isWhole = true;
    for (const { file, text: run } of runsOf(text, face) ?? [{ file: '', text }]) {
      const font = this.#fonts.get(file);
      if (!font) return undefined;
      width = font.forEachGlyph(run, width, 0, 1, { kerning: true }, ({ index }, x) => {
        // The first one is a box that stands for what is missing.
        if (index === 0) isWhole = false;
        const glyph = this.#glyphOf(file, font, index);
        if (glyph.commands.length > 0) letters.push({ glyph, x });
      });
    }
    return isWhole ? { letters, width } : undefined;
  }

  #glyphOf(file: string, font: Font, index: number): Glyph {
    const id = `${file} ${index}`;
    const known = this.#glyphs.get(id);
    if (known) return known;
    const { commands } = font.glyphs.get(index).path;
    const glyph = { id, commands, unitsPerEm: font.unitsPerEm };
    this.#glyphs.set(id, glyph);
    return glyph;
  }
}
