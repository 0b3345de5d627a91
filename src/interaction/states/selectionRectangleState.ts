import type { MapPoint, SurfacePoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { setSelectionRectangle } from '../../model/live/selection.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** Selects the topics that a rubber band touches. Its first corner stays on the map when the view moves. */
export class SelectionRectangleState extends InteractionState {
  #corner: MapPoint | undefined;

  constructor(private readonly press: SurfacePoint) {
    super();
  }

  override onEntry(): void {
    this.#corner = this.onMap(this.press);
  }

  override onExit(): void {
    setSelectionRectangle(this.map, null);
  }

  drag({ center }: GestureArgs): void {
    this.viewport.panNearEdge(center);
    const { x, y } = this.onMap(center);
    const { x: left, y: top } = this.#corner ?? { x, y };
    setSelectionRectangle(this.map, Rect.ofEdges(left, top, x, y));
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goBack();
  }

  kb_ctrl(): void {
    this.goIdle();
  }

  kb_super(): void {
    this.goIdle();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }
}
