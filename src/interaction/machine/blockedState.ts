import type { IMapItem } from '../../model/live/item.ts';
import { isActedOn } from '../../model/live/selection.ts';
import { AState } from './state.ts';

/** Ignores all input on the map, for example while a note is edited or an export runs. */
export class BlockedState extends AState {
  override onPressLost(): void {}

  /** Other users' changes to the selected items wait: an open panel may be editing their note or picture. */
  override isBusyWith(item?: IMapItem): boolean {
    return isActedOn(item);
  }
}
