/** Makes smaller copies of pictures, since photos are far larger than a map needs. */

import { canReadCanvas, UnreadableCanvas } from './canvasReading.ts';
import { MAX_PICTURE_BYTES } from './sizeLimits.ts';

const QUALITY = 0.85;
/** What one byte of a JPEG usually holds. */
const PIXELS_PER_BYTE = 8;
const MIN_EDGE = 16;
/** The largest canvas that phones can draw on. */
export const MAX_PIXELS = 4096 * 4096;
/** The types that the hosting service stores. Pictures of other types are always converted. */
const KEPT = /^(image\/(png|jpeg))?$/;

/** Returns undefined for a file that is no picture. */
export async function readPicture(file: Blob): Promise<HTMLImageElement | undefined> {
  const picture = new Image();
  const address = URL.createObjectURL(file);
  picture.src = address;
  try {
    await picture.decode();
    return picture;
  } catch {
    return undefined;
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** Pictures with transparent parts need the type "image/png", as JPEG files have none. */
export function encodePicture(canvas: HTMLCanvasElement, type: string): Promise<Blob | undefined> {
  return new Promise((resolve) => canvas.toBlob((blob) => resolve(blob ?? undefined), type, QUALITY));
}

function draw(picture: HTMLImageElement, scale: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.floor(picture.naturalWidth * scale));
  canvas.height = Math.max(1, Math.floor(picture.naturalHeight * scale));
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('The browser has no memory for this picture');
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** How opaque each pixel is, from 0 to 255. Reads a small copy, in which transparent parts can still be found. */
function opacities(picture: HTMLImageElement): Uint8ClampedArray {
  const edge = Math.max(picture.naturalWidth, picture.naturalHeight);
  const canvas = draw(picture, Math.min(1, 256 / edge));
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data;
  return pixels?.filter((_, at) => at % 4 === 3) ?? new Uint8ClampedArray();
}

/**
 * The picture of a file in at most so many bytes, usually what the service keeps: the file itself if possible, else the largest
 * copy that fits. Returns undefined for a file that is no picture, or was cut off before anything can be seen. Throws
 * `UnreadableCanvas` if a copy is needed, but the browser does not allow any.
 */
export async function smallerPicture(file: Blob, mostBytes = MAX_PICTURE_BYTES): Promise<Blob | undefined> {
  const picture = await readPicture(file);
  if (!picture) return undefined;
  const fits = file.size <= mostBytes && KEPT.test(file.type);
  if (!canReadCanvas()) {
    if (fits) return file;
    throw new UnreadableCanvas();
  }
  const seen = opacities(picture);
  if (!seen.some((opacity) => opacity > 0)) return undefined;
  if (fits) return file;
  const isTransparent = seen.some((opacity) => opacity < 255);
  const type = file.type !== 'image/jpeg' && isTransparent ? 'image/png' : 'image/jpeg';
  const edge = Math.min(picture.naturalWidth, picture.naturalHeight);
  const pixels = picture.naturalWidth * picture.naturalHeight;
  let scale = Math.min(1, Math.sqrt(Math.min(mostBytes * PIXELS_PER_BYTE, MAX_PIXELS) / pixels));
  for (;;) {
    const copy = await encodePicture(draw(picture, scale), type);
    if (!copy || copy.size <= mostBytes) return copy;
    if (edge * scale < MIN_EDGE) return undefined;
    scale *= Math.min(0.9, Math.sqrt(mostBytes / copy.size));
  }
}
