import { PanMapState } from './panMapState.ts';

/** Pans the map while items are being selected with Ctrl or the command key. Ends when that key is released. */
export class MultiSelectionPanState extends PanMapState {
  kb_ctrl(): void {
    this.goIdle();
  }

  kb_super(): void {
    this.goIdle();
  }
}
