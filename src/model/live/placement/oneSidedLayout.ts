/**
 * Gives topics places when a map has none worth keeping: beside each topic stands a column of its callouts and
 * subtopics, and a whole tree grows to one side. Only moves topics; callers record what shall be undone.
 */

import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { isRoot } from '../clearance/column.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { growsLeft } from '../measures/growsLeft.ts';
import { branchOf, branchWithCallouts, rootsOf } from '../walks.ts';
import { moveBy } from './placement.ts';

/** Between a topic and its column. */
const GAP_X = 50;
/** Between the bands of a column; each band holds a topic with all that stands beside it. */
const GAP_Y = 20;
/** Hidden callouts wait above this line. */
const PARKING_BOTTOM = -1000;

const attachedTo = ({ callouts, children }: Topic): readonly Topic[] => [...callouts, ...children];

/** The side to which a tree grows. Callers decide that, since the start itself may be anywhere. */
interface Growth {
  readonly toLeft: boolean;
  readonly extraGapX?: number;
}

/** Trees on either side of the map's origin grow away from it. */
const awayFromOrigin = ({ box }: Topic): Growth => ({ toLeft: box.rect.left < 0 });

class ColumnLayout {
  /** Height of each topic's band. */
  readonly #bands = new Map<Topic, number>();
  readonly #toLeft: boolean;
  readonly #gapX: number;

  constructor(
    private readonly start: Topic,
    { toLeft, extraGapX = 0 }: Growth,
  ) {
    this.#toLeft = toLeft;
    this.#gapX = GAP_X + extraGapX;
  }

  /** The start stays, and everything below the column's topics moves along. */
  place(column: readonly Topic[]): void {
    const below = column.flatMap(branchWithCallouts);
    for (const topic of below.toReversed()) {
      // Folded branches take no room. Otherwise a map that is stored folded would be nearly empty.
      const beside = topic.collapsed.getValue() ? topic.callouts : attachedTo(topic);
      this.#bands.set(topic, Math.max(this.#heightOf(beside), topic.box.rect.height));
    }
    this.#placeColumn(this.start, column, this.#bottomOfOthers(column));
    for (const topic of below) this.#placeColumn(topic, attachedTo(topic));
  }

  #bandOf(topic: Topic): number {
    return this.#bands.get(topic) ?? 0;
  }

  #heightOf(column: readonly Topic[]): number {
    return column.reduce(
      (height, topic) => height + this.#bandOf(topic),
      GAP_Y * Math.max(0, column.length - 1),
    );
  }

  /** New branches go on below those that stand there already; main topics stand around their parent. */
  #bottomOfOthers(column: readonly Topic[]): number | undefined {
    const { box, children } = this.start;
    if (isRoot(this.start)) return undefined;
    const arranged = new Set(column);
    const others = children.filter((topic) => {
      return !arranged.has(topic) && topic.box.center.x < box.center.x === this.#toLeft;
    });
    const boxes = others.flatMap(branchOf).filter(({ isVisible }) => isVisible);
    return boxes.length > 0 ? Math.max(...boxes.map(({ box: { rect } }) => rect.bottom)) : undefined;
  }

  #placeColumn({ box }: Topic, column: readonly Topic[], above?: number): void {
    let top = above === undefined ? box.center.y - this.#heightOf(column) / 2 : above + GAP_Y;
    for (const topic of column) {
      const { width, height } = topic.box.rect;
      const band = this.#bandOf(topic);
      const x = this.#toLeft ? box.rect.left - this.#gapX - width : box.rect.right + this.#gapX;
      topic.box.setPosition(new Point(x, top + (band - height) / 2));
      top += band + GAP_Y;
    }
  }
}

function arrangeBelow(start: Topic, growth: Growth, column = attachedTo(start)): void {
  new ColumnLayout(start, growth).place(column);
}

/**
 * Arranges what is below the topic: everything, or only the branches of a column. Returns where these topics stood before;
 * without a column, the start is among them.
 */
export function arrangeBranch(start: Topic, growth: Growth, column?: readonly Topic[]): Map<Topic, Point> {
  const topics = (column ?? [start]).flatMap(branchWithCallouts);
  const before = new Map(topics.map((topic) => [topic, topic.box.position]));
  arrangeBelow(start, growth, column);
  return before;
}

/** Arranges the main branches of an imported map, each to the side on which its main topic stands. */
export function arrangeMainBranches(map: MindMap): void {
  for (const root of rootsOf(map)) {
    for (const child of root.children) arrangeBelow(child, { toLeft: growsLeft(child) });
  }
}

/** Arranges what folded topics hide. What is visible keeps its place, a folded topic's own callouts too. */
function arrangeHidden(topics: readonly Topic[]): void {
  const waiting = topics.toReversed();
  for (let topic = waiting.pop(); topic; topic = waiting.pop()) {
    const isFolded = topic.collapsed.getValue();
    if (isFolded) arrangeBelow(topic, awayFromOrigin(topic), topic.children);
    waiting.push(...(isFolded ? topic.callouts : attachedTo(topic)).toReversed());
  }
}

/** For a map with stored places: arranges the hidden parts of these trees, or of the whole map. */
export function arrangeHiddenParts(map: MindMap, roots?: readonly Topic[]): void {
  for (const root of roots ?? rootsOf(map)) arrangeHidden(root.isCentral ? attachedTo(root) : [root]);
  if (!roots || roots.some(({ isCentral }) => isCentral)) arrangeCalloutsOfLines(map);
}

/** For a map without stored places: arranges all of it. */
export function arrangeWholeMap(map: MindMap): void {
  for (const topic of map.floats) {
    const { x, y } = Point.parse(topic.posDesired.getValue());
    topic.box.setPosition(new Point(x || 0, y || 0));
  }
  for (const root of rootsOf(map)) arrangeBelow(root, awayFromOrigin(root));
  arrangeCalloutsOfLines(map);
}

/** Callouts of relationships and boundaries. The hidden ones have no place by any topic, so they stand in a row. */
function arrangeCalloutsOfLines(map: MindMap): void {
  const callouts = map.topics.filter(({ isCallout, parent }) => isCallout && parent?.hasOnlyCallouts);
  arrangeHidden(callouts);
  const parked = callouts
    .filter(({ isVisible }) => !isVisible)
    .map((callout) => ({ callout, area: areaOf(callout) }));
  let x = -parked.reduce((width, { area }) => width + area.width, 0) / 2;
  for (const { callout, area } of parked) {
    const shift = new Point(x, PARKING_BOTTOM - area.height).minus(area.topLeft);
    moveBy(branchWithCallouts(callout), shift);
    x += area.width;
  }
}

function areaOf(topic: Topic): Rect {
  const area = topic.getAnchorRect();
  for (const { box } of branchWithCallouts(topic)) area.include(box.rect);
  return area;
}
