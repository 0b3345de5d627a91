/** Wheel turns in notches, upwards and to the left positive, however the device counts. */
import { clamp } from '../../foundation/geometry/numbers.ts';

/** What one notch amounts to, by the event's unit: pixels, lines, pages. */
const NOTCH = [100, 3, 1] as const;

/** Browsers report a pinch on a trackpad as small wheel turns with Ctrl. Clamped below, as real notches are much larger. */
const PINCH_NOTCH = 10;

export function notchesOf(event: WheelEvent): { x: number; y: number } {
  const notch = NOTCH[event.deltaMode] ?? NOTCH[0];
  const y = 0 - event.deltaY;
  if (event.ctrlKey) return { x: 0, y: clamp(y / PINCH_NOTCH, -1, 1) };
  const x = 0 - event.deltaX;
  // Only the main direction counts: fingers on a trackpad never move quite straight.
  return Math.abs(x) > Math.abs(y) ? { x: x / notch, y: 0 } : { x: 0, y: y / notch };
}
