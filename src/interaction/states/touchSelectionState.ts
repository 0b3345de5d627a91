import type { GestureArgs } from '../machine/events.ts';
import { SelectionBaseState } from './selectionBaseState.ts';

/** Selects several items by touch, until the page or the host ends it. Topics stay where they are. */
export class TouchSelectionState extends SelectionBaseState {
  drag({ center }: GestureArgs): void {
    if (this.press && !this.press.topic) this.go('TouchSelectionPrePanState', this.press.start, center);
  }

  override quit(): void {
    this.goIdle();
  }
}
