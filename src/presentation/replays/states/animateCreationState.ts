import type { GestureArgs } from '../../../interaction/machine/events.ts';
import type { MindMap } from '../../../model/live/map.ts';
import type { Replays } from '../replays.ts';
import { PresentingState } from './presentingState.ts';

/** A replay shows how the map was created, item by item. */
export class AnimateCreationState extends PresentingState {
  protected readonly presentation = 'AnimateCreationState';

  /** `begins` is the map whose replay is to begin. Without it, the state returns to a running replay, as after a pan. */
  constructor(
    replays: Replays,
    private readonly begins?: MindMap,
  ) {
    super(replays);
  }

  override onEntry(): void {
    super.onEntry();
    if (this.begins) this.replays.creation(this.begins);
  }

  override touch(args: GestureArgs): void {
    super.touch(args);
    this.viewport.zoomMapRemember(this.onMap(args.center));
  }

  /** Ends the replay, and tells the page, since its button may have begun it. */
  kb_esc_down(): void {
    this.replays.interrupt(this.map);
  }

  pinchin({ gesture }: GestureArgs): void {
    this.viewport.zoomMapPinch(gesture.scale);
  }

  pinchout(args: GestureArgs): void {
    this.pinchin(args);
  }
}
