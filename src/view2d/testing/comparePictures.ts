/** Differences up to this don't count, of 255: drawing a transparent surface over another one rounds colours at edges. */
const ROUNDING = 10;

/**
 * Counts the pixels whose colour isn't between the darkest and the lightest neighbours of the same place in the other picture.
 * An exact comparison would fail: the browser draws the edge of the same line a little lighter or darker at another place, and
 * where the line is cut off.
 */
export function wrongPixels(a: HTMLCanvasElement, b: HTMLCanvasElement): number {
  const { width, height } = a;
  const [one, other] = [dataOf(a), dataOf(b)];
  let wrong = 0;
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x;
      if (one[at] === other[at]) continue;
      if (!isNear(one, other, at, width) || !isNear(other, one, at, width)) wrong += 1;
    }
  }
  return wrong;
}

function dataOf(canvas: HTMLCanvasElement): Uint32Array {
  const data = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data;
  return new Uint32Array(data?.buffer ?? new ArrayBuffer(0));
}

function isNear(of: Uint32Array, among: Uint32Array, at: number, width: number): boolean {
  const color = of[at] ?? 0;
  for (let shift = 0; shift < 32; shift += 8) {
    const value = (color >>> shift) & 255;
    let [least, most] = [255, 0];
    for (let row = -width; row <= width; row += width) {
      for (let column = -1; column <= 1; column++) {
        const other = ((among[at + row + column] ?? 0) >>> shift) & 255;
        least = Math.min(least, other);
        most = Math.max(most, other);
      }
    }
    if (value < least - ROUNDING || value > most + ROUNDING) return false;
  }
  return true;
}
