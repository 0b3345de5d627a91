import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Gesture } from './gesture.ts';
import { Gestures, THRESHOLDS } from './gestures.ts';
import { fingers, RealMouse } from './testing/realHands.ts';

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

let surface: HTMLElement;
let gestures: Gestures;
let reported: Gesture[];
let mouse: RealMouse;

beforeEach(async () => {
  reported = [];
  surface = document.createElement('canvas');
  surface.style.cssText = 'position: absolute; inset: 0; width: 300px; height: 300px';
  document.body.append(surface);
  const lost = { name: 'lost' } as unknown as Gesture;
  gestures = new Gestures(surface, {
    gesture: (gesture) => reported.push(gesture),
    cancelled: () => reported.push(lost),
  });
  mouse = new RealMouse();
  await mouse.move(200, 200);
});

afterEach(() => surface.remove());

/** The names in order, without immediate repetitions. */
const names = () =>
  reported
    .map((gesture) => gesture.name)
    .filter((name, i, all) => name !== all[i - 1])
    .join(' ');
const last = (name: string) => reported.findLast((gesture) => gesture.name === name);

describe('Gestures', () => {
  it('reports two quick clicks as a tap and a double tap, and a third as a new tap', async () => {
    const quick = new RealMouse(10);
    for (let i = 0; i < 3; i++) await quick.click(100, 50);
    expect(names()).toBe('touch tap release touch doubletap release touch tap release');
    expect(last('tap')).toMatchObject({ isFinger: false, isRight: false });
    expect(last('tap')?.center.x).toBeCloseTo(100, 0);
    reported = [];
    await mouse.click(100, 50, 'right');
    await mouse.click(115, 50, 'right');
    expect(names()).toBe('touch tap release touch tap release');
    expect(last('release')?.isRight).toBe(true);
  });

  it('a slow double click counts, too', async () => {
    const quick = new RealMouse(10);
    await quick.click(100, 50);
    await pause(THRESHOLDS.doubleTapPause + 30);
    await quick.click(100, 50);
    expect(names()).toBe('touch tap release touch doubletap release');
  });

  it('tells whether the pointer has rested since the press before, or a drag', async () => {
    const isResting: unknown[] = [];
    for (const x of [100, 101, 120]) {
      await mouse.click(x, 50);
      isResting.push(last('touch')?.isResting);
    }
    await mouse.move(60, 50);
    await mouse.click(120, 50);
    isResting.push(last('touch')?.isResting);
    await Promise.all([mouse.press(20, 50), mouse.move(160, 50), mouse.release()]);
    await mouse.click(160, 50);
    expect([...isResting, last('touch')?.isResting]).toEqual([false, true, false, false, true]);
  });

  it('a pen may slip as far as a finger during a tap', async () => {
    const pen = new RealMouse(10, 'pen');
    await Promise.all([pen.press(100, 100), pen.move(108, 100), pen.release()]);
    expect(names()).toBe('touch tap release');
  });

  it('reports a long press as held; it may still become a drag, also beyond the surface', async () => {
    await Promise.all([mouse.press(100, 100), mouse.move(103, 100)]);
    await pause(THRESHOLDS.hold + 50);
    await mouse.release();
    expect(names()).toBe('touch hold release');
    reported = [];
    await mouse.press(100, 100);
    await pause(THRESHOLDS.hold + 50);
    await mouse.move(100, 200);
    await mouse.move(100, 400);
    await pause(THRESHOLDS.lastMoments + 50);
    await mouse.release();
    expect(names()).toBe('touch hold dragstart drag dragend release');
    expect(last('drag')?.center.y).toBeCloseTo(400, 0);
  });

  it('reports a long press as held also when the page was busy meanwhile', async () => {
    const point = { pointerId: 1, pointerType: 'touch', clientX: 100, clientY: 100 };
    const send = (type: string, timeStamp: number) =>
      surface.dispatchEvent(
        Object.defineProperty(new PointerEvent(type, point), 'timeStamp', { value: timeStamp }),
      );
    send('pointerdown', 1000);
    send('pointerup', 1000 + THRESHOLDS.hold);
    expect(names()).toBe('touch hold release');
  });

  it('reports a swipe before the end of a drag that is released while moving', async () => {
    const quick = new RealMouse(10);
    await Promise.all([quick.press(250, 100), quick.move(200, 100)]);
    for (const x of [150, 100]) await quick.move(x, 100);
    await quick.release();
    expect(names()).toBe('touch dragstart drag swipe dragend release');
    expect(last('swipe')?.angle).toBeCloseTo(180, 0);
    expect(last('swipe')?.deltaTime).toBeLessThan(250);
  });

  it('a button that appears under the finger is not clicked by the same tap', async () => {
    const tool = document.createElement('button');
    tool.style.cssText = 'position: absolute; inset: 0; width: 300px; height: 300px';
    const press = vi.fn();
    tool.addEventListener('click', press);
    surface.addEventListener('pointerup', () => surface.after(tool));
    await Promise.all([fingers([100, 100]), fingers()]);
    await pause(100);
    tool.remove();
    expect([names(), press.mock.calls.length]).toEqual(['touch tap release', 0]);
  });

  it('pinches with two fingers, by the scale since both were down', async () => {
    await Promise.all([fingers([100, 100]), fingers([100, 100], [200, 100])]);
    await fingers([50, 100], [250, 100]);
    expect(last('pinchout')?.scale).toBeCloseTo(2);
    expect(last('pinchout')?.center.x).toBeCloseTo(150, 0);
    await fingers([125, 100], [175, 100]);
    expect(last('pinchin')?.scale).toBeCloseTo(0.5);
    await fingers([125, 100]);
    await fingers([180, 100]);
    await fingers();
    expect(names()).toMatch(/^touch pinch pinchout( pinch pinch\w+)* release$/);
  });

  it('ends a drag before a second finger pinches', async () => {
    await Promise.all([fingers([100, 100]), fingers([100, 150])]);
    await fingers([100, 150], [200, 150]);
    expect(names()).toBe('touch dragstart drag dragend release touch');
    expect(last('dragend')?.center.x).toBeCloseTo(100, 0);
    expect(last('touch')?.center.x).toBeCloseTo(150, 0);
    await fingers();
    expect(last('release')?.isFinger).toBe(true);
  });

  it('leaves the fingers to the browser while the page itself is zoomed', () => {
    const zoom = vi.spyOn(visualViewport as VisualViewport, 'scale', 'get');
    const touchActionAt = (scale: number) => {
      zoom.mockReturnValue(scale);
      visualViewport?.dispatchEvent(new Event('resize'));
      return surface.style.touchAction;
    };
    expect([touchActionAt(2), touchActionAt(1)]).toEqual(['auto', 'none']);
    zoom.mockRestore();
  });

  it('ends a press that is cancelled without a release, and reports the next one', async () => {
    const interruptions = [
      () => window.dispatchEvent(new FocusEvent('blur')),
      () => gestures.cancelPress(),
      () =>
        surface.dispatchEvent(
          new PointerEvent('pointercancel', { pointerId: last('touch')?.source.pointerId ?? 0 }),
        ),
    ];
    for (const interrupt of interruptions) {
      reported = [];
      await Promise.all([mouse.press(100, 100), mouse.move(150, 100)]);
      interrupt();
      await mouse.move(160, 100);
      await mouse.release();
      expect(names()).toBe('touch dragstart drag lost');
    }
    reported = [];
    await mouse.click(100, 100);
    expect(names()).toBe('touch tap release');
  });
});
