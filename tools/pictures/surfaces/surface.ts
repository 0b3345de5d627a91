/** Surfaces are painted pixel by pixel: a painter tells the colour of each point of a tile. */
import type { Tile } from './noise.ts';

export type TextureColor = readonly [red: number, green: number, blue: number];

export interface Texture extends Tile {
  readonly paint: (x: number, y: number) => TextureColor;
  /** The share of the tile that its thumbnail shows; fine textures need a close look. */
  readonly closeUp?: number;
}

export const rgb = (hex: string): TextureColor => [
  Number.parseInt(hex.slice(1, 3), 16),
  Number.parseInt(hex.slice(3, 5), 16),
  Number.parseInt(hex.slice(5, 7), 16),
];

export const mix = (a: TextureColor, b: TextureColor, share: number): TextureColor => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
  a[2] + (b[2] - a[2]) * share,
];

/** Lighter above 0, darker below; 1 doubles the light. */
export const lit = (color: TextureColor, light: number): TextureColor => [
  color[0] * (1 + light),
  color[1] * (1 + light),
  color[2] * (1 + light),
];

export const smooth = (from: number, to: number, value: number) => {
  const t = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return t * t * (3 - 2 * t);
};

export interface Pixels extends Tile {
  readonly data: Uint8ClampedArray;
}

export function paintSurface({ width, height, paint }: Texture): Pixels {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const [red, green, blue] = paint(x, y);
      data[at++] = red;
      data[at++] = green;
      data[at++] = blue;
      data[at++] = 255;
    }
  }
  return { width, height, data };
}

/** A square picture of the surface's middle, each pixel the mean of nine points. */
export function thumbnailOf({ width, height, paint, closeUp = 1 }: Texture, size: number): Pixels {
  const side = Math.min(width, height) * closeUp;
  const step = side / size / 3;
  const [left, top] = [(width - side) / 2, (height - side) / 2];
  return paintSurface({
    width: size,
    height: size,
    paint: (x, y) => {
      const sum = [0, 0, 0] as [number, number, number];
      for (let part = 0; part < 9; part++) {
        const px = left + (x * 3 + (part % 3)) * step;
        const py = top + (y * 3 + Math.floor(part / 3)) * step;
        const color = paint(px, py);
        for (let channel = 0; channel < 3; channel++) {
          sum[channel as 0] += Math.min(255, Math.max(0, color[channel as 0]));
        }
      }
      return [sum[0] / 9, sum[1] / 9, sum[2] / 9];
    },
  });
}
