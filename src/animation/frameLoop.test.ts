/*
 * Checks when the frame loop draws, rests and stops, and how its animation slot starts and ends
 * tweens. Time is simulated: `frames.run` moves it on by a total in steps of 16 ms unless told
 * otherwise, so counts of frames follow from the numbers. Most tests write what happens into a log
 * or a mock and compare the order or the number of calls. The slot is tested through a loop as
 * well, since it relies on its owner for frames and for catching errors.
 */
import { describe, expect, it, vi } from 'vitest';
import type { Tween } from './animationSlot.ts';
import type { FrameLoop } from './frameLoop.ts';
import { fakeLoop } from './testing/fakeFrames.ts';

/**
 * Lasts 300 ms, which is 19 frames of 16 ms; shorter runs leave it unfinished unless something
 * cuts it short.
 */
const tween = (more: Partial<Tween> = {}): Tween => ({
  duration: 300,
  frame: () => {},
  end: () => {},
  ...more,
});

describe('FrameLoop', () => {
  it('draws once for any number of requests, and nothing at rest', () => {
    const draw = vi.fn();
    const { loop, frames } = fakeLoop({ draw });
    frames.run(160);
    expect(draw).not.toHaveBeenCalled();
    loop.needsRender();
    loop.needsRender();
    frames.run(160);
    expect(draw).toHaveBeenCalledTimes(1);
  });

  it('asks the browser for no frames while it has nothing to draw', () => {
    const { loop, frames } = fakeLoop();
    const request = vi.spyOn(frames, 'request');
    frames.run(160);
    expect(request).not.toHaveBeenCalled();
    loop.needsRenderOfView();
    // The request must come at once, before any frame runs: a resting loop has no frame in which
    // it could notice the change.
    expect(request).toHaveBeenCalled();
    frames.run(160);
    request.mockClear();
    frames.run(160);
    expect(request).not.toHaveBeenCalled();
  });

  it('tells of each frame whether it draws, and how many there are in a second', () => {
    const debugs: [string, string, string] = ['', '', ''];
    const log: string[] = [];
    const { loop, frames } = fakeLoop({
      watcher: { debugs, debugOnTitle: () => log.push(debugs.join(' ')) },
    });
    log.length = 0;
    loop.needsRender();
    frames.run(100, 20);
    // The time would allow five frames of 20 ms, but two are enough: one draws, the next finds
    // nothing to do and asks for no other. 1000 / 20 gives the 50.
    expect(log).toEqual(['50 Rendering ', '50 Idle ']);
  });

  it('steps a 300 ms animation in 19 frames and draws its end state in the last', () => {
    const log: string[] = [];
    const { loop, frames } = fakeLoop({ draw: () => log.push('draw') });
    loop.animation.start(
      tween({ frame: (elapsed) => log.push(`${elapsed}`), end: (cancelled) => log.push(`end ${cancelled}`) }),
    );
    frames.run(480);
    expect(log.filter((entry) => entry === 'draw')).toHaveLength(19);
    // 18 frames reach 288 ms and the 19th 304, the first beyond 300. That frame still moves the
    // tween, then ends it and draws, so the end state is on the screen without a further frame.
    expect(log.slice(-3)).toEqual(['304', 'end false', 'draw']);
  });

  it('tells whoever draws when only the view has moved', () => {
    const log: boolean[] = [];
    const { loop, frames } = fakeLoop({ draw: () => log.push(loop.onlyViewMoved) });
    const next = (ask: () => void) => {
      ask();
      frames.run(16);
      return log.at(-1);
    };
    expect(next(() => loop.needsRender())).toBe(false);
    expect(next(() => loop.needsRenderOfView())).toBe(true);
    loop.animation.start(tween({ movesView: true }));
    frames.run(16);
    // Nothing is asked for here; the running tween alone causes the frame.
    expect(next(() => {})).toBe(true);
    loop.animation.start(tween());
    frames.run(16);
    // A tween that changes the map outweighs the request for the view alone.
    expect(next(() => loop.needsRenderOfView())).toBe(false);
  });

  it.each<[reason: string, keep: (loop: FrameLoop, isOn: boolean) => void]>([
    [
      'an update callback is set',
      (loop, isOn) => (isOn ? loop.registerUpdateCallback(() => {}) : loop.clearUpdateCallback()),
    ],
    [
      'a video plays',
      (loop, isOn) => {
        loop.videoPlayback = isOn;
      },
    ],
  ])('draws every frame anew while %s, and once more after', (_, keep) => {
    const log: boolean[] = [];
    const { loop, frames } = fakeLoop({ draw: () => log.push(loop.onlyViewMoved) });
    keep(loop, true);
    frames.run(48);
    keep(loop, false);
    frames.run(48);
    // Three frames of 16 ms while it is on, and one more after it is off; the remaining time
    // passes without drawing.
    expect(log).toEqual([false, false, false, false]);
  });

  it('goes on after errors, drops the animation that throws, and reports an error once while it returns', () => {
    const report = vi.fn();
    const end = vi.fn();
    let isBroken = true;
    const draw = vi.fn(() => {
      if (isBroken) throw new Error('drawing');
    });
    const { loop, frames } = fakeLoop({ draw, report });
    const frame = vi.fn(() => {
      throw new Error('moving');
    });
    // Keeps the frames coming after the tween is dropped, so that drawing fails again and again
    // and the single report means something.
    loop.registerUpdateCallback(() => {});
    loop.animation.start(tween({ frame, end }));
    frames.run(160);
    expect(frame).toHaveBeenCalledTimes(1);
    expect(end).toHaveBeenCalledTimes(1);
    expect(report.mock.calls.map(([error]) => String(error))).toEqual(['Error: moving', 'Error: drawing']);
    isBroken = false;
    frames.run(16);
    isBroken = true;
    frames.run(16);
    // One sound frame in between makes the same error count as new, hence the third report.
    expect(report).toHaveBeenCalledTimes(3);
  });

  it('stops after ending the animation and drawing the result; a stopped loop calls back at once', () => {
    const log: string[] = [];
    const { loop, frames } = fakeLoop({ draw: () => log.push('draw') });
    loop.animation.start(tween({ end: () => log.push('end') }));
    loop.stopAsync(() => log.push('stopped'));
    frames.run(160);
    // 160 ms are too few for the tween to run out, so its end comes from the stop. The second draw
    // shows the end state before the callback is told.
    expect(log).toEqual(['draw', 'end', 'draw', 'stopped']);
    loop.stopAsync(() => log.push('at once'));
    expect(log.at(-1)).toBe('at once');
    loop.start();
    loop.needsRender();
    frames.run(16);
    expect(log.at(-1)).toBe('draw');
  });

  it('goes on when it is started while it comes to a stop', () => {
    const draw = vi.fn();
    const stopped = vi.fn();
    const { loop, frames } = fakeLoop({ draw });
    loop.stopAsync(stopped);
    frames.run(16);
    loop.start();
    frames.run(48);
    loop.needsRender();
    frames.run(16);
    // The callback of the stop that was given up is never called.
    expect([stopped, draw].map((told) => told.mock.calls.length)).toEqual([0, 2]);
  });

  it('ends an animation at once that is started while it rests', () => {
    const { loop } = fakeLoop();
    const end = vi.fn();
    loop.stop();
    loop.animation.start(tween({ end }));
    // No frame has run: `start` itself ends the tween, as nothing would move it on in a resting
    // loop.
    expect([end.mock.calls.length, loop.animation.isAnimating]).toEqual([1, false]);
  });

  it('tells its update callback how much time has passed', () => {
    const update = vi.fn();
    const { loop, frames } = fakeLoop();
    frames.run(48);
    loop.registerUpdateCallback(update);
    frames.run(50, 25);
    // The 48 ms before the callback was set must not be counted in its first call.
    expect(update.mock.calls).toEqual([[25], [25]]);
  });
});

describe('AnimationSlot', () => {
  it('ends the running animation before the next one begins', () => {
    const log: string[] = [];
    const { loop, frames } = fakeLoop();
    const named = (name: string) =>
      tween({
        frame: () => log.push(name),
        end: (cancelled) => log.push(`${name} end ${cancelled} ${loop.animation.isCancelling}`),
      });
    loop.animation.start(named('a'));
    frames.run(16);
    loop.animation.start(named('b'));
    frames.run(16);
    // The third word is `isCancelling`, which is true while a tween that was cut short runs its
    // end.
    expect(log).toEqual(['a', 'a end true true', 'b']);
    loop.animation.endUnlessForShow();
    loop.animation.endUnlessForShow();
    // The second call finds no tween any more, so the end is logged once.
    expect(log.slice(3)).toEqual(['b end true true']);
    expect(loop.animation.isAnimating).toBe(false);
  });

  it('brings a long chain to its end within one stop, each step once', () => {
    const { loop, frames } = fakeLoop();
    let ended = 0;
    const step = () => {
      if (ended === 50_000) return;
      loop.animation.start(
        tween({
          end: () => {
            ended += 1;
            // Ignored, because a tween is being ended already. The `step` after it adds the next
            // tween to the list that the slot is working through, so the 50,000 ends run one after
            // another and not nested in each other.
            loop.animation.end();
            step();
          },
        }),
      );
    };
    step();
    frames.run(16);
    loop.animation.end();
    expect(ended).toBe(50_000);
    expect(loop.animation.isAnimating).toBe(false);
  });

  it('lets the end of one animation start the next without cancelling it', () => {
    const { loop, frames } = fakeLoop();
    const end = vi.fn();
    loop.animation.start(tween({ end: () => loop.animation.start(tween({ end })) }));
    frames.run(304);
    // The slot is empty before the first tween's `end` is called, so the new one has nothing to
    // cancel and is not cut short itself. It starts from 0 and needs its own 304 ms.
    expect(end).not.toHaveBeenCalled();
    frames.run(304);
    expect(end.mock.calls).toEqual([[false]]);
  });
});
