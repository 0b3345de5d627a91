/** Walls of brick, and boards of wood. */
import { bumps, grain, hash, type Tile } from './noise.ts';
import { lit, mix, rgb, smooth, type Texture, type TextureColor } from './surface.ts';

const TILE: Tile = { width: 640, height: 640 };

interface Wall {
  readonly colors: readonly string[];
  readonly mortar: string;
  /** How many bricks stand in a row, and how many rows in the tile. */
  readonly across: number;
  readonly rows: number;
  readonly joint?: number;
}

function bricks(seed: number, { colors, mortar, across, rows, joint = 7 }: Wall): Texture {
  const [length, height] = [TILE.width / across, TILE.height / rows];
  const edge = bumps(TILE, seed, 40, 40, 2);
  const face = bumps(TILE, seed + 1, 24, 24, 4);
  const dust = grain(TILE, seed + 2);
  const palette = colors.map(rgb);
  const gap = rgb(mortar);
  return {
    ...TILE,
    closeUp: 0.6,
    paint: (x, y) => {
      const row = Math.floor(y / height) % rows;
      const shifted = (x + (row % 2) * (length / 2)) % TILE.width;
      const column = Math.floor(shifted / length) % across;
      const [inX, inY] = [shifted % length, y % height];
      const inside = Math.min(inX, length - inX, inY, height - inY) - joint / 2 + edge(x, y) * 2.4;
      const tone = hash(column, row, seed);
      const color = palette[Math.floor(tone * palette.length)] ?? gap;
      // The upper left edges of a brick catch the light, the lower right ones lie in shadow.
      const rim = smooth(5, 0, inside) * (inX + inY * 2 < length * 0.5 + height ? 0.12 : -0.22);
      const brick = lit(color, (tone - 0.5) * 0.16 + face(x, y) * 0.26 + rim + dust(x, y) * 0.05);
      return mix(lit(gap, face(x, y) * 0.2 + dust(x, y) * 0.06), brick, smooth(-0.8, 0.8, inside));
    },
  };
}

export const BRICKS: Record<string, () => Texture> = {
  brick__1: () =>
    bricks(61, {
      colors: ['#a4492f', '#b3573a', '#93402b', '#bb6546'],
      mortar: '#c9bfb2',
      across: 4,
      rows: 10,
    }),
  brick_2: () =>
    bricks(62, { colors: ['#e2ded6', '#d9d4cb', '#e8e5de'], mortar: '#c4beb3', across: 4, rows: 10 }),
  brick_3: () =>
    bricks(63, {
      colors: ['#cfa66c', '#d8b47e', '#c2965b'],
      mortar: '#efe5d2',
      across: 5,
      rows: 10,
      joint: 6,
    }),
  brick_4: () =>
    bricks(64, {
      colors: ['#8d939a', '#9aa0a6', '#838991'],
      mortar: '#bfc3c7',
      across: 2,
      rows: 4,
      joint: 9,
    }),
  brick5: () =>
    bricks(65, { colors: ['#3d4047', '#464a52', '#34373d'], mortar: '#25272c', across: 4, rows: 10 }),
};

interface Boards {
  readonly light: string;
  readonly dark: string;
  readonly boards: number;
  /** How strongly the grain shows. */
  readonly figure?: number;
  readonly upright?: boolean;
}

function wood(seed: number, { light, dark, boards, figure = 1, upright = false }: Boards): Texture {
  const wide = TILE.height / boards;
  const [from, to] = [rgb(light), rgb(dark)];
  const sway = bumps(TILE, seed, 2, 7, 2);
  const streaks = bumps(TILE, seed + 1, 5, 150, 3);
  const pores = bumps(TILE, seed + 2, 26, 320, 1);
  const paint = (x: number, y: number): TextureColor => {
    const board = Math.floor(y / wide) % boards;
    const own = hash(board, 5, seed);
    // Each board is cut elsewhere from the trunk, so its rings run on their own.
    const along = x + own * 997;
    const rings = Math.sin((y % wide) * 0.16 + sway(along, y + own * 331) * 13 + own * 40);
    const tone = 0.42 + rings * 0.2 * figure + streaks(along, y) * 0.75 * figure + (own - 0.5) * 0.3;
    const color = lit(
      mix(from, to, Math.min(1, Math.max(0, tone))),
      Math.min(0, pores(along, y) + 0.1) * 0.28,
    );
    const edge = Math.min(y % wide, wide - (y % wide));
    return lit(color, -0.62 * smooth(2.6, 0.6, edge) + 0.05 * smooth(6, 3, edge));
  };
  return { ...TILE, closeUp: 0.6, paint: upright ? (x, y) => paint(y, x) : paint };
}

export const WOODS: Record<string, () => Texture> = {
  wood1: () => wood(71, { light: '#dcb583', dark: '#a8743f', boards: 5 }),
  wood2: () => wood(72, { light: '#efd9b4', dark: '#cda36c', boards: 4, figure: 0.8 }),
  wood3: () => wood(73, { light: '#8a5a38', dark: '#4a2a18', boards: 5 }),
  wood4: () => wood(74, { light: '#b4623a', dark: '#743320', boards: 4, upright: true }),
  wood5: () => wood(75, { light: '#f3ede1', dark: '#d8cdb9', boards: 5, figure: 0.7 }),
  wood6: () => wood(76, { light: '#4a4240', dark: '#221d1c', boards: 5 }),
  wood7: () => wood(77, { light: '#b9b4aa', dark: '#7b766d', boards: 4, figure: 1.2 }),
  wood8: () => wood(78, { light: '#c98f4e', dark: '#8b5524', boards: 8, figure: 0.9, upright: true }),
  wood9: () => wood(79, { light: '#8fb3bd', dark: '#5d8590', boards: 5, figure: 0.8, upright: true }),
  wood10: () => wood(80, { light: '#a97c50', dark: '#5f3d22', boards: 2, figure: 1.3 }),
};
