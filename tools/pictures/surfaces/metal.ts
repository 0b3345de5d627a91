/** Brushed, pressed, perforated and rusty metal. */
import { bumps, grain, type Tile } from './noise.ts';
import { lit, mix, rgb, smooth, type Texture, type TextureColor } from './surface.ts';

const TILE: Tile = { width: 640, height: 640 };
const TURN = 2 * Math.PI;

/** Fine scratches in one direction, and a soft gleam across them. */
function brushed(seed: number, hex: string, upright = false): Texture {
  const scratches = bumps(TILE, seed, 3, 320, 1);
  const strokes = bumps(TILE, seed + 1, 2, 90, 3);
  const color = rgb(hex);
  const paint = (x: number, y: number): TextureColor => {
    const gleam = Math.cos((x / TILE.width) * TURN) * 0.08 + Math.cos((x / TILE.width) * TURN * 2 + 1) * 0.04;
    return lit(color, gleam + scratches(x, y) * 0.14 + strokes(x, y) * 0.16);
  };
  return { ...TILE, closeUp: 0.5, paint: upright ? (x, y) => paint(y, x) : paint };
}

type Relief = (x: number, y: number) => number;

/** A pressed sheet: light falls from the upper left on its heights. */
function pressed(seed: number, hex: string, relief: Relief, strength = 0.2): Texture {
  const stain = bumps(TILE, seed, 4, 4, 4);
  const dust = grain(TILE, seed + 1);
  const color = rgb(hex);
  return {
    ...TILE,
    closeUp: 0.5,
    paint: (x, y) => {
      const light = (relief(x + 1.3, y + 0.5) - relief(x - 1.3, y - 0.5)) * strength;
      return lit(color, light + stain(x, y) * 0.1 + dust(x, y) * 0.025);
    },
  };
}

/** Slanted bars that change their direction from one place to the next. */
const treadPlate: Relief = (x, y) => {
  const [column, row] = [Math.floor(x / 64), Math.floor(y / 64)];
  const [dx, dy] = [(x % 64) - 32, (y % 64) - 32];
  const turn = (column + row) % 2 === 0 ? 1 : -1;
  const along = (dx + dy * turn) * Math.SQRT1_2;
  const aside = (dx - dy * turn) * Math.SQRT1_2;
  return 9 * smooth(1, 0.55, Math.hypot(along / 26, aside / 7.5));
};

const corrugated: Relief = (x) => 13 * Math.sin((x / 64) * TURN);

/** Panels with a rivet in each corner. */
const riveted: Relief = (x, y) => {
  const [dx, dy] = [x % 320, y % 320];
  const edge = Math.min(dx, 320 - dx, dy, 320 - dy);
  const rivet = Math.hypot(Math.min(dx, 320 - dx) - 24, Math.min(dy, 320 - dy) - 24);
  return -7 * smooth(3, 0, edge) + 8 * smooth(11, 5, rivet);
};

const knurled: Relief = (x, y) => {
  const [a, b] = [((x + y) / 32) % 1, ((x - y + 6400) / 32) % 1];
  return 11 * (Math.abs(a - 0.5) + Math.abs(b - 0.5));
};

/** Holes through a sheet, with a dark ground below. */
function perforated(seed: number, hex: string, hole: (x: number, y: number) => number): Texture {
  const sheet = brushed(seed, hex);
  return {
    ...sheet,
    paint: (x, y) => {
      const depth = hole(x, y);
      const rim = (hole(x - 1.5, y - 1.5) - hole(x + 1.5, y + 1.5)) * 0.022;
      return mix(lit(sheet.paint(x, y), rim), lit([30, 33, 38], -rim * 3), smooth(-0.7, 0.7, depth));
    },
  };
}

const roundHoles = (x: number, y: number) => {
  const row = Math.floor(y / 32);
  return 9.5 - Math.hypot(((x + (row % 2) * 20) % 40) - 20, (y % 32) - 16);
};

const slots = (x: number, y: number) => {
  const column = Math.floor(x / 32);
  const dy = Math.max(0, Math.abs(((y + (column % 2) * 40) % 80) - 40) - 20);
  return 7 - Math.hypot((x % 32) - 16, dy);
};

function rusty(seed: number): Texture {
  const patches = bumps(TILE, seed, 3, 3, 6);
  const spots = bumps(TILE, seed + 1, 20, 20, 4);
  const steel = brushed(seed + 2, '#7d858c');
  const [dark, light] = [rgb('#5c2c17'), rgb('#b9652c')];
  return {
    ...TILE,
    paint: (x, y) => {
      const rust = mix(dark, light, smooth(-0.4, 0.45, spots(x, y)));
      return mix(steel.paint(x, y), rust, smooth(-0.16, 0.06, patches(x, y) + spots(x, y) * 0.16));
    },
  };
}

/** Wires woven over and under each other. */
const mesh: Relief = (x, y) => {
  const over = (Math.floor(x / 20) + Math.floor(y / 20)) % 2 === 0;
  const side = over ? x % 20 : y % 20;
  const along = over ? y % 20 : x % 20;
  return 9 * Math.sin((side / 20) * Math.PI) * (0.45 + 0.55 * Math.sin((along / 20) * Math.PI));
};

export const METALS: Record<string, () => Texture> = {
  '1': () => brushed(81, '#c3c9cf'),
  '2': () => brushed(82, '#8d969f', true),
  '3': () => brushed(83, '#4b525b'),
  '4': () => brushed(84, '#d6b15e'),
  '5': () => brushed(85, '#c07a52', true),
  '6': () => brushed(86, '#8b6a44'),
  '7': () => brushed(87, '#7f9bb5', true),
  '8': () => brushed(88, '#d8a79b'),
  '9': () => brushed(89, '#6f8f80', true),
  '10': () => brushed(90, '#2e3238'),
  metal1: () => pressed(91, '#a7afb7', treadPlate, 0.16),
  metal2: () => perforated(92, '#b8bfc6', roundHoles),
  metal3: () => perforated(93, '#8f9aa5', slots),
  metal4: () => pressed(94, '#b4bbc2', corrugated, 0.06),
  metal5: () => pressed(95, '#8c97a3', riveted, 0.16),
  metal6: () => rusty(96),
  metal7: () => pressed(97, '#5b646e', knurled, 0.24),
  metal8: () => pressed(98, '#c9a45c', treadPlate, 0.16),
  metal9: () => pressed(99, '#9aa2aa', mesh, 0.2),
};
