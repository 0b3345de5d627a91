/** What a topic shows, measured and arranged: its text, image, icons and indicators, in the outline of its shape. */
import { Grid } from '../../../foundation/geometry/grid.ts';
import { Point, Size } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { Thickness } from '../../../foundation/geometry/thickness.ts';
import { TopicOutline } from '../../../shapes/topicOutline.ts';
import { ImagePosition } from '../../properties/enums.ts';
import { IndicatorType } from '../../properties/viewEnums.ts';
import type { Topic } from '../items/topic.ts';
import { lineWidth } from './penWidths.ts';
import { getTextLines, type TextLine } from './textLines.ts';
import { fitTopicImage, optimalTopicImageSize } from './topicImageSize.ts';
import { getCssFont, pointsOf, UNITS_PER_POINT } from './webFont.ts';

/** Texts wrap at this width in their own font. `wideningOf` adapts it to a replacement font, so that they keep their lines. */
const MAX_TEXT_WIDTH = 300;
/** From one line to the next, in heights of a line. */
const LINE_STEP = 1.25;
/** Icons and indicators stand side by side in squares of these sizes. */
export const ICON_SIZE = 20;
export const INDICATOR_SIZE = 16;
/** Room around the image, and above and below the row of icons. */
export const ELEMENT_MARGIN = 2;
/** The gap between the text and what stands beside it. It is taken from the margin at the topic's edge. */
const BESIDE_TEXT = 4;

/** Areas count from the left top corner of the topic's rectangle. */
export interface TopicMeasures {
  readonly outline: TopicOutline;
  /** As a CSS font for the canvas. */
  readonly font: string;
  readonly lineHeight: number;
  /** From one line to the next: there is some room between them. */
  readonly lineStep: number;
  readonly lines: readonly TextLine[];
  /** As wide as the widest line. */
  readonly text: Rect;
  /** With its margin; nothing while there is no picture to show. */
  readonly image: Rect | undefined;
  /** With the margin above and below. */
  readonly icons: Rect | undefined;
  readonly indicators: Rect | undefined;
  /** In the order in which they stand side by side. */
  readonly indicatorKinds: readonly IndicatorType[];
}

/** `imageSize` stands in for the natural size of the topic's image. */
export function measureTopic(topic: Topic, imageSize?: Size): TopicMeasures {
  const { shownFont, map, icons } = topic;
  const { measurer } = map.ports;
  const font = getCssFont(shownFont);
  const lineHeight = pointsOf(shownFont) * UNITS_PER_POINT;
  const lineStep = LINE_STEP * lineHeight;
  const widthOf = (text: string) => (text ? measurer.measureWidth(text, font) : 0);
  const maxWidth = MAX_TEXT_WIDTH * measurer.wideningOf(font);
  const lines = getTextLines(topic.text.getValue(), maxWidth, widthOf);
  const indicatorKinds = indicatorsOf(topic);

  const areas: Areas = {
    text: area(
      lines.reduce((widest, { width }) => Math.max(widest, width), 0),
      lineHeight + lineStep * (lines.length - 1),
    ),
    image: imageArea(topic, imageSize),
    icons: rowOf(icons.length, ICON_SIZE, ELEMENT_MARGIN),
    indicators: rowOf(indicatorKinds.length, INDICATOR_SIZE),
  };
  const innerSize = arrange(areas, topic, innerMargin(topic, lineHeight));
  const outline = new TopicOutline(topic.shape.getValue(), innerSize, lineWidth(topic.lineWidth.getValue()));
  const { x, y } = outline.innerPosition;
  for (const placed of [areas.text, areas.image, areas.icons, areas.indicators]) {
    if (!placed) continue;
    placed.x += x;
    placed.y += y;
  }
  return {
    outline,
    font,
    lineHeight,
    lineStep,
    lines,
    text: areas.text,
    image: areas.image,
    icons: areas.icons,
    indicators: areas.indicators,
    indicatorKinds,
  };
}

type Areas = Pick<TopicMeasures, 'text' | 'image' | 'icons' | 'indicators'>;

const area = (width: number, height: number) => new Rect(0, 0, width, height);
const rowOf = (count: number, size: number, margin = 0) =>
  count > 0 ? area(count * size, size + 2 * margin) : undefined;

const NONE: readonly IndicatorType[] = [];

function indicatorsOf(topic: Topic): readonly IndicatorType[] {
  const kinds: IndicatorType[] = [];
  if (topic.link.getValue() !== '') kinds.push(IndicatorType.link);
  if (topic.hasNote) kinds.push(IndicatorType.note);
  if (topic.customProperties.length > 0) kinds.push(IndicatorType.customProperty);
  return kinds.length > 0 ? kinds : NONE;
}

function imageArea(topic: Topic, naturalSize: Size | undefined): Rect | undefined {
  const chosen = Size.tryParse(topic.imageSize.getUserValue());
  const size = naturalSize ? (chosen ?? fitTopicImage(naturalSize)) : sizeOfImage(topic);
  return size && Rect.at(new Point(), size.grownBy(ELEMENT_MARGIN));
}

function sizeOfImage({ image, imageSize }: Topic): Size | undefined {
  if (!image?.picture) return undefined;
  const chosen = imageSize.getUserValue();
  const { naturalWidth, naturalHeight } = image.picture;
  return (
    (chosen === undefined ? optimalTopicImageSize(image) : Size.tryParse(chosen)) ??
    new Size(naturalWidth, naturalHeight)
  );
}

type GridCell = readonly [column: number, row: number];
const MIDDLE: GridCell = [1, 1];
/** The cell on a side of the middle one, and the cell across from it. */
const SIDES: Readonly<Record<ImagePosition, readonly [GridCell, GridCell]>> = {
  [ImagePosition.imageTop]: [
    [1, 0],
    [1, 2],
  ],
  [ImagePosition.imageBottom]: [
    [1, 2],
    [1, 0],
  ],
  [ImagePosition.imageLeft]: [
    [0, 1],
    [2, 1],
  ],
  [ImagePosition.imageRight]: [
    [2, 1],
    [0, 1],
  ],
};
const cellsAt = (position: ImagePosition) => SIDES[position] ?? SIDES[ImagePosition.imageLeft];

/** Puts image and icons beside the text; on the same side, the icons are outside. Returns the size with the margin. */
function arrange(areas: Areas, { imagePosition, iconPosition }: Topic, margin: Thickness): Size {
  const { text, image, icons, indicators } = areas;
  // Most topics show nothing but their text.
  if (!image && !icons && !indicators) {
    text.setPosition(new Point(margin.left, margin.top));
    return text.getSize().plus(margin.size);
  }
  const [iconSide, acrossIcons] = cellsAt(iconPosition.getValue());
  const [imageSide] = cellsAt(imagePosition.getValue());
  const sameSide = imageSide === iconSide;
  const textCell = sameSide ? acrossIcons : MIDDLE;
  const cells: readonly (readonly [GridCell, Rect | undefined])[] = [
    [[3, 1], indicators],
    [iconSide, icons],
    [sameSide ? MIDDLE : imageSide, image],
    [textCell, text],
  ];
  const grid: (Rect | undefined)[][] = [[], [], [], []];
  for (const [[column, row], placed] of cells) {
    const inColumn = grid[column];
    if (inColumn) inColumn[row] = placed;
  }
  const size = Grid.getSizeAndSetPositions(grid, margin).plus(margin.size);
  // The text itself does not move: it is as far from the opposite edge as in topics that show nothing beside it.
  for (const [[column, row], placed] of cells) {
    if (!placed) continue;
    placed.x += BESIDE_TEXT * Math.sign(column - textCell[0]);
    placed.y += BESIDE_TEXT * Math.sign(row - textCell[1]);
  }
  return size;
}

/** Topics near the centre have more room around what they show. */
function innerMargin(topic: Topic, lineHeight: number): Thickness {
  const isMain = topic.isSubtopic && topic.parentTopic?.isCentral;
  const margin = lineHeight * (topic.isCentral ? 0.575 : topic.isFloating || isMain ? 0.335 : 0.25);
  const [[, iconRow]] = cellsAt(topic.iconPosition.getValue());
  // Topics that can get icons beside their text are a little wider already without them.
  const side = margin + (iconRow === MIDDLE[1] || topic.icons.length > 0 ? 2 : 0);
  return new Thickness(side, margin, side, margin);
}
