import { afterEach, beforeEach, vi } from 'vitest';

/** By this clock everything takes longer than a piece of long work may: it pauses wherever it can. */
export function useSlowClock(): void {
  beforeEach(() => {
    let time = 0;
    vi.spyOn(performance, 'now').mockImplementation(() => {
      time += 10;
      return time;
    });
  });
  afterEach(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
}
