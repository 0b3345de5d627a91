import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import type { PassingValues } from './passingValues.ts';

/** One part of an animation. */
export interface MotionStage {
  /** Milliseconds. */
  readonly duration: number;
  /** The map is drawn as it was before the change. */
  readonly isBefore?: boolean;
  /** Sets the values that a frame shows instead of the map's real ones, `elapsed` milliseconds after the stage's start. */
  show(values: PassingValues, elapsed: number): void;
}

/**
 * Returns the animation for a change that was made: stages, which run one after the other. Then the map's real state is shown;
 * without any stage, at once.
 */
export type Motion = (changes: MapChange, map: MindMap) => readonly MotionStage[];
