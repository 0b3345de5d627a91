import { InteractionState } from '../../../interaction/machine/state.ts';
import type { MindMap } from '../../../model/live/map.ts';
import type { Replays } from '../replays.ts';

/** Recorded views are played as slides. The map ignores pointer and keys until the end, or until the slides are stopped. */
export class AnimatePresentation2DState extends InteractionState {
  constructor(
    private readonly replays: Replays,
    private readonly played: MindMap,
  ) {
    super();
  }

  override onEntry(): void {
    this.played.overlays.isPresented = true;
    this.replays.slides(this.played);
  }

  override onExit(): void {
    this.played.overlays.isPresented = false;
    this.replays.interrupt(this.played);
  }

  override onPressCancel(): void {}
}
