import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** Two fingers zoom about the place of the press, which the idle state has remembered. */
export class PinchToZoomState extends InteractionState {
  constructor(private readonly first: GestureArgs) {
    super();
  }

  override onEntry(): void {
    this.pinchin(this.first);
  }

  pinchin({ gesture }: GestureArgs): void {
    this.viewport.zoomMapPinch(gesture.scale);
  }

  pinchout(args: GestureArgs): void {
    this.pinchin(args);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle();
  }
}
