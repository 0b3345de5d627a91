/** How the history reaches the other people who have the same map open. */
import type { GuidD } from '../foundation/guid.ts';
import type { IMapItem } from '../model/live/item.ts';
import type { TRAction, TRMain, TRMethod } from './changeRecords.ts';

/** The actions of a step that delete items, by the identifiers of these items. */
export type Deletions = ReadonlyMap<GuidD | undefined, TRMethod>;

export interface SharingChannel {
  /** Others are in the map: items show who changed them. */
  readonly isOngoing: boolean;
  /** Whether an undo or redo skips this action of its step, since others have worked on the item after the step. */
  leavesToOthers?(item: IMapItem, action: TRAction, deletions: Deletions): boolean;
  /** Sends one record, or a group that belongs together. */
  send(edit: TRMain | readonly TRMain[]): void;
  /** Called when the map was saved with all edits: what was exchanged until now may be dropped. */
  clearAfterSave(onCleared?: () => void): void;
}

/** The channel of a map that nobody shares. */
export const notShared: SharingChannel = {
  isOngoing: false,
  send: () => {},
  clearAfterSave: (onCleared) => onCleared?.(),
};
