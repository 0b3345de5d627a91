import type { Settings } from '../foundation/settings.ts';
import type { Clock } from '../foundation/timers.ts';
import { AnimationSlot } from './animationSlot.ts';

/** Display refreshes: `requestAnimationFrame` in a page, a hand-driven one in tests. */
export interface FrameScheduler {
  request(frame: () => void): number;
  cancel(handle: number): void;
}

export interface FrameLoopParts {
  frames: FrameScheduler;
  clock: Clock;
  /** Draws what is open now, if anything is. */
  draw(): void;
  /** Called with an error inside a frame, but only once as long as the same one keeps coming back. */
  report(error: unknown): void;
  /** Hears of each frame. */
  watcher?: Watcher;
}

export type Watcher = Pick<Settings, 'debugs' | 'debugOnTitle'>;

/** Told the milliseconds since the last frame. */
type UpdateCallback = (milliseconds: number) => void;

export const pageFrames: FrameScheduler = {
  request: (frame) => requestAnimationFrame(frame),
  cancel: (handle) => cancelAnimationFrame(handle),
};

/**
 * Draws at most one picture for each display refresh, and only when something asked for it; without any such wish it
 * sleeps. Before each picture it moves the running animation on and calls the update callback.
 */
export class FrameLoop {
  readonly animation: AnimationSlot;
  /** Set by the drawing code when the picture is not sharp yet and needs another frame. */
  isUnfinished = false;

  readonly #parts: FrameLoopParts;
  readonly #faults = new Set<string>();
  #sinceLast = 0;
  #isRunning = false;
  #skipsShadow = true;
  #playsVideo = false;
  #isWanted = false;
  #hasChanged = true;
  #update: UpdateCallback | undefined;
  #pending: number | undefined;
  #lastFrame: number;
  #framesToStop = 0;
  #onStopped: (() => void) | undefined;

  constructor(parts: FrameLoopParts) {
    this.#parts = parts;
    this.#lastFrame = parts.clock.now();
    this.animation = new AnimationSlot({
      changed: () => this.needsRender(),
      attempt: (work) => this.#attempt(work),
      isResting: () => !this.isRunning,
    });
  }

  get isRunning(): boolean {
    return this.#isRunning;
  }

  /** Frames in a second, as far as the last one tells. */
  get framesPerSecond(): number {
    return this.#sinceLast > 0 ? Math.trunc(1000 / this.#sinceLast) : 0;
  }

  /** Whether everything is drawn without shadows. */
  get skipShadow(): boolean {
    return this.#skipsShadow;
  }

  set skipShadow(skips: boolean) {
    this.#skipsShadow = skips;
    this.needsRender();
  }

  /** Draws every frame, so that a video can play on the map. */
  get videoPlayback(): boolean {
    return this.#playsVideo;
  }

  set videoPlayback(plays: boolean) {
    this.#playsVideo = plays;
    this.needsRender();
  }

  /** For the drawing code: whether only the view has moved since the last picture, and the map itself looks the same. */
  get onlyViewMoved(): boolean {
    return !this.#hasChanged;
  }

  /** Runs a frame at once and goes on from there. A stop that was asked for is called off. */
  start(): void {
    this.#framesToStop = 0;
    if (this.#isRunning) return;
    this.#isRunning = true;
    this.#frame();
  }

  stop(): void {
    if (this.#pending !== undefined) this.#parts.frames.cancel(this.#pending);
    this.#pending = undefined;
    this.#isRunning = false;
    this.#framesToStop = 0;
  }

  /** Ends the animation in the next frame, draws the result in the one after, then stops and calls back. */
  stopAsync(onStopped: () => void): void {
    if (!this.isRunning) {
      onStopped();
      return;
    }
    this.#onStopped = onStopped;
    this.#framesToStop = 2;
    this.#wake();
  }

  needsRender(): void {
    this.#hasChanged = true;
    this.needsRenderOfView();
  }

  /** Asks for a picture of the same things in another place or size. */
  needsRenderOfView(): void {
    this.#isWanted = true;
    this.#wake();
  }

  #wake(): void {
    if (!this.#isRunning || this.#pending !== undefined) return;
    this.#lastFrame = this.#parts.clock.now();
    this.#pending = this.#parts.frames.request(this.#frame);
  }

  /** Calls back in every frame, and keeps the loop drawing, until cleared. */
  registerUpdateCallback(callback: UpdateCallback): void {
    this.#update = callback;
    this.needsRender();
  }

  clearUpdateCallback(): void {
    this.#update = undefined;
    this.needsRender();
  }

  readonly #frame = (): void => {
    const isIdle = !this.#isWanted && this.#framesToStop === 0;
    // Asked for first, so that nothing which happens in this frame can end the loop.
    this.#pending = isIdle ? undefined : this.#parts.frames.request(this.#frame);
    const now = this.#parts.clock.now();
    const sinceLast = now - this.#lastFrame;
    this.#sinceLast = sinceLast;
    this.#lastFrame = now;
    this.#tellWatcher(this.#isWanted ? 'Rendering' : 'Idle');
    if (this.#isWanted) this.#render(sinceLast);
    if (this.#framesToStop > 0) this.#approachStop();
  };

  #tellWatcher(state: string): void {
    const { watcher } = this.#parts;
    if (!watcher) return;
    watcher.debugs[0] = String(this.framesPerSecond);
    watcher.debugs[1] = state;
    this.#attempt(() => watcher.debugOnTitle());
  }

  #render(sinceLast: number): void {
    if (this.animation.changesMap || this.#isKeptDrawing) this.#hasChanged = true;
    this.animation.step(sinceLast);
    const update = this.#update;
    const updated = !update || this.#attempt(() => update(sinceLast));
    this.isUnfinished = false;
    const drawn = this.#attempt(() => this.#parts.draw());
    this.#hasChanged = false;
    if (updated && drawn) this.#faults.clear();
    this.#isWanted = this.animation.isAnimating || this.#isKeptDrawing || this.isUnfinished;
  }

  get #isKeptDrawing(): boolean {
    return this.#update !== undefined || this.#playsVideo;
  }

  #approachStop(): void {
    this.#framesToStop -= 1;
    if (this.#framesToStop > 0) {
      this.animation.end();
      return;
    }
    this.stop();
    this.#onStopped?.();
  }

  #attempt(work: () => void): boolean {
    try {
      work();
      return true;
    } catch (error) {
      const fault = String(error);
      if (!this.#faults.has(fault)) {
        this.#faults.add(fault);
        this.#parts.report(error);
      }
      return false;
    }
  }
}
