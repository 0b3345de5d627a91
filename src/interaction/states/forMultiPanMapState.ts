import { PanMapState } from './panMapState.ts';

/** Pans between two selections; it ends with Ctrl or the command key, as selecting does. */
export class ForMultiPanMapState extends PanMapState {
  kb_ctrl(): void {
    this.goIdle();
  }

  kb_super(): void {
    this.goIdle();
  }
}
