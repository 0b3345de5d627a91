import type { Topic } from '../items/topic.ts';

/** What the map and its past don't tell `makeRoom`: its caller does. */
export interface RoomRules {
  /**
   * Whether the whole side on which this subtopic stands gets the usual spacing, and is centred on its topic, wherever its branches
   * were before.
   */
  usesDefaultSpacing(subtopic: Topic): boolean;
  /** Whether the subtopic has followed the edge of its topic already, where that got wider or narrower. */
  hasFollowedEdge(subtopic: Topic): boolean;
  /**
   * Branches that have come back to a former place, with the heights of their upper edges there. They get rows of their own, where a
   * dropped one may stand beside those of others.
   */
  readonly returned: ReadonlyMap<Topic, number>;
}

/** The rules after an edit. */
export const USUAL_RULES: RoomRules = {
  usesDefaultSpacing: () => false,
  hasFollowedEdge: () => false,
  returned: new Map(),
};
