/** A small map in each built-in style, drawn from the style's own values and the editor's outlines. */
import { getAlpha, nextRainbowColor } from '../../src/foundation/colors/colors.ts';
import { Point, Size } from '../../src/foundation/geometry/point.ts';
import { PenWidth, TieShape, TopicShape, TopicType } from '../../src/model/properties/enums.ts';
import type { StoredMapStyle } from '../../src/model/properties/styles/styleForm.ts';
import type { OutlinePath, PathTarget } from '../../src/shapes/outlinePath.ts';
import { tiePath } from '../../src/shapes/ties.ts';
import { TopicOutline } from '../../src/shapes/topicOutline.ts';
import { lettering, PLAIN, widthOf } from './drawings/lettering.ts';

/**
 * The size of the preview in its own units; the width in pixels is chosen when it is rendered.
 */
const WIDTH = 264;
const HEIGHT = 176;

/** By the number of the pen width. */
const PEN_WIDTHS = [0.5, 1, 1.5, 2.25, 3, 4.5, 6, 8, 12];

/** Pixels in a point, and the height of a capital letter as a share of the font's size. */
const PIXELS = 1.33;
/**
 * At 11 points a font is 14.63 pixels high and its capitals about 10.3.
 */
const CAPITAL = 0.705;

interface Node {
  readonly text: string;
  readonly children?: readonly Node[];
}

/**
 * Has exactly three levels and three branches: arrange lays out three columns, and branchColors
 * holds three colours.
 */
const MAP: Node = {
  text: 'Ideas',
  children: [
    { text: 'Plan', children: [{ text: 'Dates' }, { text: 'Tasks' }] },
    { text: 'Team', children: [{ text: 'Roles' }] },
    { text: 'Goals', children: [{ text: 'First' }, { text: 'Budget' }] },
  ],
};

/** Writes a path as markup data. */
class PathData implements PathTarget {
  /**
   * Grows with each call, so dataOf takes a new object for each path.
   */
  text = '';

  /**
   * Rounds to two decimals, which keeps the markup short: 3.14159 is written as 3.14.
   */
  #add(letter: string, ...numbers: number[]): void {
    this.text += letter + numbers.map((number) => String(Math.round(number * 100) / 100)).join(' ');
  }

  moveTo(x: number, y: number): void {
    this.#add('M', x, y);
  }

  lineTo(x: number, y: number): void {
    this.#add('L', x, y);
  }

  quadraticCurveTo(...numbers: [number, number, number, number]): void {
    this.#add('Q', ...numbers);
  }

  bezierCurveTo(...numbers: [number, number, number, number, number, number]): void {
    this.#add('C', ...numbers);
  }

  arc(x: number, y: number, radius: number): void {
    // Draws a full circle as two halves from its leftmost point, because an SVG arc that ends
    // where it starts draws nothing.
    this.#add('M', x - radius, y);
    this.#add('a', radius, radius, 0, 1, 0, 2 * radius, 0);
    this.#add('a', radius, radius, 0, 1, 0, -2 * radius, 0);
  }

  closePath(): void {
    this.text += 'z';
  }
}

function dataOf(path: OutlinePath, at = new Point()): string {
  const data = new PathData();
  path.draw(data, at.x, at.y);
  return data.text;
}

/** A colour text as fill or stroke. */
function paint(kind: 'fill' | 'stroke', color: string): string {
  // A colour without an opacity of its own counts as opaque, and the attribute is then left out.
  const opacity = getAlpha(color) ?? 1;
  return `${kind}="#${color.slice(2, 8)}"${opacity < 1 ? ` ${kind}-opacity="${opacity.toFixed(2)}"` : ''}`;
}

// The colours of the branches in the order in which a new map hands them out.
const branchColors = Array.from({ length: 3 }, () => nextRainbowColor());

type Look = StoredMapStyle['topicStyles'][number];

/** A topic of the small map, measured and placed. */
interface Topic {
  readonly text: string;
  readonly level: number;
  readonly look: Look;
  /**
   * The colour of the outline and of the tie that comes from the parent.
   */
  readonly line: string;
  readonly outline: TopicOutline;
  /** Height of a capital letter. */
  readonly capital: number;
  /**
   * Undefined for bold text. Measuring and drawing must use the same value, or the words would not
   * fit their outline.
   */
  readonly letters: typeof PLAIN | undefined;
  readonly children: readonly Topic[];
  /**
   * Stays at the origin until arrange moves it; the object is kept and only its x and y change.
   */
  readonly center: Point;
}

/**
 * A style without a width gets the one-pen width, and a number outside the table gives 1.
 */
const penOf = (width: PenWidth = PenWidth.onePenWidth) => PEN_WIDTHS[width] ?? 1;

/** Measures a branch; its first topic's place in the parent decides its colour on a rainbow map. */
function measure(
  style: StoredMapStyle,
  { text, children = [] }: Node,
  level = 0,
  place = 0,
  above = '0x000000',
): Topic {
  const looks = style.topicStyles.filter((look) => look.topicType === TopicType.centralElement);
  // Levels deeper than the style describes share its last look, so the style needs at least one
  // look of this type.
  const look = looks[Math.min(level, looks.length - 1)] as Look;
  const rainbow = style.hasRainbowStyle && level > 0;
  // On a rainbow map a main branch takes its colour by place and the topics below inherit it.
  // Otherwise a topic has its own line colour or, failing that, its parent's.
  const line = rainbow ? (level === 1 && branchColors[place]) || above : (look.lineColor ?? above);
  const pixels = (look.font.size ?? 11) * PIXELS;
  const letters = look.font.bold ? undefined : PLAIN;
  // The room for the text: 10 wider than the words and 4 higher than the font, so 18.63 high at 11
  // points. The outline is built around it.
  const inner = new Size(widthOf(text, pixels * CAPITAL, letters) + 10, pixels + 4);
  return {
    text,
    level,
    look,
    line,
    outline: new TopicOutline(look.shape ?? TopicShape.automaticShape, inner, penOf(look.lineWidth)),
    capital: pixels * CAPITAL,
    letters,
    children: children.map((child, index) => measure(style, child, level + 1, index, line)),
    center: new Point(),
  };
}

const COLUMN_GAP = 34;
const ROW_GAP = 9;

const everyTopic = (topic: Topic): Topic[] => [topic, ...topic.children.flatMap(everyTopic)];

/** Sets the topics in columns, each beside the middle of its children. */
function arrange(root: Topic): Size {
  const topics = everyTopic(root);
  let right = 0;
  // Each level must hold a topic, since the widest one sets where the next column begins.
  for (let level = 0; level < 3; level++) {
    const column = topics.filter((topic) => topic.level === level);
    // Half of the topic's own width is added, so the topics of a column line up at their left
    // edges.
    for (const topic of column) topic.center.x = right + topic.outline.size.width / 2;
    right += Math.max(...column.map((topic) => topic.outline.size.width)) + COLUMN_GAP;
  }
  // Places a branch from `top` downwards, children first, and returns its lower edge. Two leaves
  // of height 20 end at 20 and 49, so the branch is 49 high and the parent's center lies at 24.5.
  const stack = (topic: Topic, top: number): number => {
    const own = topic.outline.size.height;
    let bottom = top;
    for (const child of topic.children) bottom = stack(child, bottom) + ROW_GAP;
    // Takes off the gap that the loop adds after the last child. Without children this part is
    // negative and the topic's own height counts.
    const height = Math.max(own, bottom - ROW_GAP - top);
    topic.center.y = top + height / 2;
    return top + height;
  };
  return new Size(right - COLUMN_GAP, stack(root, 0));
}

const standsOnLine = ({ shape }: TopicOutline) => shape.tiesMeet === 'bottomCorners';

/** Where the tie to a child starts, and where the one from the parent ends. */
function pinOut({ level, outline, center }: Topic, child: Point): Point {
  const { width, height } = outline.size;
  // This comes before the test of the level, so a central topic of such a shape also sends its
  // ties from the lower right corner.
  if (standsOnLine(outline)) return new Point(center.x + width / 2, center.y + height / 2);
  if (level > 0) return new Point(center.x + width / 2, center.y);
  // Only the central topic lets its ties leave in the direction of the child; the others start at
  // the middle of the right side.
  return outline.getClosestPoint(center, Math.atan2(child.y - center.y, child.x - center.x));
}

function pinIn({ outline, center }: Topic): Point {
  const { width, height } = outline.size;
  // Children stand in the column to the right, so a tie arrives at the left edge.
  return new Point(center.x - width / 2, center.y + (standsOnLine(outline) ? height / 2 : 0));
}

function tieTo(parent: Topic, child: Topic): string {
  const angle = Math.atan2(child.center.y - parent.center.y, child.center.x - parent.center.x);
  const tie = { from: pinOut(parent, child.center), to: pinIn(child), angle, vertical: false };
  // The child decides width and colour of the tie, the parent its shape.
  const width = penOf(child.look.tieWidth);
  const path = tiePath(parent.look.tieShape ?? TieShape.curveTieShape, tie, width);
  if (!path) return '';
  // A closed path is the tie's own outline and is filled; an open one is a line that needs a pen.
  const ink = path.isClosed
    ? paint('fill', child.line)
    : `${paint('stroke', child.line)} stroke-width="${width}"`;
  return `<path ${ink} d="${dataOf(path)}"/>`;
}

function drawTopic({ text, look, line, outline, capital, letters, center }: Topic, ground: string): string {
  const body = dataOf(outline.path, center);
  let drawn = '';
  if (!outline.shape.unlined) {
    // The line is drawn twice as wide as it is to look, and its inner half is covered.
    drawn += `<path ${paint('stroke', line)} stroke-width="${2 * outline.lineThick}" d="${body}"/><path ${paint('fill', ground)} d="${body}"/>`;
  }
  // Comes after the ground has covered the inside, so a translucent fill shows the ground and not
  // the line or the ties beneath.
  drawn += `<path ${paint('fill', look.fillColor ?? CLEAR)} d="${body}"/>`;
  const over = outline.overStroke(penOf(look.tieWidth));
  if (over) {
    drawn += `<path ${paint('stroke', line)} stroke-width="${over.width}" d="${dataOf(over.path, center)}"/>`;
  }
  const ink = `#${(look.fontColor ?? '0x000000').slice(2, 8)}`;
  return drawn + lettering(text, center.x, center.y, capital, ink, letters);
}

/**
 * White with an opacity of zero, for topics whose style names no fill.
 */
const CLEAR = '0xffffff00';
const MARGIN = 12;

export function stylePreview(style: StoredMapStyle): string {
  const ground = style.bgColor ?? '0xffffff';
  const root = measure(style, MAP);
  // Has to run before the ties and topics are drawn, since both read the centers that it sets.
  const { width, height } = arrange(root);
  const topics = everyTopic(root);
  const ties = topics.flatMap((parent) => parent.children.map((child) => tieTo(parent, child)));
  // The tighter direction decides. A map of 300 by 100 is scaled by 240 / 300 = 0.8 and not by 152
  // / 100; it then starts at 12, 48. Small maps are enlarged in the same way.
  const scale = Math.min((WIDTH - 2 * MARGIN) / width, (HEIGHT - 2 * MARGIN) / height);
  const [left, top] = [(WIDTH - width * scale) / 2, (HEIGHT - height * scale) / 2];
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}" viewBox="0 0 ${WIDTH} ${HEIGHT}">` +
    `<rect width="100%" height="100%" ${paint('fill', ground)}/>` +
    `<g fill="none" stroke-linejoin="round" stroke-linecap="round" transform="translate(${left} ${top}) scale(${scale})">` +
    `${ties.join('')}${topics.map((topic) => drawTopic(topic, ground)).join('')}</g></svg>`
  );
}
