import type { Rect } from '../../../foundation/geometry/rect.ts';
import { boundaryOutline } from '../../../shapes/boundaryOutlines.ts';
import type { Topic } from '../items/topic.ts';
import { boxOf } from '../measures/boxOf.ts';
import { tieBox } from '../measures/tieBox.ts';
import { directlyBelow } from '../walks.ts';
import { type Change, Footprint, footprintWithoutText, type LazyBranch } from './footprint.ts';
import { areasWithBoundaries, roomForBoundaries } from './nestedBoundaries.ts';

/** Branches keep more room to others than single topics, so that there can be a boundary between them. */
export const MARGIN = { branch: 24, topic: 12 };

export const NOW = {
  boxOf,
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

/** The footprints of a map's branches. */
export class Branches {
  readonly #footprints = new Map<Topic, Footprint>();
  /** Made for the first lazy branch. */
  #areaOf: ReturnType<typeof areasWithBoundaries> | undefined;

  constructor(
    private readonly state = NOW,
    /** Changed topics and their ancestors. The caller assembles their branches from the leaves up, by `assemble`. */
    private readonly affected: ReadonlyMap<Topic, Change> = new Map(),
    /** Has the branches of all other topics, which are reused. */
    private readonly fallback?: Branches,
  ) {}

  /** The footprint of a topic's branch. Its parts are added only when something comes near: most are far from any change. */
  readonly footprintOf = (topic: Topic): Footprint => {
    const known = this.#footprints.get(topic);
    if (known) return known;
    if (this.fallback && !this.affected.has(topic)) return this.fallback.footprintOf(topic);
    const { state } = this;
    const isComplete = this.affected.has(topic) || directlyBelow(topic).length === 0;
    const lazyBranch = isComplete ? undefined : this.#lazyBranchOf(topic);
    const branch = new Footprint(
      state.boxOf(topic),
      this.affected.get(topic),
      marginOf(topic, state),
      lazyBranch,
    );
    const boundaryCount = state.boundaryCount(topic);
    if (boundaryCount > 1) branch.addBoundaryRoom(roomForBoundaries(boundaryCount));
    if (boundaryCount > 0)
      branch.lineAround = (points) =>
        topic.boundaries.reduce(
          (inside, { boundaryShape }) => boundaryOutline(boundaryShape.getValue(), inside).outer,
          points,
        );
    this.#footprints.set(topic, branch);
    return branch;
  };

  /** Where the topic itself stands. */
  readonly boxOf = (topic: Topic): Rect => this.footprintOf(topic).mainBox;

  /** The whole area of a branch. */
  readonly boundsOf = (topic: Topic): Rect => this.footprintOf(topic).bounds;

  #lazyBranchOf(topic: Topic): LazyBranch {
    this.#areaOf ??= areasWithBoundaries(topic.map);
    return {
      bounds: this.#areaOf(topic),
      addParts: (branch) => {
        // The branch may have been moved since, so its parts have to follow.
        const offset = branch.mainBox.topLeft.minus(this.state.boxOf(topic).topLeft);
        for (const part of directlyBelow(topic)) this.footprintOf(part).moveBy(offset);
        this.assemble(topic, branch);
      },
    };
  }

  /** The footprint of a topic's branch, if `footprintOf` was called for it before. */
  knownFootprintOf(topic: Topic): Footprint | undefined {
    return this.#footprints.get(topic);
  }

  /** The branches of the subtopics and the lines to them. What a collapsed topic hides is kept in order, but takes no room. */
  partsOf(topic: Topic, branch = this.footprintOf(topic)): Footprint[] {
    if (this.state.isFolded(topic)) return [];
    const parts = this.state.childrenOf(topic).map(this.footprintOf);
    const lineTo = ({ mainBox }: Footprint) => tieBox(topic, branch.mainBox, mainBox);
    if (this.affected.has(topic))
      return [...parts, ...parts.map((part) => footprintWithoutText(lineTo(part), part.ownChange))];
    // These parts are never compared without their lines, so each takes in its own.
    for (const part of parts) part.add(lineTo(part));
    return parts;
  }

  assemble(topic: Topic, branch = this.footprintOf(topic), parts = this.partsOf(topic, branch)): void {
    const callouts = this.state.calloutsOf(topic).map(this.footprintOf);
    for (const part of [...parts, ...callouts]) branch.addPart(part);
    // A boundary takes the whole area: its line would cross a topic that stands in a free corner.
    if (parts.length > 0 && this.state.boundaryCount(topic) > 0) branch.fillGaps();
  }
}
