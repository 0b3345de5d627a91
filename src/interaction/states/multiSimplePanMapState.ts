import { PanMapState } from './panMapState.ts';

/** Pans the map while items are being selected by touch. */
export class MultiSimplePanMapState extends PanMapState {
  protected override goBack(): void {
    this.go('MultiSimpleSelectState');
  }

  override quit(): void {
    this.goIdle();
  }
}
