/** One timed animation. It ends exactly once, on its end state, whether its time runs out or it is cut short. */
export interface Tween {
  /** Milliseconds; the tween ends in the first frame that lies beyond them. */
  readonly duration: number;
  /** It only moves the view: what is on the map looks the same in every frame. */
  readonly movesView?: boolean;
  /** It only changes what frames show, not the map, so `endUnlessForShow` lets it run on. */
  readonly isForShow?: boolean;
  /** The tween pauses while this returns true. */
  readonly waits?: () => boolean;
  /** Called once a frame with the milliseconds since the start, the last time with more than `duration`. */
  frame(elapsed: number): void;
  /** Applies the end state and does what follows; `cancelled` when something else cut the tween short. */
  end(cancelled: boolean): void;
  /** Called after `end`. A tween that has cut this one short has started by then, so this may start and stop tweens too. */
  afterwards?(cancelled: boolean): void;
}

/** How the slot reaches its frame loop. */
interface SlotOwner {
  /** The slot has changed: the loop may need another frame. */
  changed(): void;
  /** Runs the work. An error is reported instead of thrown, and makes this return false. */
  attempt(work: () => void): boolean;
  /** Whether the loop is stopped, so that no frame would move a tween on. */
  isResting(): boolean;
}

/**
 * Holds the one running animation of a frame loop. Starting another one, or ending it, first brings it to its end state, so
 * that no code ever goes on from a state halfway.
 */
export class AnimationSlot {
  #tween: Tween | undefined;
  #elapsed = 0;
  /** The tweens being ended now: the cancelled one, then those that its end started. */
  #ending: Tween[] | undefined;
  /** Tweens that were cut short, and whose `afterwards` is still to be called. */
  #cutShort: Tween[] = [];

  constructor(private readonly owner: SlotOwner) {}

  get isAnimating(): boolean {
    return this.#tween !== undefined;
  }

  /** The running animation does more than to move the view. */
  get changesMap(): boolean {
    return this.#tween !== undefined && !this.#tween.movesView;
  }

  /** True while a cancelled tween runs its end. A chain that should stop there starts no further step. */
  get isCancelling(): boolean {
    return this.#ending !== undefined;
  }

  /**
   * Ends the running tween and starts this one. A tween that is started while another one is being cancelled is ended right after
   * that one. While the frame loop is stopped, a new tween is ended at once.
   */
  start(tween: Tween): void {
    if (this.#ending) {
      this.#ending.push(tween);
      return;
    }
    this.#endRunning();
    this.#tween = tween;
    this.#elapsed = 0;
    if (this.owner.isResting()) this.#endRunning();
    this.owner.changed();
    this.#reportCuts();
  }

  /** Brings the running tween to its end state and asks for a frame. Ignored while a tween is being ended already. */
  end(): void {
    if (this.#ending) return;
    this.#endRunning();
    this.owner.changed();
    this.#reportCuts();
  }

  /** For callers that need to know how the map will be, and where on the screen. */
  endUnlessForShow(): void {
    if (this.#tween && !this.#tween.isForShow) this.end();
  }

  /** Moves the animation on by the milliseconds since the last frame; for the frame loop only. */
  step(milliseconds: number): void {
    const tween = this.#tween;
    if (!tween || tween.waits?.()) return;
    this.#elapsed += milliseconds;
    const elapsed = this.#elapsed;
    const isSound = this.owner.attempt(() => tween.frame(elapsed));
    if (this.#tween !== tween) return;
    if (!isSound) this.end();
    else if (elapsed > tween.duration) {
      this.#tween = undefined;
      this.owner.changed();
      this.owner.attempt(() => tween.end(false));
      this.owner.attempt(() => tween.afterwards?.(false));
    }
  }

  /** Ends the running tween and whatever its end starts, in a loop, so that long chains don't overflow the stack. */
  #endRunning(): void {
    if (!this.#tween) return;
    const ending = [this.#tween];
    this.#tween = undefined;
    this.#ending = ending;
    for (const tween of ending) this.owner.attempt(() => tween.end(true));
    this.#ending = undefined;
    this.#cutShort.push(...ending);
  }

  #reportCuts(): void {
    for (const tween of this.#cutShort.splice(0)) this.owner.attempt(() => tween.afterwards?.(true));
  }
}
