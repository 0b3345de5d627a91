import type { GestureArgs } from '../../../interaction/machine/events.ts';
import type { PMapDocument } from '../../../model/live/map.ts';
import type { Replays } from '../replays.ts';
import { PresentingState } from './presentingState.ts';

/** The map is built again, item by item. */
export class AnimateCreationState extends PresentingState {
  protected readonly flag = 'isAnimateCreation';

  /** Without a map, it returns to a replay that goes on. */
  constructor(
    replays: Replays,
    private readonly begins?: PMapDocument,
  ) {
    super(replays);
  }

  override onEntry(): void {
    super.onEntry();
    if (this.begins) this.replays.creation(this.begins);
  }

  override touch(args: GestureArgs): void {
    super.touch(args);
    this.mapVC.zoomMapRemember(args.center);
  }

  /** The page hears of it, whose button may have begun the replay. */
  kb_esc_down(): void {
    this.replays.giveWay(this.map);
  }

  pinchin({ gesture }: GestureArgs): void {
    this.mapVC.zoomMapPinch(gesture.scale);
  }

  pinchout(args: GestureArgs): void {
    this.pinchin(args);
  }
}
