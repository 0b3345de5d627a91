import type { CDPSession, Page } from 'playwright-core';
import type { Point } from '../../src/foundation/point.ts';

/** Longer than a press that is a tap. In milliseconds. */
const HOLD = 600;

/** A finger on the page's screen. */
export class Finger {
  #at: Point | undefined;

  private constructor(
    private readonly page: Page,
    private readonly session: CDPSession,
  ) {}

  static async on(page: Page): Promise<Finger> {
    return new Finger(page, await page.context().newCDPSession(page));
  }

  async press(at: Point): Promise<void> {
    this.#at = at;
    await this.#send('touchStart', at);
  }

  async hold(at: Point): Promise<void> {
    await this.press(at);
    // By the page's own time: a busy page may notice a moment later than the test that so much of it has passed.
    await this.page.evaluate((time) => new Promise((resolve) => setTimeout(resolve, time)), HOLD);
  }

  /** Presses and moves at once: a finger that rests before it moves marks what it passes. */
  async drag(from: Point, to: Point): Promise<void> {
    await Promise.all([this.press(from), this.moveTo(to)]);
  }

  async moveTo(to: Point): Promise<void> {
    const from = this.#at ?? to;
    const way = to.minus(from);
    for (let step = 1; step <= 8; step++) await this.#send('touchMove', from.plus(way.times(step / 8)));
    this.#at = to;
  }

  /** Rests first: a finger in flight throws what it holds. */
  async lift(): Promise<void> {
    await this.page.waitForTimeout(120);
    await this.#send('touchEnd');
  }

  async tap(at: Point): Promise<void> {
    await this.#tap(at, 1);
  }

  async doubleTap(at: Point): Promise<void> {
    await this.#tap(at, 2);
  }

  /** All at once: on a busy machine, a finger that waited for the page before it was lifted would hold what it taps. */
  async #tap(at: Point, times: number): Promise<void> {
    const touches = Array.from({ length: times }, () => [
      this.#send('touchStart', at),
      this.#send('touchEnd'),
    ]);
    await Promise.all(touches.flat());
  }

  async #send(type: 'touchStart' | 'touchMove' | 'touchEnd', at?: Point): Promise<void> {
    const touchPoints = at ? [{ x: at.x, y: at.y }] : [];
    await this.session.send('Input.dispatchTouchEvent', { type, touchPoints });
  }
}
