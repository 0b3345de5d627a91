import type { Opacity } from '../../animation/fades.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { Picture } from '../../model/live/ports.ts';
import type { OutlinePath } from '../../shapes/outlinePath.ts';

/** Draws figures and lines. Implemented by all pens, and by the 3D scene, which gives them depth. */
export interface FigureTarget {
  /** The figure is moved by (dx, dy). */
  fillPath(path: OutlinePath, color: string, dx?: number, dy?: number): void;
  strokePath(path: OutlinePath, color: string, width: number, dx?: number, dy?: number): void;
}

/**
 * What items and menus draw with. Coordinates are map units by default. Colours are web colours: see `inkOf` for those of the
 * map.
 *
 * Code that changes opacity, dashes, joins, caps, shadow or rotation has to reset them before the next item is drawn.
 */
export interface Pen extends FigureTarget {
  /** Fills the figure, then draws its outline on top; either is left out without a colour. */
  drawPath(
    path: OutlinePath,
    fill: string | null,
    stroke: string | null,
    width: number,
    dx?: number,
    dy?: number,
  ): void;
  fillRect(rect: Rect, color: string): void;
  strokeLine(x1: number, y1: number, x2: number, y2: number, color: string, width: number): void;
  /** A line with a thin rim on both sides, which stays clearly visible when the map is zoomed out. */
  mark(path: OutlinePath, color: string, rim: string, width: number): void;
  /** Such a line around a rectangle, with a gap. */
  frame(rect: Rect, color: string, rim: string): void;
  fillCircle(x: number, y: number, radius: number, color: string): void;
  strokeCircle(x: number, y: number, radius: number, color: string, width: number): void;

  /** How the following texts are aligned to their point. There is no default: call it before drawing a text. */
  alignText(align: CanvasTextAlign, baseline: CanvasTextBaseline): void;
  fillText(text: string, x: number, y: number, color: string, font: string): void;

  /**
   * Draws the picture into the rectangle. With `partX` or `partY` below 1, only its top left part is taken, which then fills the
   * whole rectangle. Does nothing while the picture is undefined.
   */
  image(picture: Picture | undefined, rect: Rect, partX?: number, partY?: number): void;
  /** Draws one cell of a sheet of pictures. */
  sprite(sheet: Picture | undefined, cell: Rect, rect: Rect): void;

  /** Replaces the opacity that was set before. */
  setAlpha(alpha: number): void;
  resetAlpha(): void;
  /** The opacity of one layer of an item: its running fade, if any, on top of the colour's own. */
  fade(layer: Opacity | undefined, own?: number): void;

  /** Takes alternating lengths of dashes and gaps. Without an argument, lines are solid again. */
  setDash(dash?: readonly number[]): void;
  setJoin(join?: CanvasLineJoin): void;
  setCap(cap?: CanvasLineCap): void;

  /** Does nothing while shadows are off. */
  castShadow(): void;
  endShadow(): void;

  /** Rotates everything that follows clockwise about a point, until `inMap` is called. */
  turnAt(x: number, y: number, angle: number): void;
  /** From here on coordinates are map units. */
  inMap(): void;
  /** From here on coordinates are page pixels. */
  inPage(): void;
}

/** From this opacity on, a colour counts as opaque. */
const OPAQUE = 0.99;

/** See `Pen.fade`. */
export function opacityOf(layer: Opacity | undefined, own = 1): number {
  const part = own < OPAQUE ? own : 1;
  return layer == null ? part : layer * part;
}

/** The methods of a pen that only call other ones. */
export abstract class PenShorthands implements Pick<Pen, 'fillPath' | 'strokePath' | 'resetAlpha' | 'fade'> {
  abstract drawPath(...args: Parameters<Pen['drawPath']>): void;
  abstract setAlpha(alpha: number): void;

  fillPath(path: OutlinePath, color: string, dx = 0, dy = 0): void {
    this.drawPath(path, color, null, 0, dx, dy);
  }

  strokePath(path: OutlinePath, color: string, width: number, dx = 0, dy = 0): void {
    this.drawPath(path, null, color, width, dx, dy);
  }

  resetAlpha(): void {
    this.setAlpha(1);
  }

  fade(layer: Opacity | undefined, own?: number): void {
    this.setAlpha(opacityOf(layer, own));
  }
}
