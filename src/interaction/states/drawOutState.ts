import type { SurfacePoint } from '../../foundation/point.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

/** Something new is drawn out of an item by its quick menu: it is made where the pointer lets go. */
export abstract class DrawOutState extends AState {
  #topic: PTopic | null = null;

  constructor(protected readonly start: MapItem) {
    super();
  }

  override onEntry(): void {
    this.whenGone(this.start, () => this.goIdle());
  }

  /** Shows the line to the pointer, or none any more. */
  protected abstract preview(end: SurfacePoint | null): void;

  /** Gives the new topic, if there is one. */
  protected abstract create(place: SurfacePoint): PTopic | null;

  drag({ center }: GestureArgs): void {
    this.mapVC.tryAutoPanMap(center);
    this.preview(center);
  }

  dragend({ center }: GestureArgs): void {
    this.#topic = this.create(center);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle();
    if (this.#topic) this.machina.parts.page.maybeOpenKeyboardWhenUserCreatedTopic();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  override onExit(): void {
    this.preview(null);
    this.mapVC.setQuickMenuPos(null);
  }
}
