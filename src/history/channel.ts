/** How the history reaches the other people who have the same map open. */
import type { Guid } from '../foundation/guid.ts';
import type { MapObject } from '../model/live/item.ts';
import type { EditAction, EditRecord, MethodAction } from './changeRecords.ts';

/** The actions of a step that delete items, by the identifiers of these items. */
export type Deletions = ReadonlyMap<Guid | undefined, MethodAction>;

export interface SharingChannel {
  /** Others are in the map: items show who changed them. */
  readonly isOngoing: boolean;
  /** Whether an undo or redo skips this action of its step, since others have worked on the item after the step. */
  leavesToOthers?(item: MapObject, action: EditAction, deletions: Deletions): boolean;
  /** Sends the records of one step, or of a group of steps. A group is empty if its edits have changed nothing. */
  send(edits: readonly EditRecord[]): void;
}

/** The channel of a map that nobody shares. */
export const notShared: SharingChannel = {
  isOngoing: false,
  send: () => {},
};
