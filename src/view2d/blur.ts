/**
 * Blurs a canvas, about as much as a Gaussian blur with this radius in surface pixels. Scales it down and up again in several
 * steps, which is much faster than working on pixels, and allowed whatever pictures the canvas shows.
 */
export function blur(context: CanvasRenderingContext2D, radius: number): void {
  const { canvas } = context;
  const copies: HTMLCanvasElement[] = [canvas];
  for (let size = 2; size <= radius; size *= 2) {
    const copy = document.createElement('canvas');
    copy.width = Math.max(1, Math.round(canvas.width / size));
    copy.height = Math.max(1, Math.round(canvas.height / size));
    copies.push(copy);
  }
  const draw = (from: HTMLCanvasElement, to: HTMLCanvasElement) => {
    const target = to.getContext('2d');
    if (!target) return;
    target.imageSmoothingQuality = 'high';
    target.setTransform(1, 0, 0, 1, 0, 0);
    target.drawImage(from, 0, 0, to.width, to.height);
  };
  copies.forEach((copy, i) => {
    const larger = copies[i - 1];
    if (larger) draw(larger, copy);
  });
  copies.reverse().forEach((copy, i) => {
    const smaller = copies[i - 1];
    if (smaller) draw(smaller, copy);
  });
}
