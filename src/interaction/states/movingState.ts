import type { Easing } from '../../foundation/easing.ts';
import type { MapPoint } from '../../foundation/geometry/point.ts';
import { recordThrow } from '../../model/live/edit.ts';
import type { MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import { flickFrom } from '../machine/travel.ts';

/**
 * The base of all states in which the pointer moves something on the map. The move is recorded once: when the pointer is
 * released, or when other code ends the state before.
 */
export abstract class MovingState extends InteractionState {
  /** Something has moved, and the history doesn't know it yet. */
  #isMoved = false;

  /** The map of the moved items, even if another map is shown by now. */
  protected abstract override get map(): MindMap;

  /** Saves the places of everything that is going to move. */
  protected abstract begin(): void;

  /** Records the move since `begin` as one undo step. */
  protected abstract record(): void;

  override isBusyWith(item?: MapObject): boolean {
    return this.#isMoved || super.isBusyWith(item);
  }

  /** To be called before each move. */
  protected beforeMove(): void {
    if (this.#isMoved) return;
    this.begin();
    this.#isMoved = true;
    this.map.userState.commitDrag = () => this.quit();
  }

  protected commitMove(): void {
    if (!this.#isMoved) return;
    this.forgetMove();
    this.record();
  }

  /** Called when another undo step or state records the move. */
  protected forgetMove(): void {
    this.#isMoved = false;
    this.map.userState.commitDrag = undefined;
    this.machine.parts.activitySignal.notifySoon();
  }

  protected finish(): void {
    this.commitMove();
    this.goBack();
  }

  /** After a swipe, what was moved flies on by `distance` page pixels. The map records at once where it will land. */
  protected glide(
    args: GestureArgs,
    distance: number,
    ease: Easing,
    moveTo: (place: MapPoint) => void,
  ): void {
    const flick = this.viewport.wantsLessMotion()
      ? undefined
      : flickFrom(args, distance * this.viewport.ratio);
    if (!flick) return;
    this.beforeMove();
    recordThrow(this.map, { ease, duration: flick.duration }, () => {
      moveTo(this.onMap(flick.to));
      this.commitMove();
    });
    this.goBack();
  }

  /** A drag can go on from there. */
  override quit(): void {
    this.commitMove();
  }

  override onExit(): void {
    this.commitMove();
    const { overlays } = this.map;
    overlays.draggedTopics = new Set();
    overlays.dropTarget = null;
  }
}
