/** The six skies around the map in three dimensions, each as the six sides of a box. */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { encodeJpeg } from '../jpeg.ts';
import type { PictureRecipe } from '../pictureList.ts';
import { paintSurface } from '../surfaces/surface.ts';
import { type Landscape, landscape, type SkyDirection } from './landscape.ts';

/** By the folders in which the editor looks for them. */
const SKIES: Readonly<Record<string, Landscape>> = {
  // A summer day
  skybox: {
    seed: 301,
    high: '#3d86d8',
    low: '#d6ebf8',
    sun: { color: '#fffbe8', height: 0.55, towards: 0.9 },
    clouds: { light: '#ffffff', shade: '#cfdcea', cover: -0.25 },
    hills: ['#7fa65a', '#86ad77', '#8fb4a0'],
  },
  // A northern morning at a lake
  SwedishRoyalCastle: {
    seed: 302,
    high: '#5d9fd0',
    low: '#f3ead9',
    sun: { color: '#fff0cf', height: 0.2, towards: -0.6 },
    clouds: { light: '#fffaf2', shade: '#c6d3df', cover: 0.05 },
    hills: ['#5e8579', '#7fa0a6'],
    isLake: true,
  },
  // Spring in the hills
  Park2: {
    seed: 303,
    high: '#5fb0e0',
    low: '#e6f5ee',
    sun: { color: '#ffffff', height: 0.7, towards: 2.4 },
    clouds: { light: '#ffffff', shade: '#d8e6ea', cover: 0.2 },
    hills: ['#8fbf5f', '#79ad6a', '#95bf9f', '#a9cabf'],
  },
  // An evening over the bay
  Bridge2: {
    seed: 304,
    high: '#5c6fae',
    low: '#fbd3b4',
    sun: { color: '#ffe2b0', height: 0.08, towards: 0.5 },
    clouds: { light: '#ffdcc8', shade: '#a58fb5', cover: -0.05 },
    hills: ['#59608a', '#8085a8'],
    isLake: true,
  },
  // An autumn afternoon
  Park3Med: {
    seed: 305,
    high: '#6fa3c8',
    low: '#f7e6c4',
    sun: { color: '#fff3cf', height: 0.35, towards: -1.2 },
    clouds: { light: '#fffaf0', shade: '#d9cfc3', cover: -0.1 },
    hills: ['#b98f4a', '#b8a066', '#a9a98c'],
  },
  // Sunset in the south
  pisa: {
    seed: 306,
    high: '#7d6fa8',
    low: '#ffc08a',
    sun: { color: '#ffe9b8', height: 0.05, towards: -0.4 },
    clouds: { light: '#ffc9a8', shade: '#b0718c', cover: 0.1 },
    hills: ['#6b4f63', '#8d6a7c', '#b58a90'],
  },
};

/** The direction from the middle of the box to a point of a side, by its place in the picture: right and down, from -1 to 1. */
const SIDES: Readonly<Record<string, (u: number, v: number) => SkyDirection>> = {
  px: (u, v) => [-1, -v, -u],
  nx: (u, v) => [1, -v, u],
  py: (u, v) => [-u, 1, v],
  ny: (u, v) => [-u, -1, -v],
  pz: (u, v) => [-u, -v, 1],
  nz: (u, v) => [u, -v, -1],
};

/** In pixels. What is far away may be soft. */
const SIZE = 512;

function paint(sky: Landscape, directionOf: (u: number, v: number) => SkyDirection): Buffer {
  const colorAt = landscape(sky);
  const pixels = paintSurface({
    width: SIZE,
    height: SIZE,
    paint(column, row) {
      const [x, y, z] = directionOf((2 * column + 1) / SIZE - 1, (2 * row + 1) / SIZE - 1);
      const length = Math.hypot(x, y, z);
      return colorAt([x / length, y / length, z / length]);
    },
  });
  return encodeJpeg(pixels.data, SIZE, SIZE);
}

const SOURCES = 'tools/pictures/panoramas';

export function skies(): PictureRecipe[] {
  const code = createHash('sha1');
  for (const name of readdirSync(SOURCES).sort()) code.update(readFileSync(join(SOURCES, name)));
  const version = code.digest('hex');
  return Object.entries(SKIES).flatMap(([name, sky]) =>
    Object.entries(SIDES).map(([side, directionOf]) => ({
      path: `textures/cube/${name}/${side}.jpg`,
      recipe: `${name} ${side} ${version}`,
      make: () => paint(sky, directionOf),
    })),
  );
}
