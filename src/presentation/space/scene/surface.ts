import type { Side } from './description.ts';

/** Where texts and pictures stand. */
export interface Surface {
  readonly seenFrom: Side;
  readonly z: number;
  /** The depth of what lies so far before it, for those who look at it. */
  before(distance: number): number;
}

export const surfaceOf = (seenFrom: Side, z: number): Surface => ({
  seenFrom,
  z,
  before: (distance) => (seenFrom === 'front' ? z + distance : z - distance),
});
