/** Converts formats between FreeMind files and maps. */
import { HSLColor } from '../../foundation/colours/colors.ts';
import { lineWidth } from '../../model/live/measures/penWidths.ts';
import {
  ERelationshipEndpointShape as EndShape,
  EPenWidth,
  ETopicShape,
} from '../../model/properties/enums.ts';

const [fork, bubble] = ['fork', 'bubble'] as const;

/** `style` may be inherited from a parent. Without any, a root is a bubble and all others are forks. */
export function shapeOf(style: string | undefined, isRoot: boolean): ETopicShape {
  const isFork = (style ?? (isRoot ? bubble : fork)) === fork;
  return isFork ? ETopicShape.lineShape : ETopicShape.roundedRectangleShape;
}

export const styleOf = (shape: ETopicShape): string => (shape === ETopicShape.lineShape ? fork : bubble);

/** From thin to wide. */
const WIDTHS: readonly (readonly [text: string, pen: EPenWidth])[] = [
  ['thin', EPenWidth.halfPenWidth],
  ['1', EPenWidth.onePenWidth],
  ['2', EPenWidth.twoAndAQuarterPenWidth],
  ['4', EPenWidth.fourAndAHalfPenWidth],
  ['8', EPenWidth.eightPenWidth],
];

export const penWidthOf = (width: string | undefined): EPenWidth =>
  WIDTHS.find(([text]) => text === width)?.[1] ?? EPenWidth.onePenWidth;

/** The file's width that is nearest to a line's. */
export function widthOf(wanted: EPenWidth): string {
  const distance = ([, pen]: (typeof WIDTHS)[number]) => Math.abs(lineWidth(pen) - lineWidth(wanted));
  return WIDTHS.reduce((best, width) => (distance(width) < distance(best) ? width : best))[0];
}

/** Some programs write the value in capitals. */
export const endShapeOf = (arrow: string | undefined): EndShape =>
  arrow?.toLowerCase() === 'default' ? EndShape.arrowRelationshipEndpoint : EndShape.noRelationshipEndpoint;

export function arrowOf(shape: EndShape): string {
  const isBare = shape === EndShape.noRelationshipEndpoint || shape === EndShape.dotRelationshipEndpoint;
  return isBare ? 'None' : 'Default';
}

/** Fonts for Java's logical font names, which aren't names of real fonts. */
const FACES: ReadonlyMap<string | undefined, string> = new Map([
  [undefined, 'Arial'],
  ['SansSerif', 'Arial'],
  ['Dialog', 'Arial'],
  ['Serif', 'Times New Roman'],
  ['Monospaced', 'Courier New'],
]);

export const fontNameOf = (name: string | undefined): string => FACES.get(name) ?? name ?? 'Arial';

const USUAL_SIZE = 12;
const LARGEST_SIZE = 500;

export function fontSizeOf(text = ''): number {
  const size = /^[+-]?\d+$/.test(text) ? Number(text) : USUAL_SIZE;
  return size > 0 && size <= LARGEST_SIZE ? size : USUAL_SIZE;
}

/** The line around a cloud is darker than the cloud. */
export function darker(cloud: string): string {
  const color = HSLColor.fromOVColor(cloud);
  color.luminosity = Math.max(0, color.luminosity - 0.5);
  return color.toOVColor();
}
