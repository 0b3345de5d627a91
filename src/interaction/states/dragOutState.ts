import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { MapItem } from '../../model/live/item.ts';
import { closeQuickMenu } from '../../model/live/overlays.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** The user drags a new topic or relationship out of an item's quick menu. It is created where the pointer is released. */
export abstract class DragOutState extends InteractionState {
  constructor(protected readonly start: MapItem) {
    super();
  }

  override onEntry(): void {
    this.whenDeleted(this.start, () => this.goIdle());
  }

  /** Shows a line to the pointer; null hides it. */
  protected abstract preview(end: MapPoint | null): void;

  /** Creates the new items, and selects one. */
  protected abstract create(place: MapPoint): void;

  drag({ center }: GestureArgs): void {
    this.viewport.panNearEdge(center);
    this.preview(this.onMap(center));
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle();
    this.create(this.onMap(args.center));
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  override onExit(): void {
    this.preview(null);
    closeQuickMenu(this.map);
  }
}
