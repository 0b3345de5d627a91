import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** The user drags a new topic or relationship out of an item's quick menu. It is created where the pointer is released. */
export abstract class DragOutState extends InteractionState {
  #topic: Topic | null = null;

  constructor(protected readonly start: MapItem) {
    super();
  }

  override onEntry(): void {
    this.whenDeleted(this.start, () => this.goIdle());
  }

  /** Shows a line to the pointer; null hides it. */
  protected abstract preview(end: SurfacePoint | null): void;

  /** Returns the new topic, if there is one. */
  protected abstract create(place: SurfacePoint): Topic | null;

  drag({ center }: GestureArgs): void {
    this.view.panNearEdge(center);
    this.preview(center);
  }

  dragend({ center }: GestureArgs): void {
    this.#topic = this.create(center);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle();
    if (this.#topic) this.machine.parts.page.maybeOpenKeyboardWhenUserCreatedTopic();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  override onExit(): void {
    this.preview(null);
    this.view.setQuickMenuPos(null);
  }
}
