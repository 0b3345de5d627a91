import { Point } from '../foundation/geometry/point.ts';

/** The box that one line of text covers, for text drawn at a point and turned about it. */
export const TextRect = {
  /**
   * The corners of the box, with the first again at the end. `align` and `baseline` are those the text is
   * drawn with on the canvas; other values count as "center" and "middle".
   */
  create(
    anchor: Point,
    angle: number,
    align: string,
    baseline: string,
    width: number,
    height: number,
  ): Point[] {
    const [left, right] = extent(align, width);
    const [top, bottom] = rows(baseline, height);
    const corner = (x: number, y: number) => anchor.plus(TextRect.vectorPlusAngle(x, y, angle));
    return [
      corner(left, top),
      corner(right, top),
      corner(right, bottom),
      corner(left, bottom),
      corner(left, top),
    ];
  },

  /** The offset, turned by the angle. */
  vectorPlusAngle(x: number, y: number, angle: number): Point {
    const cos = Math.cos(angle);
    const sin = Math.sin(angle);
    return new Point(x * cos - y * sin, x * sin + y * cos);
  },
};

function extent(align: string, width: number): [number, number] {
  if (align === 'left' || align === 'start') return [0, width];
  if (align === 'right' || align === 'end') return [-width, 0];
  return [-width / 2, width / 2];
}

/** The heights of the first two corners and of the other two. If the text is below its anchor, the lower edge comes first. */
function rows(baseline: string, height: number): [number, number] {
  if (baseline === 'bottom') return [-height, 0];
  if (baseline === 'top') return [height, 0];
  return [-height / 2, height / 2];
}
