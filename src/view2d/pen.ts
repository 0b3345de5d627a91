import type { BBPath } from '../foundation/outlinePath.ts';
import type { RectF } from '../foundation/rect.ts';
import type { Picture } from '../model/live/ports.ts';
import type { Alpha } from '../presentation/liveliness/fades.ts';

/** Takes figures and lines: the drawing surface, or the 3D scene, which gives them depth. */
export interface FigureTarget {
  /** The figure is moved by (dx, dy). */
  fillPath(path: BBPath, color: string, dx?: number, dy?: number): void;
  strokePath(path: BBPath, color: string, width: number, dx?: number, dy?: number): void;
}

/**
 * What items and menus draw with, in map units unless it was told otherwise. Colours are web colours: see `inkOf` for
 * those of the map.
 *
 * Whoever changes opacity, dashes, joins, caps, shadow or rotation puts them back before the next item is drawn.
 */
export interface Pen extends FigureTarget {
  /** Fills the figure, then draws its outline on top; either is left out without a colour. */
  drawPath(
    path: BBPath,
    fill: string | null,
    stroke: string | null,
    width: number,
    dx?: number,
    dy?: number,
  ): void;
  fillRect(rect: RectF, color: string): void;
  strokeLine(x1: number, y1: number, x2: number, y2: number, color: string, width: number): void;
  /** A line with a thin rim on both sides, which stays clear also when the map is seen from far away. */
  mark(path: BBPath, color: string, rim: string, width: number): void;
  /** Such a line around a rectangle, with a gap. */
  frame(rect: RectF, color: string, rim: string): void;
  fillCircle(x: number, y: number, radius: number, color: string): void;
  strokeCircle(x: number, y: number, radius: number, color: string, width: number): void;

  /** Where texts stand from their point, until told otherwise: every drawer of texts says it first. */
  alignText(align: CanvasTextAlign, baseline: CanvasTextBaseline): void;
  fillText(text: string, x: number, y: number, color: string, font: string): void;

  /**
   * Draws the picture into the rectangle. With fractions below 1 only its top left part is taken, which then fills the
   * whole rectangle. One that has not come yet draws nothing.
   */
  image(picture: Picture | undefined, rect: RectF, partX?: number, partY?: number): void;
  /** Draws one cell of a sheet of pictures. */
  sprite(sheet: Picture | undefined, cell: RectF, rect: RectF): void;

  /** Opacity does not add up: each call sets it anew. */
  setAlpha(alpha: number): void;
  resetAlpha(): void;
  /** The opacity of one layer of an item: its running fade, if any, on top of the colour's own. */
  fade(layer: Alpha | undefined, own?: number): void;

  /** Lengths of dashes and gaps by turns; without any, lines are solid again. */
  setDash(dash?: readonly number[]): void;
  setJoin(join?: CanvasLineJoin): void;
  setCap(cap?: CanvasLineCap): void;

  /** Does nothing while shadows are off. */
  castShadow(): void;
  endShadow(): void;

  /** What follows is turned about a point, clockwise; `inMap` turns back. */
  turnAt(x: number, y: number, angle: number): void;
  /** From here on coordinates are map units. */
  inMap(): void;
  /** From here on coordinates are page pixels. */
  inPage(): void;
}

/** An opacity so near to 1 counts as none. */
const OPAQUE = 0.99;

/** See `Pen.fade`. */
export function opacityOf(layer: Alpha | undefined, own = 1): number {
  const part = own < OPAQUE ? own : 1;
  return layer == null ? part : layer * part;
}

/** What every pen does by its other means. */
export abstract class PenShorthands implements Pick<Pen, 'fillPath' | 'strokePath' | 'resetAlpha' | 'fade'> {
  abstract drawPath(...args: Parameters<Pen['drawPath']>): void;
  abstract setAlpha(alpha: number): void;

  fillPath(path: BBPath, color: string, dx = 0, dy = 0): void {
    this.drawPath(path, color, null, 0, dx, dy);
  }

  strokePath(path: BBPath, color: string, width: number, dx = 0, dy = 0): void {
    this.drawPath(path, null, color, width, dx, dy);
  }

  resetAlpha(): void {
    this.setAlpha(1);
  }

  fade(layer: Alpha | undefined, own?: number): void {
    this.setAlpha(opacityOf(layer, own));
  }
}
