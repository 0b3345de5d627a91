/** Denim and other fabrics. */
import { bumps, grain, type NoiseField, type Tile } from './noise.ts';
import { lit, mix, rgb, smooth, type Texture, type TextureColor } from './surface.ts';

/**
 * The seam stays invisible only while every repeat used below divides 640, such as the 160 of a
 * tartan or the 320 between two denim seams.
 */
const TILE: Tile = { width: 640, height: 640 };
/**
 * Share for fine threads: the thumbnail shows 0.28 * 640, about 179 pixels, of the tile.
 */
const CLOSE = 0.28;

/** Slanted threads, worn lighter in places; a seam is a pair of stitched lines. */
function denim(seed: number, hex: string, worn: number, seam = false): Texture {
  const wash = bumps(TILE, seed, 3, 3, 4);
  const slubs = bumps(TILE, seed + 1, 160, 10, 2);
  const dust = grain(TILE, seed + 2);
  const color = rgb(hex);
  const pale = mix(color, [236, 240, 245], 0.62);
  return {
    ...TILE,
    closeUp: seam ? 0.5 : CLOSE,
    paint: (x, y) => {
      // The diagonal repeats every 8 pixels across and every 4 down, so the threads lean steeply
      // to one side.
      const twill = ((x + y * 2) % 8) / 8;
      // White peaks where one thread meets the next. At x = 3, y = 2, twill is 7 / 8, its distance
      // from the middle doubled is 0.75, and white comes to about 0.26 of at most 0.45.
      const white = smooth(0.5, 0.95, Math.abs(twill - 0.5) * 2) * 0.45;
      const fade = smooth(-0.3, 0.6, wash(x, y)) * worn;
      const cloth = lit(mix(color, pale, white * 0.6 + fade + slubs(x, y) * 0.16), dust(x, y) * 0.07);
      if (!seam) return cloth;
      // Distance to the nearer of two stitch lines, at 150 and 170 in each 320 rows. With the
      // crease at 140, a tile has two seams; the wider thumbnail of seamed denim, rows 160 to 480,
      // takes in the crease at 460.
      const dy = Math.min(Math.abs((y % 320) - 150), Math.abs((y % 320) - 170));
      const ridge = Math.abs((y % 320) - 140);
      // Stitches are 11 pixels long with gaps of 5. The thread is lightest along its middle and
      // darkens towards its sides, which makes it look round.
      if (dy < 2.6 && x % 16 < 11) return lit(rgb('#d99a3d'), 0.2 - dy * 0.16);
      // The bounds are reversed, so the crease is darkest at its centre and gone 3 pixels away.
      // Cloth close to a stitch line, also in the gaps, is pressed down by a slight shadow.
      return lit(cloth, -0.4 * smooth(3, 0, ridge) - (dy < 4 ? 0.12 : 0));
    },
  };
}

type Weave = (color: TextureColor, x: number, y: number) => TextureColor;

/** A plain weave laid over a pattern's colours. */
function woven(seed: number, depth = 1): Weave {
  // The same noise with its two frequencies swapped, so that the threads of one set run across
  // those of the other.
  const [warp, weft] = [bumps(TILE, seed, 160, 6, 2), bumps(TILE, seed + 1, 6, 160, 2)];
  return (color, x, y) => {
    // A chequerboard of cells of 4 by 4 tells which set of threads lies on top; the upper one is
    // also a little lighter.
    const over = (Math.floor(x / 4) + Math.floor(y / 4)) % 2 === 0;
    return lit(color, ((over ? warp(x, y) : weft(x, y)) * 0.26 + (over ? 0.04 : -0.05)) * depth);
  };
}

function pattern(seed: number, colorAt: (x: number, y: number) => TextureColor, closeUp = 0.5): Texture {
  // Made once for the texture and not in paint, which would set up the noise again for each pixel.
  const weave = woven(seed);
  return { ...TILE, closeUp, paint: (x, y) => weave(colorAt(x, y), x, y) };
}

function linen(seed: number, hex: string): Texture {
  const color = rgb(hex);
  const weave = woven(seed, 2);
  return { ...TILE, closeUp: CLOSE, paint: (x, y) => weave(color, x, y) };
}

/** Two sets of bands that cross and darken each other. */
const gingham = (seed: number, hex: string, size = 40) => {
  const [ground, color] = [rgb('#faf8f3'), rgb(hex)];
  // The two shares add up to 0, 0.5 or 1, which gives the three shades. With a size of 40, (10,
  // 10) has the full colour, (10, 50) half of it and (50, 50) the ground.
  const band = (value: number) => (Math.floor(value / size) % 2 === 0 ? 0.5 : 0);
  return pattern(seed, (x, y) => mix(ground, color, band(x) + band(y)));
};

/** A tartan: bands of several colours cross, and slanted threads mix them. */
const tartan = (
  seed: number,
  ground: string,
  bands: readonly [from: number, to: number, color: string][],
) => {
  const base = rgb(ground);
  const colors = bands.map(([from, to, color]) => [from, to, rgb(color)] as const);
  // A band includes its start but not its end, and the first match wins; between bands the ground
  // shows.
  const at = (value: number) =>
    colors.find(([from, to]) => value % 160 >= from && value % 160 < to)?.[2] ?? base;
  // Threads of 4 pixels alternate between the column's and the row's colour. In fabric8, (30, 70)
  // has 100 % 8 = 4 and so takes the row's colour, the ground, though its column lies in a green
  // band.
  return pattern(seed, (x, y) => ((x + y) % 8 < 4 ? at(x) : at(y)), 0.5);
};

const stripes = (seed: number, colors: readonly string[], width: number) => {
  const bands = colors.map(rgb);
  // Only x counts, so the stripes are upright. The number of colours times the width must divide
  // 640; black appears only if the list is empty.
  return pattern(seed, (x) => bands[Math.floor(x / width) % bands.length] ?? [0, 0, 0]);
};

const dots = (seed: number, ground: string, color: string) => {
  const [back, front] = [rgb(ground), rgb(color)];
  return pattern(seed, (x, y) => {
    const row = Math.floor(y / 40);
    // Every second row is moved by half a cell. The tile has 16 rows, an even number, so the
    // stagger goes on across the seam.
    const far = Math.hypot(((x + (row % 2) * 20) % 40) - 20, (y % 40) - 20);
    return mix(front, back, smooth(8.5, 10, far));
  });
};

const herringbone = (seed: number, light: string, dark: string) => {
  const [from, to] = [rgb(light), rgb(dark)];
  return pattern(
    seed,
    (x, y) => {
      // The slant turns around every 32 pixels, which makes the zigzag.
      const slope = Math.floor(x / 32) % 2 === 0 ? x : -x;
      // Adding 6400 keeps the remainder from going negative where the slope is -x, and as a
      // multiple of 16 it moves nothing. At (40, 0), 6360 % 16 = 8 gives 0, the middle of a light
      // thread.
      return mix(from, to, smooth(0.35, 0.65, Math.abs((((slope + y + 6400) % 16) / 16) * 2 - 1)));
    },
    0.4,
  );
};

/** Rows of knitted loops, each a pair of leaning ovals. */
function knit(seed: number, hex: string): Texture {
  const wool = bumps(TILE, seed, 80, 80, 2);
  const color = rgb(hex);
  return {
    ...TILE,
    closeUp: 0.35,
    paint: (x, y) => {
      const dx = (x % 20) - 10;
      // Rows of 16 pixels that rise on both sides of the column's middle, so each pair of ovals
      // forms a V.
      const lean = (y + Math.abs(dx) * 0.9) % 16;
      const side = Math.abs(Math.abs(dx) - 5) / 5;
      // Is 1 in the middle of an oval, 5 pixels from the column's centre line, and falls to 0 at
      // its borders. The light thus runs from -0.34 in the gaps to 0.16 on top, before the wool's
      // noise.
      const round = (1 - side ** 2) * Math.sin((lean / 16) * Math.PI);
      return lit(color, round * 0.5 - 0.34 + wool(x, y) * 0.14);
    },
  };
}

function felt(seed: number, hex: string): Texture {
  const [clouds, hairs]: NoiseField[] = [bumps(TILE, seed, 5, 5, 4), bumps(TILE, seed + 1, 90, 90, 3)];
  const color = rgb(hex);
  return {
    ...TILE,
    closeUp: 0.5,
    paint: (x, y) => lit(color, (clouds?.(x, y) ?? 0) * 0.12 + (hairs?.(x, y) ?? 0) * 0.2),
  };
}

export const TEXTILES: Record<string, () => Texture> = {
  denim1: () => denim(101, '#2b4468', 0.1),
  denim2: () => denim(102, '#3b5f8c', 0.25),
  denim3: () => denim(103, '#5f86b3', 0.35),
  denim4: () => denim(104, '#34527c', 0.2, true),
  denim5: () => denim(105, '#8fb0cf', 0.4),
  denim6: () => denim(106, '#23262d', 0.12),
  denim7: () => denim(107, '#5d6570', 0.3),
  denim8: () => denim(108, '#22385a', 0.1, true),
  denim9: () => denim(109, '#b29a74', 0.2),
  denim10: () => denim(110, '#6b7a56', 0.2),
  denim11: () => denim(111, '#8a3f3c', 0.2),
  denim12: () => denim(112, '#6a93bd', 0.45, true),
  fabric1: () => linen(121, '#efe8da'),
  fabric2: () => linen(122, '#c9b592'),
  fabric3: () => linen(123, '#93a89a'),
  fabric4: () => linen(124, '#53647a'),
  fabric5: () => gingham(125, '#c93c3f'),
  fabric6: () => gingham(126, '#3f74b5'),
  fabric7: () => gingham(127, '#4f9467', 20),
  fabric8: () =>
    tartan(128, '#a52a2e', [
      [20, 44, '#1f3a2e'],
      [60, 64, '#f0d27a'],
      [84, 108, '#1f3a2e'],
      [140, 144, '#f4f1ea'],
    ]),
  fabric9: () =>
    tartan(129, '#24476b', [
      [16, 48, '#1d5a48'],
      [72, 76, '#e8e4d8'],
      [96, 128, '#15283f'],
    ]),
  fabric10: () =>
    tartan(130, '#d9cbb0', [
      [24, 40, '#2c2a29'],
      [48, 64, '#2c2a29'],
      [116, 122, '#b33a34'],
    ]),
  fabric11: () =>
    tartan(131, '#4d6a4f', [
      [24, 56, '#2e4231'],
      [88, 92, '#e2b54f'],
      [120, 140, '#2e4231'],
    ]),
  fabric12: () => stripes(132, ['#f7f4ec', '#3f6187'], 40),
  fabric13: () => stripes(133, ['#e46f61', '#f4c95d', '#f7f2e7', '#4f9d8f'], 40),
  fabric14: () => dots(134, '#2f4c70', '#f5f2ea'),
  fabric15: () => dots(135, '#f7e3df', '#d6585f'),
  fabric16: () => herringbone(136, '#c5c1b8', '#55565b'),
  fabric17: () => herringbone(137, '#cbb08a', '#6e5135'),
  fabric18: () => knit(138, '#e9dfcb'),
  fabric19: () => knit(139, '#a83e43'),
  fabric20: () => felt(140, '#3d7a5c'),
};
