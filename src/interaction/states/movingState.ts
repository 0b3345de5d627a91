import { settle } from '../../model/live/edit.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { GestureArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

/**
 * Moves something on the map with the pointer. What has moved is recorded once, when it has come to rest: after the
 * drag, after the flight that follows it, or when others end the state before.
 */
export abstract class MovingState extends AState {
  /** Something stands where the history does not know it yet. */
  #isMoved = false;
  #isGliding = false;

  /** The map that the moved things belong to, whatever is shown by now. */
  protected abstract readonly map: PMapDocument;

  /** Notes where everything stands that is going to move. */
  protected abstract begin(): void;

  /** Makes one undo step of the way from there to here. */
  protected abstract record(): void;

  protected get isGliding(): boolean {
    return this.#isGliding;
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

  /** A new press waits for nothing: what still glides is at its place at once, and the press finds an idle editor. */
  override touch(args: GestureArgs): void {
    if (!this.#isGliding) {
      super.touch(args);
      return;
    }
    settle(this.map);
    this.machina.handOn('touch', args);
  }

  /** Others want to change the map, by an undo perhaps. They find a settled history; a drag goes on from there. */
  override quit(): void {
    this.recordMove();
  }

  override onExit(): void {
    this.recordMove();
  }
}
