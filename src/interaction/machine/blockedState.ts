import type { IMapItem } from '../../model/live/item.ts';
import { isActedOn } from '../../model/live/selection.ts';
import { AState } from './state.ts';

/** The map answers nothing while a note is written, an export runs, or the like. */
export class BlockedState extends AState {
  override onPressLost(): void {}

  /** What others delete stays as long as somebody may be writing its note or choosing its picture. */
  override holds(item?: IMapItem): boolean {
    return isActedOn(item);
  }
}
