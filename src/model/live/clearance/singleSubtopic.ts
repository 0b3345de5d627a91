import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { directlyBelow } from '../walks.ts';
import type { Branches } from './branches.ts';
import { middleY, SPACING } from './column.ts';
import { Footprint, isSamePlace } from './footprint.ts';

/** How far above or below its place it may go. */
const MAX_ASIDE = 2 * SPACING.main;

/** Where a subtopic stands beside its topic. The edge that faces the topic stays when a text grows. */
interface PlaceBeside {
  readonly isLeft: boolean;
  /** Whether its middle stays when a text grows, as with centred sides, or its top. */
  readonly isCentered: boolean;
  /** Between the edges that face each other, and between the middles or tops. */
  readonly offset: Point;
}

export function relativePlace(host: Rect, box: Rect, isCentered: boolean): PlaceBeside {
  const isLeft = isLeftOf(box, host);
  const gap = isLeft ? box.right - host.left : box.left - host.right;
  const down = isCentered ? middleY(box) - middleY(host) : box.top - host.top;
  return { isLeft, isCentered, offset: new Point(gap, down) };
}

export function topLeftAt(
  { isLeft, isCentered, offset }: PlaceBeside,
  host: Rect,
  { width, height }: Rect,
): Point {
  const x = isLeft ? host.left - width : host.right;
  return new Point(x, isCentered ? middleY(host) - height / 2 : host.top).plus(offset);
}

/** Where a subtopic stood before it went aside, and where it went. */
export interface Aside {
  readonly from: PlaceBeside;
  /** From the top left corner of its topic to its own. */
  readonly to: Point;
}

/** How a topic and its subtopic stood before a change. */
interface Before {
  readonly host: Rect;
  readonly box: Rect;
  readonly isCentered: boolean;
}

/** Whether a subtopic with these boxes stands where it went. */
export const isStillAside = ({ to }: Aside, { host, box }: Pick<Before, 'host' | 'box'>): boolean =>
  isSamePlace(to, box.topLeft.minus(host.topLeft));

/** The only thing that hangs on a topic, if it is a subtopic without anything below it. */
export function singleSubtopicOf(topic: Topic): Topic | undefined {
  const [first, ...more] = directlyBelow(topic);
  const isSingle = more.length === 0 && first?.isSubtopic && first.isVisible;
  return isSingle && directlyBelow(first).length === 0 ? first : undefined;
}

/**
 * The only subtopic of a floating topic. When it changes, it goes aside alone, so that the topic can stay where a user has put it.
 * At its next change, it first comes back.
 */
export class SingleSubtopic {
  readonly #tree: Footprint;
  readonly #subtopic: Footprint;
  readonly #from: PlaceBeside;
  #isAside: boolean;
  readonly #hasComeBack: boolean;

  /** `last` tells where it has gone earlier. It comes back only if `hasChanged`, not when only its topic has changed. */
  constructor(
    private readonly root: Topic,
    topic: Topic,
    private readonly branches: Branches,
    { host, box, isCentered }: Before,
    last: Aside | undefined,
    hasChanged: boolean,
  ) {
    this.#tree = branches.footprintOf(root);
    this.#subtopic = branches.footprintOf(topic);
    const wasAside = last !== undefined && isStillAside(last, { host, box });
    this.#from = wasAside ? last.from : relativePlace(host, box, isCentered);
    this.#isAside = wasAside && !hasChanged;
    this.#hasComeBack = wasAside && hasChanged;
    if (this.#hasComeBack) this.#moveTo(topLeftAt(this.#from, this.#tree.mainBox, this.#subtopic.mainBox));
  }

  get aside(): Aside | undefined {
    const to = this.#subtopic.mainBox.topLeft.minus(this.#tree.mainBox.topLeft);
    return this.#isAside ? { from: this.#from, to } : undefined;
  }

  /** Whether it has come back to where something else stands now. It doesn't push that away, however small it is. */
  hasLostPlace(trees: readonly Footprint[]): boolean {
    if (!this.#hasComeBack) return false;
    const subtopic = this.#subtopic;
    subtopic.mayStandOnLines = true;
    subtopic.isInBoundary = this.#tree.reachesIntoBoundary;
    return trees.some((other) => other !== this.#tree && subtopic.partsCollideWith(other));
  }

  /** Returns false if no place is free for it. */
  goAside(others: readonly Footprint[]): boolean {
    const start = this.#subtopic.mainBox.topLeft;
    for (const spot of this.#spotsAside(others)) {
      this.#moveTo(spot);
      if (others.some((other) => this.#tree.partsCollideWith(other))) continue;
      this.#isAside = true;
      return true;
    }
    this.#moveTo(start);
    return false;
  }

  #moveTo(topLeft: Point): void {
    this.#subtopic.moveTo(topLeft);
    this.#tree.removeParts();
    this.branches.assemble(this.root, this.#tree);
  }

  /**
   * Free places above and below others, on both sides of the topic. Those that are also clear of lines come before those that may be
   * on lines; within each kind, the nearest come first.
   */
  #spotsAside(others: readonly Footprint[]): Point[] {
    const host = this.#tree.mainBox;
    const subtopic = this.#subtopic;
    const { topLeft: start, right } = subtopic.mainBox;
    const obstacles = [new Footprint(host), ...others];
    const opposite = new Point(host.left + host.right - right, start.y);
    subtopic.isInBoundary = this.#tree.reachesIntoBoundary;
    return [false, true].flatMap((mayStandOnLines) => {
      subtopic.mayStandOnLines = mayStandOnLines;
      const spots = [start, opposite].flatMap((place) => {
        subtopic.moveTo(place);
        const offsets = (['up', 'down'] as const).map((to) => subtopic.offsetToClear(obstacles, to));
        return offsets.filter(({ length }) => length <= MAX_ASIDE).map((offset) => place.plus(offset));
      });
      return spots.sort((a, b) => a.distanceTo(start) - b.distanceTo(start));
    });
  }
}
