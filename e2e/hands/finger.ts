import type { CDPSession, Page } from 'playwright-core';
import type { Point } from '../../src/foundation/geometry/point.ts';
import { waitOnPage } from '../testing/editor.ts';

/** Milliseconds after which a touch is no tap any more, but a long press. */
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
    await waitOnPage(this.page, HOLD);
  }

  /** Presses and moves at once: a finger that rests first would select what it passes. */
  async drag(from: Point, to: Point): Promise<void> {
    await Promise.all([this.press(from), this.moveTo(to)]);
  }

  async moveTo(to: Point): Promise<void> {
    const from = this.#at ?? to;
    const way = to.minus(from);
    for (let step = 1; step <= 8; step++) await this.#send('touchMove', from.plus(way.times(step / 8)));
    this.#at = to;
  }

  /** Rests before it lifts the finger, since a moving finger throws what it drags. */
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

  /** Sends all events at once: on a busy machine, waiting for the page would turn the tap into a long press. */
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
