/**
 * Users may drag a subtopic to the opposite side of the topic on which its branch hangs, among the branches there. It is then
 * treated like a callout: it stays when its own branch makes room, and moves aside by itself.
 */
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { concat, preOrder } from '../walks.ts';
import type { TreeState } from './branches.ts';

const NONE: readonly Topic[] = [];

export class SubtopicsAcross {
  readonly #byParent = new Map<Topic, readonly Topic[]>();
  readonly #all = new Set<Topic>();

  /** Looks for such subtopics in the branches of the parents. `boxAt` has to give the boxes from before any has grown. */
  constructor(parents: Iterable<Topic>, boxAt: (topic: Topic) => Rect) {
    for (const parent of parents) {
      const found = findAcross(parent, boxAt).filter((topic) => !this.#all.has(topic));
      if (found.length > 0) this.#byParent.set(parent, found);
      for (const topic of found) this.#all.add(topic);
    }
  }

  get topics(): ReadonlySet<Topic> {
    return this.#all;
  }

  /** Such subtopics beside a parent, if visible. Those that a folded topic hides take no room. */
  readonly besideParent = (parent: Topic): readonly Topic[] =>
    this.#byParent.get(parent)?.filter(({ isVisible }) => isVisible) ?? NONE;

  /** The map as if such subtopics were callouts of the topics beside which they stand. */
  asCallouts(state: TreeState): TreeState {
    const { besideParent } = this;
    const all = this.#all;
    if (all.size === 0) return state;
    const withoutThem = (topics: readonly Topic[]) => topics.filter((topic) => !all.has(topic));
    return {
      boxAt: state.boxAt,
      isFolded: state.isFolded,
      boundaryCount: state.boundaryCount,
      childrenOf: (topic) => withoutThem(state.childrenOf(topic)),
      calloutsOf: (topic) => concat(state.calloutsOf(topic), besideParent(topic)),
    };
  }
}

/** Topics that are wholly on one side of the parent, while the subtopic at the start of their branch is on the other. */
function findAcross(parent: Topic, boxAt: (topic: Topic) => Rect): Topic[] {
  const { left, right } = boxAt(parent);
  const found: Topic[] = [];
  for (const child of parent.children) {
    const area = child.box.branchArea(boxWithImage);
    // Hardly any branch reaches beyond both edges of the parent.
    if (area.left >= left || area.right <= right) continue;
    const isOnLeft = boxAt(child).right <= left;
    const continues = (topic: Topic) => {
      const [box, parentBox] = [boxAt(topic), boxAt(topic.parentTopic ?? parent)];
      if (isOnLeft ? box.left >= right : box.right <= left) found.push(topic);
      // Goes on only while each topic is further out than its parent: a branch that turns back to the parent stays in one piece.
      return isOnLeft ? box.right <= parentBox.left : box.left >= parentBox.right;
    };
    preOrder([child], ({ children }) => children, continues);
  }
  return found;
}
