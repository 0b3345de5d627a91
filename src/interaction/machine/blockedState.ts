import type { MapObject } from '../../model/live/item.ts';
import { isActedOn } from '../../model/live/selection.ts';
import { InteractionState } from './state.ts';

/** Ignores all input on the map, for example while a note is edited or an export runs. */
export class BlockedState extends InteractionState {
  override onPressCancel(): void {}

  /** Other users' changes to the selected items wait: an open panel may be editing their note or picture. */
  override isBusyWith(item?: MapObject): boolean {
    return isActedOn(item);
  }
}
