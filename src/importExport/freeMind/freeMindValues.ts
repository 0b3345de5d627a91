/** Converts formats between FreeMind files and maps. */
import { HSLColor } from '../../foundation/colors/colors.ts';
import { lineWidth } from '../../model/live/measures/penWidths.ts';
import { EndpointShape, PenWidth, TopicShape } from '../../model/properties/enums.ts';

const [fork, bubble] = ['fork', 'bubble'] as const;

/** `style` may be inherited from a parent. Without any, a root is a bubble and all others are forks. */
export function shapeOf(style: string | undefined, isRoot: boolean): TopicShape {
  const isFork = (style ?? (isRoot ? bubble : fork)) === fork;
  return isFork ? TopicShape.lineShape : TopicShape.roundedRectangleShape;
}

export const styleOf = (shape: TopicShape): string => (shape === TopicShape.lineShape ? fork : bubble);

/** From thin to wide. */
const WIDTHS: readonly (readonly [text: string, pen: PenWidth])[] = [
  ['thin', PenWidth.halfPenWidth],
  ['1', PenWidth.onePenWidth],
  ['2', PenWidth.twoAndAQuarterPenWidth],
  ['4', PenWidth.fourAndAHalfPenWidth],
  ['8', PenWidth.eightPenWidth],
];

export const penWidthOf = (width: string | undefined): PenWidth =>
  WIDTHS.find(([text]) => text === width)?.[1] ?? PenWidth.onePenWidth;

/** The file's width that is nearest to a line's. */
export function widthOf(wanted: PenWidth): string {
  const distance = ([, pen]: (typeof WIDTHS)[number]) => Math.abs(lineWidth(pen) - lineWidth(wanted));
  return WIDTHS.reduce((best, width) => (distance(width) < distance(best) ? width : best))[0];
}

/** Some programs write the value in capitals. */
export const endShapeOf = (arrow: string | undefined): EndpointShape =>
  arrow?.toLowerCase() === 'default'
    ? EndpointShape.arrowRelationshipEndpoint
    : EndpointShape.noRelationshipEndpoint;

export function arrowOf(shape: EndpointShape): string {
  const isBare =
    shape === EndpointShape.noRelationshipEndpoint || shape === EndpointShape.dotRelationshipEndpoint;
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
const MAX_SIZE = 500;

export function fontSizeOf(text = ''): number {
  const size = /^[+-]?\d+$/.test(text) ? Number(text) : USUAL_SIZE;
  return size > 0 && size <= MAX_SIZE ? size : USUAL_SIZE;
}

/** The line around a cloud is darker than the cloud. */
export function darker(cloud: string): string {
  const color = HSLColor.fromHex(cloud);
  color.luminosity = Math.max(0, color.luminosity - 0.5);
  return color.toHex();
}
