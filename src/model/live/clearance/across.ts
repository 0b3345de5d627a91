/**
 * A hand may put a subtopic to the other side of the topic on which its branch hangs, among the branches there. It then stands
 * there as a callout does: it stays when its branch makes room, and goes aside by itself.
 */
import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { joined, walkDown } from '../walks.ts';
import { boxOf } from './boxOf.ts';
import type { Look } from './branches.ts';

const NONE: readonly PTopic[] = [];

export class Across {
  private readonly byHost = new Map<PTopic, readonly PTopic[]>();
  private readonly all = new Set<PTopic>();

  /** Looks for them around these topics. The boxes are those from before any has grown. */
  constructor(hosts: Iterable<PTopic>, boxAt: (topic: PTopic) => RectF) {
    for (const host of hosts) {
      const found = beyond(host, boxAt).filter((topic) => !this.all.has(topic));
      if (found.length > 0) this.byHost.set(host, found);
      for (const topic of found) this.all.add(topic);
    }
  }

  get topics(): Iterable<PTopic> {
    return this.all;
  }

  /** What a collapsed topic hides takes no room. */
  readonly besides = (host: PTopic): readonly PTopic[] =>
    this.byHost.get(host)?.filter(({ isVisible }) => isVisible) ?? NONE;

  /** The map as if they hung on the topics beside which they stand. */
  asCallouts(at: Look): Look {
    const { all, besides } = this;
    if (all.size === 0) return at;
    const withoutThem = (topics: readonly PTopic[]) => topics.filter((topic) => !all.has(topic));
    return {
      boxOf: at.boxOf,
      isFolded: at.isFolded,
      isBounded: at.isBounded,
      childrenOf: (topic) => withoutThem(at.childrenOf(topic)),
      calloutsOf: (topic) => joined(at.calloutsOf(topic), besides(topic)),
    };
  }
}

/** What stands wholly beyond the host, seen from the subtopic on whose branch it hangs. */
function beyond(host: PTopic, boxAt: (topic: PTopic) => RectF): PTopic[] {
  const { left, right } = boxAt(host);
  const found: PTopic[] = [];
  for (const child of host.children) {
    const area = child.box.branchArea(boxOf);
    // Hardly any branch reaches round it.
    if (area.left >= left || area.right <= right) continue;
    const isOnLeft = boxAt(child).right <= left;
    const goesOn = (topic: PTopic) => {
      const [box, before] = [boxAt(topic), boxAt(topic.pTarent ?? host)];
      if (isOnLeft ? box.left >= right : box.right <= left) found.push(topic);
      // Only while each topic stands further out than its parent. What comes back to the host stays in one piece.
      return isOnLeft ? box.right <= before.left : box.left >= before.right;
    };
    walkDown([child], ({ children }) => children, goesOn);
  }
  return found;
}
