/** Turns markup and painted surfaces into picture files. */
import { Resvg } from '@resvg/resvg-js';
import { encodeJpeg } from './jpeg.ts';
import { encodePng } from './png.ts';
import { paintSurface, type Texture, thumbnailOf } from './surfaces/surface.ts';

/**
 * The height follows from the drawing's proportions. System fonts stay off so that the result does
 * not depend on the machine; words therefore have to come as paths.
 */
const drawn = (svg: string, width: number) =>
  new Resvg(svg, { fitTo: { mode: 'width', value: width }, font: { loadSystemFonts: false } }).render();

/**
 * Resvg writes this file itself, because encodePng stores no alpha and would lose a transparent
 * ground.
 */
export const drawPng = (svg: string, width: number): Buffer => drawn(svg, width).asPng();

export function drawJpeg(svg: string, width: number): Buffer {
  const { pixels, height } = drawn(svg, width);
  return encodeJpeg(pixels, width, height);
}

/** A square piece from the middle of a drawing, `piece` of its units wide. */
export function drawPiece(svg: string, piece: number, size: number): Buffer {
  // The drawing has to give its width and height side by side as whole numbers, and the first such
  // pair counts.
  const [, width = '0', height = '0'] = /width="(\d+)" height="(\d+)"/.exec(svg) ?? [];
  const scale = size / piece;
  const left = Math.round(((Number(width) - piece) / 2) * scale);
  const top = Math.round(((Number(height) - piece) / 2) * scale);
  // The whole drawing is rendered and then cut. For 960 by 640, a piece of 320 and a size of 160,
  // the scale is 0.5, the rendered width 480, and the cut starts at 160, 80.
  const { pixels, width: stride } = drawn(svg, Math.round(Number(width) * scale));
  const data = new Uint8ClampedArray(size * size * 4);
  for (let y = 0; y < size; y++) {
    const start = ((y + top) * stride + left) * 4;
    data.set(pixels.subarray(start, start + size * 4), y * size * 4);
  }
  return encodePng({ width: size, height: size, data });
}

export function paintFile(surface: Texture, jpeg: boolean): Buffer {
  const pixels = paintSurface(surface);
  return jpeg ? encodeJpeg(pixels.data, pixels.width, pixels.height) : encodePng(pixels);
}

export const paintThumbnail = (surface: Texture, size: number) => encodePng(thumbnailOf(surface, size));
