import type { MapPoint } from '../../foundation/point.ts';
import { settle } from '../../model/live/edit.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { animatePointFlickOutBack } from '../../presentation/liveliness/tweens.ts';
import type { GestureArgs, ShortcutArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';
import { flickOf } from '../machine/travel.ts';

/**
 * Moves something on the map with the pointer. What has moved is recorded once, when it has come to rest: after the
 * drag, after the flight that follows it, or when others end the state before.
 */
export abstract class MovingState extends AState {
  /** Something stands where the history does not know it yet. */
  #isMoved = false;
  #isGliding = false;

  /** The map that the moved things belong to, whatever is shown by now. */
  protected abstract override get map(): PMapDocument;

  /** Notes where everything stands that is going to move. */
  protected abstract begin(): void;

  /** Makes one undo step of the way from there to here. */
  protected abstract record(): void;

  protected get isGliding(): boolean {
    return this.#isGliding;
  }

  override holds(): boolean {
    return this.#isMoved || this.#isGliding;
  }

  /** To be called before each move. */
  protected move(): void {
    if (this.#isMoved) return;
    // What is about to move may still be gliding to its place.
    settle(this.map);
    this.begin();
    this.#isMoved = true;
  }

  protected recordMove(): void {
    if (!this.#isMoved) return;
    this.#isMoved = false;
    // Recording begins a step, which brings a flight to its end first.
    this.record();
  }

  /** Another step or state will tell of the move. */
  protected handMoveOver(): void {
    this.#isMoved = false;
  }

  protected finish(): void {
    this.recordMove();
    this.goHome();
  }

  /** Lets an animation go on from where the hand has let go; the state ends with it. */
  protected glide(start: (onEnd: () => void) => void): void {
    this.#isGliding = true;
    start(() => {
      this.#isGliding = false;
      this.finish();
    });
  }

  /** What was let go in a swipe flies on by so many page pixels, as the animation has it. */
  protected fly(
    args: GestureArgs,
    distance: number,
    animate: typeof animatePointFlickOutBack,
    moveTo: (place: MapPoint) => void,
  ): void {
    const flick = this.mapVC.isStill() ? undefined : flickOf(args, distance * this.mapVC.ratio);
    if (!flick) return;
    this.move();
    const from = this.mapVC.inverseTransform(args.center);
    const to = this.mapVC.inverseTransform(flick.to);
    this.glide((onEnd) => animate(this.map.ports.frames, from, to, moveTo, onEnd, flick.duration));
  }

  /** A new press waits for nothing: what still glides is at its place at once, and the press finds an idle editor. */
  override touch(args: GestureArgs): void {
    if (!this.#isGliding) {
      super.touch(args);
      return;
    }
    settle(this.map);
    this.machina.handOn('touch', args);
  }

  /** Nor does a key wait for what still glides. */
  shortcut(args: ShortcutArgs): void {
    if (!this.#isGliding) return;
    settle(this.map);
    this.machina.handOn('shortcut', args);
  }

  /** Others want to change the map, by an undo perhaps. They find a settled history; a drag goes on from there. */
  override quit(): void {
    this.recordMove();
  }

  override onExit(): void {
    this.recordMove();
    const { overlays } = this.map;
    overlays.inHand = new Set();
    overlays.dropTarget = null;
  }
}
