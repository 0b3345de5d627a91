import type { SeenFrom } from './description.ts';

/** The front or back of a topic, on which its text and pictures are placed. */
export interface TopicSurface {
  readonly seenFrom: SeenFrom;
  readonly z: number;
  /** The z of something at this distance in front of the surface, seen from its own side. */
  before(distance: number): number;
}

export const surfaceOf = (seenFrom: SeenFrom, z: number): TopicSurface => ({
  seenFrom,
  z,
  before: (distance) => (seenFrom === 'front' ? z + distance : z - distance),
});
