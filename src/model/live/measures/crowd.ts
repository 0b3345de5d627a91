import type { RectF } from '../../../foundation/rect.ts';

/** Neighbours that are looked at together. */
const RUN = 32;

interface Standing {
  readonly around: RectF;
}

interface Run<T> {
  readonly around: RectF;
  readonly members: T[];
}

/**
 * Things on a map, to be found by their place. Each mostly stands beside the one that was added before it, so that whole runs
 * of them can be passed over.
 */
export class Crowd<T extends Standing> {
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

  /** Those of the runs whose area is there. */
  where(isThere: (area: RectF) => boolean): T[] {
    const found: T[] = [];
    for (const { around, members } of this.runs) if (isThere(around)) found.push(...members);
    return found;
  }
}
