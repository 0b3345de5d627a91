import { closeQuickMenu } from '../../model/live/overlays.ts';
import { InteractionState } from '../machine/state.ts';

/** A drag that began on the options button of the quick menu. It creates nothing: its end only closes the menu. */
export class DragMenuOptionsState extends InteractionState {
  dragend(): void {
    this.goIdle();
  }

  override onExit(): void {
    closeQuickMenu(this.map);
  }
}
