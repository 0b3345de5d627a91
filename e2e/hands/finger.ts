import type { CDPSession, Page } from 'playwright-core';
import type { Point } from '../../src/foundation/point.ts';

/** Longer than a press that is a tap. */
const HOLD_MS = 600;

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
    await this.page.waitForTimeout(HOLD_MS);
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
    await this.#send('touchStart', at);
    await this.#send('touchEnd');
  }

  async #send(type: 'touchStart' | 'touchMove' | 'touchEnd', at?: Point): Promise<void> {
    const touchPoints = at ? [{ x: at.x, y: at.y }] : [];
    await this.session.send('Input.dispatchTouchEvent', { type, touchPoints });
  }
}
