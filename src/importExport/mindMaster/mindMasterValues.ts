/** Converts MindMaster's numbers and colours to the values of a map. */
import { multiplyAlpha } from '../../foundation/colors/colors.ts';
import { approximateLineWidth } from '../../model/live/measures/penWidths.ts';
import { BoundaryShape, PenPattern, type PenWidth, TopicShape } from '../../model/properties/enums.ts';
import type { FormatValues } from '../itemFormats.ts';
import type { MMBoundary, MMStyle } from './model.ts';

/** Colours in documents are six hex digits. */
export const colorOf = (digits = ''): string | undefined =>
  /^[\da-f]{6}$/i.test(digits) ? `0x${digits}` : undefined;

/**
 * A missing, empty or unreadable opacity counts as 1. The text '0' is not empty, so it stays 0 and
 * makes the colour fully transparent. Without a valid colour the result is undefined, whatever the
 * opacity.
 */
function withOpacity(digits: string | undefined, opacity: string | undefined): string | undefined {
  const color = colorOf(digits);
  const factor = Number(opacity || 1);
  return color && multiplyAlpha(color, Number.isNaN(factor) ? 1 : factor);
}

/**
 * Only 0 gives a rectangle; a missing number gives the rounded shape, so the result is never
 * undefined.
 */
export const shapeOf = (boxStyle?: number): TopicShape =>
  boxStyle === 0 ? TopicShape.rectangleShape : TopicShape.roundedRectangleShape;

/** Takes a width in pixels. */
export const penWidthOf = (width = Number.NaN): PenWidth => approximateLineWidth(width);

/** Documents contain font sizes multiplied by ten. */
function fontSizeOf(tenths = 0): number | undefined {
  // Fractions are cut off: 205 gives 20 and 95 gives 9. A missing size, or one below 10, gives 0
  // and so counts as not set, as does anything above 500.
  const size = Math.trunc(tenths / 10);
  return size > 0 && size <= 500 ? size : undefined;
}

/**
 * The index is the shape number in the document, so the order must stay. A missing number is
 * looked up as -1, which finds nothing and leads to scallops, as does any number above 3.
 */
const BOUNDARY_SHAPES = [
  BoundaryShape.rectangleBoundaryShape,
  BoundaryShape.roundedRectangleBoundaryShape,
  BoundaryShape.straightLinesBoundaryShape,
  BoundaryShape.curvedLinesBoundaryShape,
];

/**
 * Indexed by `stroke_style`; a missing or unknown number means a solid line.
 */
const PATTERNS = [PenPattern.solidLinePenPattern, PenPattern.dashPenPattern, PenPattern.dotPenPattern];

/**
 * The line colour comes separately, because `borderColor` of the style is not used. Shape and line
 * width get a value even from an empty style, while missing colours stay undefined.
 */
export function topicFormats(style: MMStyle, lineColor: string | undefined): FormatValues<'topic'> {
  return {
    shape: shapeOf(style.boxStyle),
    fillColor: colorOf(style.backgroundColor),
    lineColor: colorOf(lineColor),
    lineWidth: penWidthOf(style.borderWidth),
    fontColor: colorOf(style.color),
  };
}

export const fontFormats = ({ fontSize, bold, italic }: Partial<MMStyle>): FormatValues<'font'> => ({
  size: fontSizeOf(fontSize),
  bold,
  italic,
});

export function boundaryFormats(boundary: MMBoundary): FormatValues<'boundary'> {
  return {
    boundaryShape: BOUNDARY_SHAPES[boundary.shape ?? -1] ?? BoundaryShape.scallopsBoundaryShape,
    fillColor: withOpacity(boundary.fill_color, boundary.fill_opacity),
    lineColor: withOpacity(boundary.stroke_color, boundary.stroke_opacity),
    lineWidth: penWidthOf(boundary.stroke_width),
    linePattern: PATTERNS[boundary.stroke_style ?? 0] ?? PenPattern.solidLinePenPattern,
  };
}
