/** Mouse, touch and key input for tests. The browser itself creates the events, as it does for a user. */
import { cdp } from 'vitest/browser';

/** Converts a point of the test page to one of the browser's window, which shows the page scaled. */
function inWindow(x: number, y: number): { x: number; y: number } {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  return { x: frame.x + (x * frame.width) / innerWidth, y: frame.y + (y * frame.height) / innerHeight };
}

const BUTTONS = { left: 1, right: 2, middle: 4 } as const;

export class RealMouse {
  #at = { x: 0, y: 0 };
  #time = Date.now();
  #held: keyof typeof BUTTONS | undefined;

  /** `pace` sets the milliseconds between the events' time stamps, so that a busy machine doesn't slow the gesture down. */
  constructor(
    private readonly pace?: number,
    private readonly pointerType: 'mouse' | 'pen' = 'mouse',
  ) {}

  async #send(
    type: 'mouseMoved' | 'mousePressed' | 'mouseReleased' | 'mouseWheel',
    more: object = {},
  ): Promise<void> {
    const button = this.#held ?? 'none';
    const buttons = this.#held ? BUTTONS[this.#held] : 0;
    this.#time += this.pace ?? 0;
    const timing = this.pace ? { timestamp: this.#time / 1000 } : {};
    const { pointerType } = this;
    await cdp().send('Input.dispatchMouseEvent', {
      ...{ type, pointerType, button, buttons },
      ...this.#at,
      ...timing,
      ...more,
    });
  }

  async move(x: number, y: number): Promise<void> {
    this.#at = inWindow(x, y);
    await this.#send('mouseMoved');
  }

  async press(x: number, y: number, button: keyof typeof BUTTONS = 'left'): Promise<void> {
    this.#at = inWindow(x, y);
    this.#held = button;
    await this.#send('mousePressed', { clickCount: 1 });
  }

  async release(): Promise<void> {
    const button = this.#held ?? 'left';
    this.#held = undefined;
    await this.#send('mouseReleased', { button, clickCount: 1 });
  }

  /** Sends the release without waiting for the press: on a busy machine, the click could otherwise become a long press. */
  async click(x: number, y: number, button?: keyof typeof BUTTONS): Promise<void> {
    await Promise.all([this.press(x, y, button), this.release()]);
  }

  async wheel(x: number, y: number, deltaY: number, deltaX = 0): Promise<void> {
    this.#at = inWindow(x, y);
    await this.#send('mouseWheel', { deltaX, deltaY });
  }
}

/**
 * Puts fingers at these places: those already down move, new ones press, missing ones lift. To be quick enough for a tap or a
 * drag, a test starts the next call without waiting for this one.
 */
export async function fingers(...at: [number, number][]): Promise<void> {
  const touchPoints = at.map(([x, y], id) => ({ ...inWindow(x, y), id }));
  const type = at.length > 0 ? 'touchStart' : 'touchEnd';
  await cdp().send('Input.dispatchTouchEvent', { type, touchPoints });
  // Browsers hand over moves with the next frame.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}

const MODIFIER_BITS: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };

export class RealKeys {
  readonly #held = new Set<string>();

  async #send(type: 'keyDown' | 'keyUp', key: string, code: string, more: object = {}): Promise<void> {
    const modifiers = [...this.#held].reduce((bits, held) => bits + (MODIFIER_BITS[held] ?? 0), 0);
    await cdp().send('Input.dispatchKeyEvent', { type, key, code, modifiers, ...more });
  }

  /** `key` and `code` are those of the event; `code` is only needed where the name of the key depends on it. */
  async down(key: string, code = '', more: object = {}): Promise<void> {
    this.#held.add(key);
    await this.#send('keyDown', key, code, more);
  }

  async up(key: string, code = ''): Promise<void> {
    this.#held.delete(key);
    await this.#send('keyUp', key, code);
  }

  async type(key: string, code = ''): Promise<void> {
    await this.down(key, code);
    await this.up(key, code);
  }
}
