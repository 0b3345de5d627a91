/** Paints what one sees from a balloon, by the direction in which one looks: sky, clouds and hills, or a lake below. */
import { bumps, type Tile } from '../surfaces/noise.ts';
import { lit, mix, rgb, smooth, type TextureColor } from '../surfaces/surface.ts';

/** Of length 1; y points up. */
export type SkyDirection = readonly [x: number, y: number, z: number];
type Panorama = (direction: SkyDirection) => TextureColor;

export interface Landscape {
  readonly seed: number;
  /** The sky from above down to the hills. */
  readonly high: string;
  readonly low: string;
  readonly sun: { readonly color: string; readonly height: number; readonly towards: number };
  readonly clouds: {
    readonly light: string;
    readonly shade: string;
    /** From -1 (none) to 1. */
    readonly cover: number;
  };
  /** From the nearest hill to the farthest. */
  readonly hills: readonly string[];
  /** The far shore lies on a lake. */
  readonly isLake?: boolean;
}

/** Far larger than what is looked at, so that nothing repeats. */
const FIELD: Tile = { width: 64, height: 64 };
const MIDDLE = 32;

/** Everything ends in haze at the horizon. */
const HAZE = 0.035;
/** Half of the width of an edge that shows no steps. */
const SOFT = 0.003;
/** The horizon lies so far below the middle of the view that a map has the sky behind it. */
const DROP = 0.27;

export function landscape({ seed, high, low, sun, clouds, hills, isLake = false }: Landscape): Panorama {
  const [top, bottom, glow] = [rgb(high), rgb(low), rgb(sun.color)];
  const [light, shade] = [rgb(clouds.light), rgb(clouds.shade)];
  const mass = bumps(FIELD, seed, 64, 64, 6);
  const bend = bumps(FIELD, seed + 1, 32, 32, 2);
  const ripples = bumps(FIELD, seed + 2, 64, 64, 3);
  const ranges = hills.map((color, i) => ({
    color: rgb(color),
    line: bumps(FIELD, seed + 10 + i, 64, 64, 5),
    height: 0.012 + 0.028 * i,
  }));
  const around = Math.sqrt(1 - sun.height ** 2);
  const sunAt: SkyDirection = [around * Math.sin(sun.towards), sun.height, -around * Math.cos(sun.towards)];

  const skyAt = ([x, y, z]: SkyDirection): TextureColor => {
    let color = mix(bottom, top, Math.max(0, y) ** 0.55);
    const near = Math.max(0, x * sunAt[0] + y * sunAt[1] + z * sunAt[2]);
    color = mix(color, glow, 0.55 * near ** 12 + 0.45 * near ** 400);
    if (y < HAZE) return color;
    // Clouds lie on a ceiling, which comes down towards the horizon.
    const [u, v] = [MIDDLE + (1.7 * x) / (y + 0.12), MIDDLE + (1.7 * z) / (y + 0.12)];
    const shift = 0.9 * bend(u, v);
    const here = mass(u + shift, v + shift);
    const covered = smooth(-0.4 * clouds.cover, 0.3 - 0.4 * clouds.cover, here) * smooth(HAZE, 0.22, y);
    if (covered === 0) return color;
    const thick = smooth(0, 0.5, mass(u + shift + 0.08 * sunAt[0], v + shift + 0.08 * sunAt[2]) + 0.1);
    return mix(color, mix(mix(light, glow, 0.25 * near), shade, thick), 0.9 * covered);
  };

  const groundAt = ([x, y, z]: SkyDirection, color: TextureColor): TextureColor => {
    const fields = mass(MIDDLE + (0.7 * x) / (0.05 - y), MIDDLE + (0.7 * z) / (0.05 - y));
    return lit(color, (0.35 * fields - 0.1) * smooth(0, -0.3, y));
  };

  const lakeAt = ([x, y, z]: SkyDirection): TextureColor => {
    const wave = 0.05 * ripples(MIDDLE + (0.8 * x) / (0.02 - y), MIDDLE + (2 * z) / (0.02 - y));
    const mirrored = skyAt([x, Math.min(1, Math.max(0, wave - y)), z]);
    return lit(mix(mirrored, top, 0.25 + 0.35 * smooth(0, -0.8, y)), wave - 0.08);
  };

  return (direction) => {
    const lifted: SkyDirection = [direction[0], direction[1] + DROP, direction[2]];
    const length = Math.hypot(...lifted);
    const [x, y, z] = [lifted[0] / length, lifted[1] / length, lifted[2] / length];
    const wet = isLake ? smooth(SOFT, -SOFT, y) : 0;
    if (wet === 1) return lakeAt([x, y, z]);
    // No hill is that high.
    if (y > 0.25) return skyAt([x, y, z]);
    const level = Math.hypot(x, z);
    const [u, v] = [MIDDLE + (4 * x) / level, MIDDLE + (4 * z) / level];
    // From the farthest to the nearest.
    const land = ranges.reduceRight(
      (behind: TextureColor, { color, line, height }, i) => {
        const edge = height * (1 + 0.9 * line(u, v));
        const covered = smooth(edge + SOFT, edge - SOFT, y);
        if (covered === 0) return behind;
        // Farther hills take the colour of the air.
        const far = mix(color, bottom, 0.18 + (0.62 * i) / ranges.length);
        const hill = i > 0 ? far : groundAt([x, y, z], mix(far, color, smooth(0, -0.3, y)));
        return mix(behind, hill, covered);
      },
      skyAt([x, y, z]),
    );
    return wet > 0 ? mix(land, lakeAt([x, y, z]), wet) : land;
  };
}
