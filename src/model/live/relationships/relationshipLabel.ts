import { isPointInPolygon } from '../../../foundation/geometry/hull.ts';
import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { lengthOf } from '../../../foundation/geometry/polyline.ts';
import { hasRightToLeft } from '../../../foundation/texts/textDirection.ts';
import { CurvedText } from '../../../shapes/curvedText.ts';
import { TextRect } from '../../../shapes/textRect.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import type { Relationship } from '../items/relationship.ts';
import { lineWidth } from '../measures/penWidths.ts';
import { getCssFont, pointsOf, UNITS_PER_POINT } from '../measures/webFont.ts';

/** Distance between a text and the edge of its line, in map units. It leaves room for the tail of a "g". */
const FROM_LINE = 3;
/** Room after each character of a label along a curve, in sizes of its font. */
const LETTER_SPACE = 0.15;
/** Cosine of the largest angle between the letters of a text that is still easy to read. */
const MIN_COSINE = 0.5;

interface Measures {
  readonly font: string;
  /** In map units, as all measures here. */
  readonly height: number;
  readonly width: number;
  /** Letters with their accents, and other signs that consist of several code points, count as one, as do Hindi words. */
  readonly characters: readonly string[];
  /** Width of the text before each character, and of the whole, with room between them; only for a label along a curve. */
  readonly widths: readonly number[];
}

type Align = 'start' | 'center' | 'end';
type Baseline = 'top' | 'bottom';

/** One line of text, turned about its anchor. */
interface LabelLine {
  readonly anchor: MapPoint;
  readonly angle: number;
  readonly align: Align;
  readonly baseline: Baseline;
}

/** How the text of a relationship lies along its line: character by character on a curve, else as one straight line. */
export class RelationshipLabel {
  /** Cached by `measure`, which all others call. */
  measures: Measures | undefined;

  constructor(private readonly relationship: Relationship) {}

  get text(): string {
    return this.relationship.textNode.text.getValue();
  }

  /** To be called when the text, its font or the shape of the line has changed. */
  invalidateMeasures(): void {
    this.#noteMeasures();
    this.measures = undefined;
  }

  measure(): Measures {
    if (!this.measures) {
      this.#noteMeasures();
      this.measures = this.#computeMeasures();
    }
    return this.measures;
  }

  #noteMeasures(): void {
    this.relationship.changeNotes?.fields<RelationshipLabel>(this, { measures: this.measures });
  }

  #computeMeasures(): Measures {
    const { textNode, map } = this.relationship;
    const font = getCssFont(textNode.font);
    const widthOf = (text: string) => (text ? map.ports.measurer.measureWidth(text, font) : 0);
    const characters = charactersOf(this.text);
    const size = pointsOf(textNode.font);
    const spaced = (before: string, i: number) => widthOf(before) + i * size * LETTER_SPACE;
    const widths = this.isCurved ? prefixes(characters).map(spaced) : [];
    return { font, height: size * UNITS_PER_POINT, width: widthOf(this.text), characters, widths };
  }

  /** Hebrew and Arabic letters don't come from left to right one by one, and many are joined: they stay in one line. */
  get isCurved(): boolean {
    const shape = this.relationship.relationshipShape.getValue();
    return shape === RelationshipShape.bezierLineShape && !hasRightToLeft(this.text);
  }

  /** Whether the text is no longer than its line, and neither runs over a corner nor curls round a tight bend. */
  get hasRoomOnLine(): boolean {
    if (!this.isCurved)
      return (
        lengthOf(this.#segment ?? this.relationship.getPolyLine()) >= this.measure().width + 2 * FROM_LINE
      );
    const { length, angles, width } = this.curve(null);
    const [first = 0] = angles;
    return length >= width && angles.every((angle) => Math.cos(angle - first) > MIN_COSINE);
  }

  /** Where the text stands. For a label along a curve only `align` and `baseline` are used, for each character. */
  lineAt(spot = this.relationship.labelSpot): LabelLine {
    if (spot?.beside) {
      const anchor = this.relationship.getPoint50().plus(spot.beside);
      return { anchor, angle: 0, align: 'center', baseline: 'bottom' };
    }
    const line = this.#onLine();
    const isBelow = (line.baseline === 'top') !== Boolean(spot?.isOnOtherSide);
    const lift = TextRect.vectorPlusAngle(
      0,
      isBelow ? this.distanceFromLine : -this.distanceFromLine,
      line.angle,
    );
    return { ...line, anchor: line.anchor.plus(lift), baseline: isBelow ? 'top' : 'bottom' };
  }

  /** The place at the middle of the line, still without the distance from it. */
  #onLine(): LabelLine {
    const { relationship } = this;
    const segment = this.#segment;
    const { bezier } = relationship;
    if (segment)
      return relationship.relationshipShape.getValue() === RelationshipShape.elbowLineShape
        ? besideElbow(...segment)
        : aboveLine(...segment);
    const { middlePoint25, middlePoint50, middlePoint75 } = bezier;
    const isBelow = this.isCurved
      ? this.#runsBack !== this.#isUsualSideInsideBend
      : // On the outer side of the bend, where the curve does not run through a straight text.
        2 * middlePoint50.y > middlePoint25.y + middlePoint75.y;
    return {
      anchor: middlePoint50,
      angle: readingAngle(middlePoint25, middlePoint75),
      align: 'center',
      baseline: isBelow ? 'top' : 'bottom',
    };
  }

  /** Of a line with corners, the piece between two of them at which the text stands. */
  get #segment(): readonly [Point, Point] | undefined {
    const { relationship } = this;
    const { startPoint, controlPoint1, middlePoint50, controlPoint2, endPoint } = relationship.bezier;
    switch (relationship.relationshipShape.getValue()) {
      case RelationshipShape.elbowLineShape:
        return [middlePoint50, controlPoint2];
      case RelationshipShape.straightLineShape:
        return [startPoint, endPoint];
      case RelationshipShape.angledLineShape:
        return [controlPoint1, controlPoint2];
      case RelationshipShape.normalAngledLineShape:
        return horizontalSegment(relationship.getPolyLine());
      default:
        return undefined;
    }
  }

  /** Whether the line runs from right to left. A label along it still reads from left to right. */
  get #runsBack(): boolean {
    const { middlePoint25, middlePoint75 } = this.relationship.bezier;
    return middlePoint25.x > middlePoint75.x;
  }

  /**
   * Whether the usual side of the label is the inner side of an upright bend. There its letters would be squeezed between the
   * line and the texts that it runs around. Lines that the user has bent keep their label's side.
   */
  get #isUsualSideInsideBend(): boolean {
    const { bezier, control1polar, control2polar } = this.relationship;
    if (!control1polar.isAutomatic() || !control2polar.isAutomatic()) return false;
    const { middlePoint25: a, middlePoint50: middle, middlePoint75: b } = bezier;
    const isUpright = Math.abs(a.x - b.x) < Math.abs(a.y - b.y);
    return isUpright && 2 * middle.x > a.x + b.x !== a.y < b.y;
  }

  /** Place and direction of each character of a label along a curve. */
  curve(spot = this.relationship.labelSpot): CurvedText {
    const { widths } = this.measure();
    return new CurvedText(this.relationship.bezier, !this.#runsBack, widths, spot?.along);
  }

  /** Distance from the centre of the line's stroke to the text above or below it. */
  get distanceFromLine(): number {
    return lineWidth(this.relationship.lineWidth.getValue()) / 2 + FROM_LINE;
  }

  /** The corners of the polygon around the text. */
  area(spot = this.relationship.labelSpot): MapPoint[] {
    const { width, height } = this.measure();
    const line = this.lineAt(spot);
    if (this.isCurved && !spot?.beside)
      return this.curve(spot).polygon(height, line.baseline === 'bottom', this.distanceFromLine);
    return TextRect.create(line.anchor, line.angle, line.align, line.baseline, width, height);
  }

  isHit(point: MapPoint): boolean {
    if (this.text === '') return false;
    const { width, height, widths } = this.measure();
    // A text may be longer than its line, and goes on beyond the end.
    const reach = (widths.at(-1) ?? width) + height + this.distanceFromLine;
    const { bezier, labelSpot } = this.relationship;
    return (labelSpot !== null || bezier.isNear(point, reach)) && isPointInPolygon(this.area(), point);
  }
}

/** The letters of a Hindi, Bengali or Punjabi word hang on one line, which would be torn between them. */
const HANGS_ON_LINE = /[\p{sc=Devanagari}\p{sc=Bengali}\p{sc=Gurmukhi}]/u;

const charactersOf = (text: string): string[] =>
  HANGS_ON_LINE.test(text)
    ? text.split(/(?<=\s)/)
    : Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment);

/** The text before each character, and the whole text. */
function prefixes(characters: readonly string[]): string[] {
  let text = '';
  const texts = [text];
  for (const character of characters) {
    text += character;
    texts.push(text);
  }
  return texts;
}

/** The direction from the left point to the right one: no text stands on its head. */
const readingAngle = (a: Point, b: Point) => (a.x > b.x ? b.angle(a) : a.angle(b));

const aboveLine = (a: Point, b: Point): LabelLine => ({
  anchor: a.plus(b).dividedBy(2),
  angle: readingAngle(a, b),
  align: 'center',
  baseline: 'bottom',
});

const besideElbow = (a: Point, b: Point): LabelLine => ({
  anchor: a,
  angle: readingAngle(a, b),
  align: a.x > b.x ? 'end' : 'start',
  baseline: a.x > b.x ? 'top' : 'bottom',
});

/** The first piece between the exits that is not upright, as far as there is one. */
function horizontalSegment([, first, second, third]: readonly Point[]): [Point, Point] {
  const [a = new Point(), b = a, c = b] = [first, second, third];
  return Math.abs(a.x - b.x) <= 0.001 && !b.equals(c) ? [b, c] : [a, b];
}
