import type { Point } from '../../../foundation/geometry/point.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { directlyBelow } from '../walks.ts';
import type { Branches } from './branches.ts';
import { SPACING } from './column.ts';
import { Footprint } from './footprint.ts';
import { boxBeside, moveIfFree } from './homes.ts';

/** How far above or below its place it may go. */
const MAX_ASIDE = 2 * SPACING.main;

/** The only thing that hangs on a topic, if it is a subtopic without anything below it. */
export function singleSubtopicOf(topic: Topic): Topic | undefined {
  const [first, ...more] = directlyBelow(topic);
  const isSingle = more.length === 0 && first?.isSubtopic && first.isVisible;
  return isSingle && directlyBelow(first).length === 0 ? first : undefined;
}

/** The only subtopic of a floating topic. It goes aside alone, so that the topic can stay where a user has put it. */
export class SingleSubtopic {
  #home;

  constructor(
    private readonly root: Topic,
    private readonly topic: Topic,
    private readonly branches: Branches,
    private readonly hasChanged: boolean,
  ) {
    this.#home = topic.map.homes.of(topic);
  }

  moveBy(offset: Point): void {
    const { root, topic, branches } = this;
    const tree = branches.footprintOf(root);
    branches.footprintOf(topic).moveBy(offset);
    tree.removeParts();
    branches.assemble(root, tree);
  }

  get #wayHome(): Point {
    return this.topic.map.homes.wayHome(this.topic, this.branches.movedBox);
  }

  comeBack(isFree: () => boolean): boolean {
    const isBack = moveIfFree(this, this.#wayHome, isFree);
    if (isBack) this.#home = undefined;
    return isBack;
  }

  /**
   * Returns false if it is not the subtopic that is in the way, or if no place near its home is free. Places that are clear of lines
   * come before others.
   */
  goAside(others: readonly Footprint[], isFree: () => boolean): boolean {
    if (!this.#home && !this.hasChanged) return false;
    const { root, topic, branches } = this;
    const [tree, subtopic] = [root, topic].map(branches.footprintOf) as [Footprint, Footprint];
    const obstacles = [new Footprint(tree.mainBox), ...others];
    const wayHome = this.#wayHome;
    this.moveBy(wayHome);
    subtopic.isInBoundary = tree.reachesIntoBoundary;
    const offsets = [false, true].flatMap((mayStandOnLines) => {
      subtopic.mayStandOnLines = mayStandOnLines;
      const ways = (['up', 'down'] as const).map((to) => subtopic.offsetToClear(obstacles, to));
      return ways.filter(({ length }) => length <= MAX_ASIDE).sort((a, b) => a.length - b.length);
    });
    const hasGone = offsets.some((offset) => moveIfFree(this, offset, isFree));
    if (hasGone) this.#home ??= { place: boxBeside(topic, boxWithImage).topLeft };
    else this.moveBy(wayHome.times(-1));
    return hasGone;
  }

  noteHome(): void {
    this.topic.map.homes.set(this.topic, this.#home, this.branches.movedBox);
  }
}
