import { backEaseOut } from '../../foundation/easing.ts';
import type { MapPoint, SurfacePoint } from '../../foundation/geometry/point.ts';
import type { GestureArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import { flickOf } from '../machine/travel.ts';

/** How far, in page pixels, and how long, in milliseconds, the map goes on when it is let go in a swipe. */
const FLIGHT = { distance: 200, duration: 200 };

/** Pans the map, so that the place that was pressed stays under the pointer. */
export class PanMapState extends InteractionState {
  #held: MapPoint | undefined;
  #isFlying = false;

  constructor(
    private readonly press: SurfacePoint,
    private readonly here: SurfacePoint,
  ) {
    super();
  }

  override onEntry(): void {
    this.#held = this.mapVC.inverseTransform(this.press);
    this.#panTo(this.here);
  }

  #panTo(pointer: SurfacePoint): void {
    if (!this.#held) return;
    this.mapVC.panMap(this.mapVC.inverseTransform(pointer).minus(this.#held));
  }

  drag({ center }: GestureArgs): void {
    this.#panTo(center);
  }

  swipe(args: GestureArgs): void {
    const { isFocusLensShown, isAnimateCreation, isOscillateShown } = this.mapVC.flags;
    const flick = flickOf(args, FLIGHT.distance * this.mapVC.ratio);
    if (!flick || this.mapVC.wantsLessMotion() || isFocusLensShown || isAnimateCreation || isOscillateShown)
      return;
    this.#isFlying = true;
    const way = flick.to.minus(args.center);
    const { duration } = FLIGHT;
    this.map.ports.frames.animation.start({
      duration,
      movesView: true,
      frame: (elapsed) => this.#panTo(args.center.plus(way.times(backEaseOut(elapsed, 0, 1, duration)))),
      // If a press has stopped the flight, the map stays where it is.
      end: (isCaught) => {
        if (!isCaught) this.#panTo(flick.to);
        this.#isFlying = false;
        this.goHome();
      },
    });
  }

  dragend(): void {
    if (!this.#isFlying) this.goHome();
  }

  /** Stops the flight, so that the map is still when the next state begins. */
  override onExit(): void {
    if (this.#isFlying) this.map.ports.frames.animation.stop();
  }

  override onPressLost(): void {
    this.goHome();
  }

  override touch(args: GestureArgs): void {
    if (this.#isFlying) this.map.ports.frames.animation.stop();
    if (this.signal.aborted) this.machina.passToState('touch', args);
    else super.touch(args);
  }

  shortcut(args: ShortcutArgs): void {
    if (!this.#isFlying) return;
    this.map.ports.frames.animation.stop();
    this.machina.passToState('shortcut', args);
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }
}
