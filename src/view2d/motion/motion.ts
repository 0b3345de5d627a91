import type { PMapDocument } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import type { PassingValues } from './passingValues.ts';

/** One part of a motion. */
export interface Stage {
  /** Milliseconds. */
  readonly duration: number;
  /** The map is drawn as it was before the change. */
  readonly isBefore?: boolean;
  /** Says what the frame shows otherwise than the map has it, some milliseconds after the stage has begun. */
  show(values: PassingValues, elapsed: number): void;
}

/**
 * How a change shows when it has been made: the stages follow each other, and then the map is shown as it is. Without
 * any it is so at once.
 */
export type Motion = (changes: NotedChanges, map: PMapDocument) => readonly Stage[];
