import { PanMapState } from './panMapState.ts';

/** Pans the map while items are being selected by touch. */
export class TouchSelectionPanState extends PanMapState {
  protected override goBack(): void {
    this.go('TouchSelectionState');
  }

  override quit(): void {
    this.goIdle();
  }
}
