import type { Rect } from '../../foundation/geometry/rect.ts';

/** The smaller copies of each picture, each half as large as the one before. */
const copies = new WeakMap<HTMLImageElement, HTMLCanvasElement[]>();

/**
 * Draws a part of a picture in browsers without `imageSmoothingQuality`. Pictures that are scaled down a lot look jagged there,
 * so this draws the smallest copy that is still large enough.
 */
export function drawHalved(
  context: CanvasRenderingContext2D,
  picture: HTMLImageElement,
  part: Rect,
  place: Rect,
): void {
  const { a, b, c, d } = context.getTransform();
  const across = (Math.hypot(a, b) * place.width) / part.width;
  const down = (Math.hypot(c, d) * place.height) / part.height;
  const copy = halved(picture, Math.floor(-Math.log2(Math.max(across, down))));
  const [x, y] = copy ? [copy.width / picture.naturalWidth, copy.height / picture.naturalHeight] : [1, 1];
  context.drawImage(
    copy ?? picture,
    ...([part.x * x, part.y * y, part.width * x, part.height * y] as const),
    ...([place.x, place.y, place.width, place.height] as const),
  );
}

/** Returns the picture halved this many times; undefined if it needn't be halved at all. */
function halved(picture: HTMLImageElement, times: number): HTMLCanvasElement | undefined {
  const known = copies.get(picture) ?? [];
  copies.set(picture, known);
  let { naturalWidth: width, naturalHeight: height } = picture;
  let copy: HTMLCanvasElement | undefined;
  for (let i = 0; i < times && (width > 1 || height > 1); i++) {
    [width, height] = [Math.ceil(width / 2), Math.ceil(height / 2)];
    known[i] ??= drawnAs(copy ?? picture, width, height);
    copy = known[i];
  }
  return copy;
}

function drawnAs(source: CanvasImageSource, width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  canvas.getContext('2d')?.drawImage(source, 0, 0, width, height);
  return canvas;
}
