import { PanMapState } from './panMapState.ts';

/** Pans between two selections by touch. */
export class MultiSimplePanMapState extends PanMapState {
  protected override goHome(): void {
    this.go('MultiSimpleSelectState');
  }

  override quit(): void {
    this.goIdle();
  }
}
