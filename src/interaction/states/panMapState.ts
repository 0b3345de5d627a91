import { backEaseOut } from '../../foundation/easing.ts';
import type { MapPoint, SurfacePoint } from '../../foundation/geometry/point.ts';
import type { GestureArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import { flickFrom } from '../machine/travel.ts';

/** How far, in page pixels, and how long, in milliseconds, the map glides on after a swipe. */
const GLIDE = { distance: 200, duration: 200 };

/** Pans the map, so that the place that was pressed stays under the pointer. */
export class PanMapState extends InteractionState {
  #grabbedPoint: MapPoint | undefined;
  #isFlying = false;

  constructor(
    private readonly press: SurfacePoint,
    private readonly here: SurfacePoint,
  ) {
    super();
  }

  override onEntry(): void {
    this.#grabbedPoint = this.onMap(this.press);
    this.#panTo(this.here);
  }

  #panTo(pointer: SurfacePoint): void {
    if (!this.#grabbedPoint) return;
    this.viewport.panMap(this.onMap(pointer).minus(this.#grabbedPoint));
  }

  drag({ center }: GestureArgs): void {
    this.#panTo(center);
  }

  swipe(args: GestureArgs): void {
    const flick = flickFrom(args, GLIDE.distance * this.viewport.ratio);
    if (!flick || this.viewport.wantsLessMotion() || this.machine.presentation) return;
    this.#isFlying = true;
    const offset = flick.to.minus(args.center);
    const { duration } = GLIDE;
    this.map.ports.frames.animation.start({
      duration,
      movesView: true,
      frame: (elapsed) => this.#panTo(args.center.plus(offset.times(backEaseOut(elapsed, 0, 1, duration)))),
      // If a press has stopped the flight, the map stays where it is.
      end: (isCaught) => {
        if (!isCaught) this.#panTo(flick.to);
        this.#isFlying = false;
        this.goBack();
      },
    });
  }

  dragend(): void {
    if (!this.#isFlying) this.goBack();
  }

  /** Stops the flight, so that the map is still when the next state begins. */
  override onExit(): void {
    if (this.#isFlying) this.map.ports.frames.animation.end();
  }

  override onPressCancel(): void {
    this.goBack();
  }

  override touch(args: GestureArgs): void {
    if (this.#isFlying) this.map.ports.frames.animation.end();
    if (this.signal.aborted) this.machine.dispatch('touch', args);
    else super.touch(args);
  }

  shortcut(args: ShortcutArgs): void {
    if (!this.#isFlying) return;
    this.map.ports.frames.animation.end();
    this.machine.dispatch('shortcut', args);
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }
}
