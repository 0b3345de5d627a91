/** The backgrounds of the built-in library: flat patterns as markup, surfaces painted pixel by pixel. */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { drawJpeg, drawPiece, drawPng, paintFile, paintThumbnail } from './render.ts';
import { GRAFFITI } from './surfaces/graffiti.ts';
import { BRICKS, WOODS } from './surfaces/masonry.ts';
import { METALS } from './surfaces/metal.ts';
import { PAPERS } from './surfaces/paper.ts';
import { patternFor } from './surfaces/patterns.ts';
import { SKIES } from './surfaces/sky.ts';
import type { Texture } from './surfaces/surface.ts';
import { TEXTILES } from './surfaces/textile.ts';

const SURFACES: Record<string, Record<string, () => Texture>> = {
  Paper: PAPERS,
  Brick: BRICKS,
  Cloud: SKIES,
  Graffiti: GRAFFITI,
  Metal: METALS,
  Textile: TEXTILES,
  Wood: WOODS,
};

const SOURCES = 'tools/pictures/surfaces';
const THUMBNAIL = 84;

interface BackgroundRecipe {
  /** All that decides how the picture looks. */
  readonly recipe: string;
  readonly full: () => Buffer;
  readonly thumbnail: () => Buffer;
}

let version = '';

/** A hash of the code that paints surfaces, so that they are painted again when it has changed. */
function sourcesVersion(): string {
  if (!version) {
    const hash = createHash('sha1');
    for (const name of readdirSync(SOURCES).sort()) hash.update(readFileSync(join(SOURCES, name)));
    version = hash.digest('hex');
  }
  return version;
}

export function background(group: string, name: string, jpeg: boolean): BackgroundRecipe {
  const svg = patternFor(group, name);
  if (svg) {
    const width = Number(/width="(\d+)"/.exec(svg)?.[1]);
    return {
      recipe: svg,
      full: () => (jpeg ? drawJpeg : drawPng)(svg, width),
      thumbnail: () => drawPiece(svg, Math.min(width, 480), THUMBNAIL),
    };
  }
  const surface = SURFACES[group]?.[name];
  if (!surface) throw new Error(`No background is called ${group}/${name}`);
  return {
    recipe: `${group}/${name} ${sourcesVersion()}`,
    full: () => paintFile(surface(), jpeg),
    thumbnail: () => paintThumbnail(surface(), THUMBNAIL),
  };
}
