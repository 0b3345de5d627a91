import type { Rect } from '../../../foundation/geometry/rect.ts';

/** Number of items in a run. */
const RUN_LENGTH = 32;

interface Placed {
  readonly bounds: Rect;
}

interface Run<T> {
  readonly bounds: Rect;
  readonly members: T[];
}

/**
 * Finds items by their place on the map. Items that are added one after the other mostly lie side by side. So they are kept
 * in runs with a common box, and a search skips whole runs.
 */
export class PlaceIndex<T extends Placed> {
  readonly #runs: Run<T>[] = [];
  size = 0;

  constructor(members: readonly T[] = []) {
    for (const member of members) this.add(member);
  }

  add(member: T): void {
    this.size++;
    const last = this.#runs.at(-1);
    if (last && last.members.length < RUN_LENGTH) {
      last.members.push(member);
      last.bounds.include(member.bounds);
    } else this.#runs.push({ bounds: member.bounds.getCopy(), members: [member] });
  }

  get bottom(): number {
    return this.#runs.reduce((bottom, { bounds }) => Math.max(bottom, bounds.bottom), 0);
  }

  /** All items of the runs whose area passes the test. Not every one of these items has to pass it. */
  candidates(isNear: (area: Rect) => boolean): T[] {
    const found: T[] = [];
    for (const { bounds, members } of this.#runs) if (isNear(bounds)) found.push(...members);
    return found;
  }
}
