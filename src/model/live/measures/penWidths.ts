/** Translates stored pen widths, dash patterns and transparencies into the values to draw with. */
import { clamp } from '../../../foundation/geometry/numbers.ts';
import { PenPattern, PenWidth } from '../../properties/enums.ts';

/** In map units, by step. */
const WIDTHS = [0.5, 1, 1.5, 2.25, 3, 4.5, 6, 8, 12] as const satisfies Record<PenWidth, number>;

export const lineWidth = (pen: PenWidth): number => WIDTHS[pen] ?? 1;

/** The first step that is not thinner than the line; what is too wide for all of them gets a plain line. */
export function approximateLineWidth(width: number): PenWidth {
  const step = WIDTHS.findIndex((penWidth) => width <= penWidth);
  return step < 0 ? PenWidth.onePenWidth : step;
}

const SOLID: readonly number[] = [];
/** Lengths of dashes and gaps in turn, in map units. */
const DASHES: Readonly<Record<PenPattern, readonly number[]>> = {
  [PenPattern.solidLinePenPattern]: SOLID,
  [PenPattern.dashPenPattern]: [5, 2],
  [PenPattern.dotPenPattern]: [2, 2],
  [PenPattern.dashDotPenPattern]: [5, 2, 2, 2],
  [PenPattern.dashDotDotPenPattern]: [5, 2, 2, 2, 2, 2],
};

export const lineDash = (pattern: PenPattern): readonly number[] => DASHES[pattern] ?? SOLID;

/** From a transparency in percent to an opacity. */
export const opacityOfTransparency = (transparency: number): number =>
  (100 - clamp(transparency, 0, 100)) / 100;
