import { AState } from '../machine/state.ts';

/** The options of the quick menu are no thing to draw out: whoever lets go has only closed the menu. */
export class DragMenuOptionsState extends AState {
  dragend(): void {
    this.goIdle();
  }

  override onExit(): void {
    this.mapVC.setQuickMenuPos(null);
  }
}
