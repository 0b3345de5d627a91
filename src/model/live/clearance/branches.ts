import type { Rect } from '../../../foundation/geometry/rect.ts';
import { Thickness } from '../../../foundation/geometry/thickness.ts';
import { boundaryOutline, MAX_LINE_DISTANCE } from '../../../shapes/boundaryOutlines.ts';
import type { MapItem } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { tieBox } from '../measures/tieBox.ts';
import { branchesWithCallouts, directlyBelow, withDependencies } from '../walks.ts';
import { MARGIN } from './column.ts';
import { type Change, Footprint, footprintWithoutText, TIE_SIDES } from './footprint.ts';

export const NOW = {
  boxAt: boxWithImage,
  childrenOf: ({ children }: Topic): readonly Topic[] => children,
  calloutsOf: ({ callouts }: Topic): readonly Topic[] => callouts,
  // In a branch that is hidden as a whole, a folded topic hides nothing more.
  isFolded: ({ isVisible, isFolded }: Topic): boolean => isVisible && isFolded,
  boundaryCount: ({ boundaries }: Topic): number => boundaries.length,
};

/** How a map is now, or was before it changed. */
export type TreeState = typeof NOW;

export const marginOf = (topic: Topic, state = NOW): number =>
  state.boundaryCount(topic) > 0 || state.childrenOf(topic).length > 0 ? MARGIN.branch : MARGIN.topic;

/** What several boundaries around a branch take beyond its margin. To the sides, they take nothing: that would reach the parent. */
function roomForBoundaries(count: number): Thickness {
  const height = (count - 1) * MAX_LINE_DISTANCE;
  return new Thickness(0, height, 0, height);
}

/** The footprints of a map's branches. */
export class Branches {
  readonly #footprints = new Map<Topic, Footprint>();
  #aroundBoundaries: ReadonlySet<MapItem> | undefined;

  constructor(
    private readonly state = NOW,
    /** Changed topics and their ancestors. The caller assembles their branches from the leaves up, by `assemble`. */
    private readonly affected: ReadonlyMap<Topic, Change> = new Map(),
    /** Has the branches of all other topics, which are reused. */
    private readonly fallback?: Branches,
  ) {}

  /** The footprint of a topic's branch. Mostly, its parts are added only when something comes near. */
  readonly footprintOf = (topic: Topic): Footprint => {
    const isAffected = this.affected.has(topic);
    if (this.fallback && !isAffected) return this.fallback.footprintOf(topic);
    const known = this.#footprints.get(topic);
    if (known) return known;
    if (isAffected || directlyBelow(topic).length === 0) return this.#create(topic);
    this.#aroundBoundaries ??= withDependencies(topic.map.boundaries);
    if (this.#aroundBoundaries.has(topic)) {
      // How much room the boundaries inside take is known only when all of them are there. The leaves come first.
      for (const each of this.#topicsAtBoundaries(topic, this.#aroundBoundaries).reverse())
        if (!this.#footprints.has(each)) this.assemble(each, this.#create(each));
      return this.footprintOf(topic);
    }
    const branch = this.#create(topic);
    branch.bounds = topic.box.branchArea(boxWithImage).grownBy(TIE_SIDES);
    branch.addParts = () => {
      // The branch may have been moved since, so its parts have to follow.
      const offset = branch.mainBox.topLeft.minus(this.state.boxAt(topic).topLeft);
      for (const part of directlyBelow(topic)) this.footprintOf(part).moveBy(offset);
      this.assemble(topic, branch);
    };
    return branch;
  };

  /** The topics of a branch on the way to its boundaries, and all inside these. Branches beside them can wait until needed. */
  #topicsAtBoundaries(start: Topic, around: ReadonlySet<MapItem>): Topic[] {
    const enclosed = new Set<Topic | null>();
    return branchesWithCallouts([start], (topic) => {
      const isEnclosed = enclosed.has(topic.parentTopic) || this.state.boundaryCount(topic) > 0;
      if (isEnclosed) enclosed.add(topic);
      return isEnclosed || around.has(topic);
    });
  }

  /** The topic itself, without what is below it. */
  #create(topic: Topic): Footprint {
    const { state } = this;
    const branch = new Footprint(state.boxAt(topic), this.affected.get(topic), marginOf(topic, state));
    const boundaryCount = state.boundaryCount(topic);
    const isAlone = state.isFolded(topic) || state.childrenOf(topic).length === 0;
    // Otherwise, `fillGaps` takes that room.
    if (boundaryCount > 1 && isAlone) branch.add(branch.mainBox.grownBy(roomForBoundaries(boundaryCount)));
    if (boundaryCount > 0)
      branch.lineAround = (points) =>
        topic.boundaries.reduce(
          (inside, { boundaryShape }) => boundaryOutline(boundaryShape.getValue(), inside).outer,
          points,
        );
    this.#footprints.set(topic, branch);
    return branch;
  }

  /** Where the topic itself stands. */
  readonly movedBox = (topic: Topic): Rect => this.footprintOf(topic).mainBox;

  /** The whole area of a branch. */
  readonly boundsOf = (topic: Topic): Rect => this.footprintOf(topic).bounds;

  /** The footprint of a topic's branch, if `footprintOf` was called for it before. */
  knownFootprintOf(topic: Topic): Footprint | undefined {
    return this.#footprints.get(topic);
  }

  /** The branches of the subtopics and the lines to them. What a folded topic hides is kept in order, but takes no room. */
  partsOf(topic: Topic, branch = this.footprintOf(topic)): Footprint[] {
    if (this.state.isFolded(topic)) return [];
    const parts = this.state.childrenOf(topic).map(this.footprintOf);
    const lines = parts.map(({ mainBox, ownChange }) =>
      footprintWithoutText(tieBox(topic, branch.mainBox, mainBox), ownChange),
    );
    return [...parts, ...lines];
  }

  assemble(topic: Topic, branch = this.footprintOf(topic), parts = this.partsOf(topic, branch)): void {
    const callouts = this.state.calloutsOf(topic).map(this.footprintOf);
    for (const part of [...parts, ...callouts]) branch.addPart(part);
    // A boundary takes the whole area: its line would cross a topic that stands in a free corner.
    const boundaryCount = this.state.boundaryCount(topic);
    if (parts.length > 0 && boundaryCount > 0) branch.fillGaps(roomForBoundaries(boundaryCount));
  }
}
