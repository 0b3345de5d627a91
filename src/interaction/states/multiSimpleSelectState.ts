import type { GestureArgs } from '../machine/events.ts';
import { MultiBaseState } from './multiBaseState.ts';

/** Selects several items by touch, until the page or the host ends it. Topics stay where they are. */
export class MultiSimpleSelectState extends MultiBaseState {
  drag({ center }: GestureArgs): void {
    if (this.press && !this.press.topic) this.go('MultiSimplePrePanMapState', this.press.start, center);
  }

  override quit(): void {
    this.goIdle();
  }
}
