import type { Easing } from '../../foundation/easing.ts';
import type { MapPoint } from '../../foundation/point.ts';
import { land } from '../../model/live/edit.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { GestureArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';
import { flickOf } from '../machine/travel.ts';

/**
 * Moves something on the map with the pointer. What has moved is recorded once, when the hand lets go of it or
 * others end the state before.
 */
export abstract class MovingState extends AState {
  /** Something stands where the history does not know it yet. */
  #isMoved = false;

  /** The map that the moved things belong to, whatever is shown by now. */
  protected abstract override get map(): PMapDocument;

  /** Notes where everything stands that is going to move. */
  protected abstract begin(): void;

  /** Makes one undo step of the way from there to here. */
  protected abstract record(): void;

  override holds(): boolean {
    return this.#isMoved;
  }

  /** To be called before each move. */
  protected move(): void {
    if (this.#isMoved) return;
    this.begin();
    this.#isMoved = true;
    this.map.settleHand = () => this.quit();
  }

  protected recordMove(): void {
    if (!this.#isMoved) return;
    this.handMoveOver();
    this.record();
  }

  /** Another step or state will tell of the move. */
  protected handMoveOver(): void {
    this.#isMoved = false;
    this.map.settleHand = undefined;
    this.machina.parts.handNotice.tellSoon();
  }

  protected finish(): void {
    this.recordMove();
    this.goHome();
  }

  /** What was let go in a swipe flies on by so many page pixels; the map has it where it lands at once. */
  protected fly(args: GestureArgs, distance: number, ease: Easing, moveTo: (place: MapPoint) => void): void {
    const flick = this.mapVC.isStill() ? undefined : flickOf(args, distance * this.mapVC.ratio);
    if (!flick) return;
    this.move();
    land(this.map, { ease, duration: flick.duration }, () => {
      moveTo(this.mapVC.inverseTransform(flick.to));
      this.recordMove();
    });
    this.goHome();
  }

  /** Others want to change the map, by an undo perhaps. They find the move recorded; a drag goes on from there. */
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
