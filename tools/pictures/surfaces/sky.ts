/** Skies at all hours. The light changes around the tile's height and back, so that skies repeat without a seam. */
import { bumps, hash, type Tile } from './noise.ts';
import { lit, mix, rgb, smooth, type Texture } from './surface.ts';

const TILE: Tile = { width: 1024, height: 640 };

interface Sky {
  readonly high: string;
  readonly low: string;
  readonly cloud: string;
  readonly shade: string;
  /** How much of the sky is covered, from -1 (clear) to 1. */
  readonly cover: number;
  readonly soft?: number;
  readonly stars?: boolean;
}

function sky(seed: number, { high, low, cloud, shade, cover, soft = 0.34, stars = false }: Sky): Texture {
  const bend = bumps(TILE, seed, 4, 3, 3);
  const mass = bumps(TILE, seed + 1, 4, 4, 7);
  // Reads the mass field at a point that the bend field has moved, half as far down as across,
  // which warps the outlines of the clouds.
  const density = (x: number, y: number) => {
    const shift = bend(x, y) * 60;
    return mass(x + shift, y + shift * 0.5);
  };
  const [top, bottom, light, dark] = [rgb(high), rgb(low), rgb(cloud), rgb(shade)];
  return {
    ...TILE,
    paint: (x, y) => {
      // Is 0 at the top, 1 at y = 320 and 0 again at 640, so the colours meet at the seam. The mix
      // below takes shares from 0.25 to 0.7, so neither end colour appears pure.
      const height = 0.5 - 0.5 * Math.cos((y / TILE.height) * 2 * Math.PI);
      let color = mix(top, bottom, 0.25 + height * 0.45);
      if (stars) {
        const [column, row] = [Math.floor(x / 8), Math.floor(y / 8)];
        // One hash for each cell of 8 by 8 decides whether the cell has a star in its middle.
        const bright = hash(column, row, seed + 9);
        const far = Math.hypot((x % 8) - 4, (y % 8) - 4);
        // The first bound is the larger one, so smooth falls with distance: full white within 0.3
        // pixels, nothing beyond a radius that grows from 1 at 0.965 to 2.4 at a brightness of 1.
        if (bright > 0.965) color = mix(color, [255, 255, 255], smooth(1 + (bright - 0.965) * 40, 0.3, far));
      }
      const here = density(x, y);
      // More cover lowers the threshold: 0.4 lets clouds begin at a density of -0.16, -0.55 only
      // at 0.22. The width of the transition is soft, which must stay above 0 because smooth
      // divides by it.
      const covered = smooth(-cover * 0.4, -cover * 0.4 + soft, here);
      // Clear sky is done here, which spares the second density lookup.
      if (covered === 0) return color;
      // Thick parts and undersides are darker than the edges that the sun reaches.
      const thick = smooth(0, 0.5, density(x - 6, y - 16) + cover * 0.3);
      return mix(color, lit(mix(light, dark, thick), 0), covered);
    },
  };
}

/**
 * The values are functions, so a sky sets up its noise fields only when it is asked for.
 */
export const SKIES: Record<string, () => Texture> = {
  'sky-1': () =>
    sky(151, { high: '#3f8fd6', low: '#8cc4ee', cloud: '#ffffff', shade: '#cfdcea', cover: -0.1 }),
  'sky-2': () =>
    sky(152, { high: '#2f7fc8', low: '#6db3e6', cloud: '#ffffff', shade: '#dbe6f0', cover: -0.55 }),
  'sky-3': () =>
    sky(153, { high: '#5aa0d8', low: '#b9dcf2', cloud: '#ffffff', shade: '#b9c9da', cover: 0.4 }),
  'sky-4': () =>
    sky(154, { high: '#7d8ca0', low: '#a9b5c3', cloud: '#dfe5ea', shade: '#8996a6', cover: 0.8, soft: 0.6 }),
  'sky-5': () => sky(155, { high: '#f3a9a0', low: '#fbd9b5', cloud: '#fff3ea', shade: '#e39aa0', cover: 0 }),
  'sky-6': () =>
    sky(156, { high: '#d9603b', low: '#f9b45c', cloud: '#ffdf9e', shade: '#8c3b4a', cover: 0.1 }),
  'sky-7': () =>
    sky(157, { high: '#42407c', low: '#c77ba0', cloud: '#f2b3ba', shade: '#5d4a86', cover: -0.05 }),
  'sky-8': () =>
    sky(158, {
      high: '#0d1733',
      low: '#1f3157',
      cloud: '#33476f',
      shade: '#1a2a4b',
      cover: -0.5,
      soft: 0.8,
      stars: true,
    }),
  'sky-9': () =>
    sky(159, { high: '#4b5564', low: '#76808e', cloud: '#9aa4b0', shade: '#39424f', cover: 0.6 }),
  'sky-10': () =>
    sky(160, { high: '#8fd0e8', low: '#d7f0f5', cloud: '#ffffff', shade: '#e9f4f7', cover: -0.2, soft: 0.8 }),
};
