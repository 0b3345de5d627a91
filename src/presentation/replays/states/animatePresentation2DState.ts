import { AState } from '../../../interaction/machine/state.ts';
import type { PMapDocument } from '../../../model/live/map.ts';
import type { Replays } from '../replays.ts';

/** Recorded views are played as slides. The map ignores pointer and keys until the end, or until the slides are stopped. */
export class AnimatePresentation2DState extends AState {
  constructor(
    private readonly replays: Replays,
    private readonly played: PMapDocument,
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

  override onPressLost(): void {}
}
