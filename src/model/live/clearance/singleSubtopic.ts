import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { directlyBelow } from '../walks.ts';
import type { Branches } from './branchSpaces.ts';
import { STEP } from './column.ts';
import { middleY } from './keepSteps.ts';
import { isStillAt, Space } from './space.ts';

/** How far above or below its place it may go. */
const MAX_ASIDE = 2 * STEP.main;

/** Where a subtopic stands beside its topic: the middle of the edge that faces the topic, which stays when a text grows. */
interface PlaceBeside {
  readonly isLeft: boolean;
  readonly offset: Point;
}

export function placeBeside(host: Rect, box: Rect): PlaceBeside {
  const isLeft = isLeftOf(box, host);
  const gap = isLeft ? box.right - host.left : box.left - host.right;
  return { isLeft, offset: new Point(gap, middleY(box) - middleY(host)) };
}

function topLeftAt({ isLeft, offset }: PlaceBeside, host: Rect, { width, height }: Rect): Point {
  const x = isLeft ? host.left - width : host.right;
  return new Point(x, middleY(host) - height / 2).plus(offset);
}

/** Where a subtopic stood before it went aside, and where it went. */
export interface Aside {
  readonly from: PlaceBeside;
  readonly to: PlaceBeside;
}

/** The only thing that hangs on a topic, if it is a subtopic without anything below it. */
export function singleSubtopicOf(topic: Topic): Topic | undefined {
  const [first, ...more] = directlyBelow(topic);
  const isSingle = more.length === 0 && first?.isSubtopic && first.isVisible;
  return isSingle && directlyBelow(first).length === 0 ? first : undefined;
}

/**
 * The only subtopic of a floating topic, which has just changed. It goes aside alone, so that the topic can stay where a user has put
 * it. At its next change, it first comes back.
 */
export class SingleSubtopic {
  readonly #tree: Space;
  readonly #space: Space;
  readonly #from: PlaceBeside;
  #isAside = false;

  /** `before` is its place before the change, and `last` tells where it has gone earlier. */
  constructor(
    private readonly root: Topic,
    topic: Topic,
    private readonly branches: Branches,
    before: PlaceBeside,
    last: Aside | undefined,
  ) {
    this.#tree = branches.spaceOf(root);
    this.#space = branches.spaceOf(topic);
    const wasAside = last?.to.isLeft === before.isLeft && isStillAt(last.to.offset, before.offset);
    this.#from = wasAside ? last.from : before;
    if (wasAside) this.#moveTo(topLeftAt(last.from, this.#tree.mainBox, this.#space.mainBox));
  }

  get aside(): Aside | undefined {
    const to = placeBeside(this.#tree.mainBox, this.#space.mainBox);
    return this.#isAside ? { from: this.#from, to } : undefined;
  }

  /** Returns false if no place is free for it. */
  goAside(others: readonly Space[]): boolean {
    const start = this.#space.mainBox.topLeft;
    this.#isAside = this.#spotsAside(others).some((spot) => {
      this.#moveTo(spot);
      return !others.some((other) => this.#tree.partsCollideWith(other));
    });
    if (!this.#isAside) this.#moveTo(start);
    return this.#isAside;
  }

  #moveTo(topLeft: Point): void {
    this.#space.moveTo(topLeft);
    this.#tree.removeParts();
    this.branches.assemble(this.root, this.#tree);
  }

  /**
   * Free places above and below others, on both sides of the topic. Those that are also clear of lines come before those that may be
   * on lines; within each kind, the nearest come first.
   */
  #spotsAside(others: readonly Space[]): Point[] {
    const host = this.#tree.mainBox;
    const subtopic = this.#space;
    const { topLeft: start, right } = subtopic.mainBox;
    const obstacles = [new Space(host), ...others];
    const opposite = new Point(host.left + host.right - right, start.y);
    subtopic.isInBoundary = this.#tree.isInBoundary;
    return [false, true].flatMap((mayBeOnLines) => {
      // Lines are not in the way of what a user has placed.
      subtopic.isPlacedByUser = mayBeOnLines;
      const spots = [start, opposite].flatMap((place) => {
        subtopic.moveTo(place);
        const offsets = (['up', 'down'] as const).map((to) => subtopic.offsetToClear(obstacles, to));
        return offsets.filter(({ length }) => length <= MAX_ASIDE).map((offset) => place.plus(offset));
      });
      return spots.sort((a, b) => a.distanceTo(start) - b.distanceTo(start));
    });
  }
}
