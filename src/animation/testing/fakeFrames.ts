import { FrameLoop, type FrameLoopParts, type FrameScheduler } from '../frameLoop.ts';

/** Display refreshes and a clock that move only when a test says so. */
export class FakeFrames implements FrameScheduler {
  /** The clock of these frames. */
  readonly clock = { now: () => this.#time };
  #time = 0;
  #next: { handle: number; frame: () => void } | undefined;
  #handles = 0;

  request(frame: () => void): number {
    this.#handles += 1;
    this.#next = { handle: this.#handles, frame };
    return this.#handles;
  }

  cancel(handle: number): void {
    if (this.#next?.handle === handle) this.#next = undefined;
  }

  /** Lets the time pass in steps of `interval` milliseconds, with one frame after each; the last step may be shorter. */
  run(milliseconds: number, interval = 16): void {
    const end = this.#time + milliseconds;
    while (this.#time < end) {
      this.#time = Math.min(this.#time + interval, end);
      const next = this.#next;
      this.#next = undefined;
      next?.frame();
    }
  }
}

/** A running frame loop on hand-driven frames; an error inside a frame fails the test at once unless it is reported elsewhere. */
export function fakeLoop(parts: Partial<FrameLoopParts> = {}): { loop: FrameLoop; frames: FakeFrames } {
  const frames = new FakeFrames();
  const loop = new FrameLoop({
    frames,
    clock: frames.clock,
    draw: () => {},
    report: (error) => {
      throw error;
    },
    ...parts,
  });
  loop.start();
  return { loop, frames };
}
