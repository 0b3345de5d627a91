import type { Rect } from '../../../foundation/geometry/rect.ts';

/** Number of items in a run. */
const RUN = 32;

interface Standing {
  readonly around: Rect;
}

interface Run<T> {
  readonly around: Rect;
  readonly members: T[];
}

/**
 * Finds items by their place on the map. Items that are added one after the other mostly lie side by side. So they are kept
 * in runs with a common box, and a search skips whole runs.
 */
export class PlaceIndex<T extends Standing> {
  private readonly runs: Run<T>[] = [];
  size = 0;

  constructor(members: readonly T[] = []) {
    for (const member of members) this.add(member);
  }

  add(member: T): void {
    this.size++;
    const last = this.runs.at(-1);
    if (last && last.members.length < RUN) {
      last.members.push(member);
      last.around.union(member.around);
    } else this.runs.push({ around: member.around.getCopy(), members: [member] });
  }

  get bottom(): number {
    return this.runs.reduce((bottom, { around }) => Math.max(bottom, around.bottom), 0);
  }

  /** All items of the runs whose area passes the test. Not every one of these items has to pass it. */
  candidates(isThere: (area: Rect) => boolean): T[] {
    const found: T[] = [];
    for (const { around, members } of this.runs) if (isThere(around)) found.push(...members);
    return found;
  }
}
