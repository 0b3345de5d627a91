/** Papers, artists' canvas and stained walls. */
import { bumps, grain, scattered, type Tile } from './noise.ts';
import { lit, mix, rgb, smooth, type Texture, type TextureColor } from './surface.ts';

const TILE: Tile = { width: 640, height: 640 };
const SMALL: Tile = { width: 320, height: 320 };

type Print = (x: number, y: number, color: TextureColor) => TextureColor;

/** Plain paper with soft clouds and fibres, and perhaps something printed on it. */
function paper(
  tile: Tile,
  seed: number,
  hex: string,
  rough = 1,
  print: Print = (_x, _y, color) => color,
): Texture {
  const clouds = bumps(tile, seed, 3, 3, 4);
  const fibres = bumps(tile, seed + 1, 60, 160, 2);
  const dust = grain(tile, seed + 2);
  const color = rgb(hex);
  return {
    ...tile,
    closeUp: 0.5,
    paint: (x, y) =>
      lit(print(x, y, color), (clouds(x, y) * 0.05 + fibres(x, y) * 0.035 + dust(x, y) * 0.012) * rough),
  };
}

/** Light falls on the folds of crumpled paper. */
function crumpled(seed: number, hex: string): Texture {
  const folds = [scattered(TILE, seed, 4, 4), scattered(TILE, seed + 3, 9, 9)];
  const bend = bumps(TILE, seed + 5, 5, 5, 3);
  const height = (x: number, y: number) => {
    const shift = bend(x, y) * 26;
    return folds.reduce((sum, fold, index) => sum + fold(x + shift, y - shift)[0] / (index + 1), 0);
  };
  const color = rgb(hex);
  return {
    ...TILE,
    closeUp: 0.7,
    paint: (x, y) => lit(color, (height(x + 3, y + 3) - height(x - 3, y - 3)) * 0.85 - 0.04),
  };
}

const ruled =
  (step: number, ink: string, across = false): Print =>
  (x, y, color) => {
    const onLine = y % step < 1.6 || (across && x % step < 1.6);
    return onLine ? mix(color, rgb(ink), 0.55) : color;
  };

const dotted: Print = (x, y, color) => {
  const far = Math.hypot((x % 32) - 16, (y % 32) - 16);
  return mix(color, rgb('#8b97a8'), 0.75 * (1 - smooth(1.6, 2.8, far)));
};

const blueprint: Print = (x, y, color) => {
  const strong = x % 128 < 2 || y % 128 < 2;
  const weak = x % 32 < 1.2 || y % 32 < 1.2;
  return strong ? mix(color, [255, 255, 255], 0.42) : weak ? mix(color, [255, 255, 255], 0.18) : color;
};

/** Threads that run over and under each other. */
function canvas(seed: number, hex: string): Texture {
  const [warp, weft] = [bumps(TILE, seed, 160, 8, 2), bumps(TILE, seed + 1, 8, 160, 2)];
  const color = rgb(hex);
  const pitch = 8;
  return {
    ...TILE,
    closeUp: 0.2,
    paint: (x, y) => {
      const over = (Math.floor(x / pitch) + Math.floor(y / pitch)) % 2 === 0;
      const [along, side] = over ? [y, x] : [x, y];
      const round = Math.sin(((side % pitch) / pitch) * Math.PI);
      const hump = Math.sin(((along % pitch) / pitch) * Math.PI);
      return lit(color, (round * hump - 0.62) * 0.32 + (over ? warp(x, y) : weft(x, y)) * 0.12);
    },
  };
}

/** Old paint: patches of three colours, worn and stained. */
function grunge(seed: number, dark: string, middle: string, light: string): Texture {
  const bend = bumps(TILE, seed, 3, 3, 3);
  const patches = bumps(TILE, seed + 1, 3, 3, 6);
  const wear = bumps(TILE, seed + 2, 10, 10, 5);
  const dust = grain(TILE, seed + 3);
  const colors = [dark, middle, light].map(rgb) as [TextureColor, TextureColor, TextureColor];
  return {
    ...TILE,
    paint: (x, y) => {
      const shift = bend(x, y) * 70;
      const tone = patches(x + shift, y + shift);
      const worn = smooth(0.16, 0.3, wear(x, y));
      const color = mix(
        mix(colors[0], colors[1], smooth(-0.35, 0.12, tone)),
        colors[2],
        smooth(0, 0.45, tone) * 0.8,
      );
      return lit(mix(color, colors[2], worn * 0.5), dust(x, y) * 0.05);
    },
  };
}

export const PAPERS: Record<string, () => Texture> = {
  paper1: () => paper(SMALL, 11, '#fbfaf6'),
  paper2: () => paper(SMALL, 12, '#f7f0df'),
  paper3: () => paper(SMALL, 13, '#f3ead8', 1.4),
  paper4: () => paper(SMALL, 14, '#f6e9e6'),
  paper5: () => paper(SMALL, 15, '#e8f1ea'),
  paper6: () => paper(SMALL, 16, '#e6eef5'),
  'canvas-1': () => canvas(21, '#f3efe6'),
  'canvas-2': () => canvas(22, '#d9c7a4'),
  'canvas-3': () => canvas(23, '#9aa5b0'),
  'canvas-4': () => canvas(24, '#4a5360'),
  grunge1: () => grunge(31, '#a89c88', '#cdbfa5', '#eee4cf'),
  grunge2: () => grunge(32, '#4c5c66', '#718690', '#a9bcc2'),
  grunge3: () => grunge(33, '#5e3326', '#99573b', '#cf9469'),
  grunge4: () => grunge(34, '#33423c', '#54695c', '#8fa28b'),
  grunge5: () => grunge(35, '#26282e', '#40444d', '#6f747e'),
  'paper-1': () => crumpled(41, '#f2f0eb'),
  'paper-2': () => paper(TILE, 42, '#fdfcf7', 0.6, ruled(32, '#6fa3d8')),
  'paper-3': () => paper(TILE, 43, '#fcfcf9', 0.6, ruled(32, '#8fb9a8', true)),
  'paper-4': () => paper(TILE, 44, '#fbfaf7', 0.6, dotted),
  'paper-5': () => paper(TILE, 45, '#c69c6d', 2.6),
  'paper-6': () => grunge(46, '#c9a873', '#e3cb9b', '#f2e3c0'),
  'paper-7': () => grunge(47, '#a9cbe0', '#d6e8ef', '#f6f8f6'),
  'paper-8': () => paper(TILE, 48, '#d5d3cd', 2.4),
  'paper-9': () => paper(TILE, 49, '#24558f', 1, blueprint),
  'paper-10': () => crumpled(50, '#d7b98e'),
};
