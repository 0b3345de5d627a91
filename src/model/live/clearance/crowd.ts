import type { RectF } from '../../../foundation/rect.ts';
import type { Space } from './space.ts';

/** Neighbours that are looked at together. */
const RUN = 32;

interface Run {
  readonly around: RectF;
  readonly spaces: Space[];
}

/** What has found its place. Who comes mostly stands beside the last one, so runs of them are passed over as one. */
export class Crowd {
  private readonly runs: Run[] = [];

  add(space: Space): void {
    const last = this.runs.at(-1);
    if (last && last.spaces.length < RUN) {
      last.spaces.push(space);
      last.around.union(space.around);
    } else this.runs.push({ around: space.around.getCopy(), spaces: [space] });
  }

  get bottom(): number {
    return this.runs.reduce((bottom, { around }) => Math.max(bottom, around.bottom), 0);
  }

  /** Those of the runs whose area is there. */
  where(isThere: (area: RectF) => boolean): Space[] {
    return this.runs.flatMap(({ around, spaces }) => (isThere(around) ? spaces : []));
  }
}
