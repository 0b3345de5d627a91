/** One timed animation. It ends exactly once, on its end state, whether its time runs out or it is cut short. */
export interface Tween {
  /** Milliseconds; the tween ends in the first frame that lies beyond them. */
  readonly duration: number;
  /** It only moves the view: what is on the map looks the same in every frame. */
  readonly movesView?: boolean;
  /** It only lets frames show something else than the map has: nobody needs its end. */
  readonly isForShow?: boolean;
  /** Its time stands still for as long as this holds. */
  readonly waits?: () => boolean;
  /** Called once a frame with the milliseconds since the start, the last time with more than `duration`. */
  frame(elapsed: number): void;
  /** Applies the end state and does what follows; `cancelled` when something else cut the tween short. */
  end(cancelled: boolean): void;
  /** Comes after `end`, when what has cut the tween short has taken its place: so it may start and stop animations too. */
  afterwards?(cancelled: boolean): void;
}

/** How the slot reaches its frame loop. */
interface SlotOwner {
  /** The slot has changed: the loop may need another frame. */
  changed(): void;
  /** Runs the work; an error is reported, gives false, and stops nobody else. */
  attempt(work: () => void): boolean;
  /** No frames come that could move a tween on. */
  isResting(): boolean;
}

/**
 * Holds the one running animation of a frame loop. Whoever starts another or stops it finds the running one
 * in its end state when the call returns, so whatever comes next finds it at rest.
 */
export class AnimationSlot {
  readonly #owner: SlotOwner;
  #tween: Tween | undefined;
  #elapsed = 0;
  /** The tweens being ended now: the cancelled one, then those that its end started. */
  #ending: Tween[] | undefined;
  /** Tweens that have been cut short, and may say so once the slot is in order again. */
  #cutShort: Tween[] = [];

  constructor(owner: SlotOwner) {
    this.#owner = owner;
  }

  get onGoingAnimation(): boolean {
    return this.#tween !== undefined;
  }

  /** The running animation does more than to move the view. */
  get changesMap(): boolean {
    return this.#tween !== undefined && !this.#tween.movesView;
  }

  /** True while a cancelled tween runs its end: a chain that should stop there starts no further step. */
  get animationCancellationHappening(): boolean {
    return this.#ending !== undefined;
  }

  /**
   * Ends the running tween and starts this one. A tween started while another is being cancelled is ended in its
   * turn, and one that no frame would move at once.
   */
  start(tween: Tween): void {
    if (this.#ending) {
      this.#ending.push(tween);
      return;
    }
    this.#endRunning();
    this.#tween = tween;
    this.#elapsed = 0;
    if (this.#owner.isResting()) this.#endRunning();
    this.#owner.changed();
    this.#tellOfCuts();
  }

  /** Ends the running tween and asks for a frame. Ignored while a tween is being ended already. */
  stop(): void {
    if (this.#ending) return;
    this.#endRunning();
    this.#owner.changed();
    this.#tellOfCuts();
  }

  /** Brings the view to where it is going, for who needs to know what will be on the screen. */
  maybeFlushOnGoingAnimation(): void {
    if (this.#tween && !this.#tween.isForShow) this.stop();
  }

  /** Moves the animation on by the milliseconds since the last frame; for the frame loop only. */
  step(milliseconds: number): void {
    const tween = this.#tween;
    if (!tween || tween.waits?.()) return;
    this.#elapsed += milliseconds;
    const elapsed = this.#elapsed;
    const isSound = this.#owner.attempt(() => tween.frame(elapsed));
    if (this.#tween !== tween) return;
    if (!isSound) this.stop();
    else if (elapsed > tween.duration) {
      this.#tween = undefined;
      this.#owner.changed();
      this.#owner.attempt(() => tween.end(false));
      this.#owner.attempt(() => tween.afterwards?.(false));
    }
  }

  /** Ends the running tween and whatever its end starts, one after another, so that long chains need no stack. */
  #endRunning(): void {
    if (!this.#tween) return;
    const ending = [this.#tween];
    this.#tween = undefined;
    this.#ending = ending;
    for (const tween of ending) this.#owner.attempt(() => tween.end(true));
    this.#ending = undefined;
    this.#cutShort.push(...ending);
  }

  #tellOfCuts(): void {
    for (const tween of this.#cutShort.splice(0)) this.#owner.attempt(() => tween.afterwards?.(true));
  }
}
