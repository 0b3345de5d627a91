/** Wheel turns in notches, upwards and to the left positive, however the device counts. */
import { clamp } from '../../foundation/geometry/numbers.ts';

/** What one notch amounts to, by the event's unit: pixels, lines, pages. */
const NOTCH = [100, 3, 1] as const;

/** Browsers report a pinch on a trackpad as small wheel turns with Ctrl. Clamped below, as real notches are much larger. */
const PINCH_NOTCH = 10;

export function notchesOf(event: WheelEvent): { x: number; y: number } {
  // The unit has to be read last: Firefox counts in lines if it is read first, and systems differ in the lines for a notch.
  const { deltaX, deltaY, deltaMode } = event;
  const notch = NOTCH[deltaMode] ?? NOTCH[0];
  const [x, y] = [0 - deltaX, 0 - deltaY];
  if (event.ctrlKey) return { x: 0, y: clamp(y / PINCH_NOTCH, -1, 1) };
  // Only the main direction counts: fingers on a trackpad never move quite straight.
  return Math.abs(x) > Math.abs(y) ? { x: x / notch, y: 0 } : { x: 0, y: y / notch };
}

/** Safari's event for a pinch on a trackpad. The scale is relative to where the fingers began. */
type TrackpadPinch = Event & Pick<MouseEvent, 'clientX' | 'clientY'> & { readonly scale: number };

/**
 * Safari on a Mac reports a pinch on a trackpad by events of its own. Sends the wheel turns that other browsers report instead.
 */
export function turnPinchesIntoWheel(): void {
  // Fingers on a screen cause these events too, but the map already sees them as pointers.
  if (navigator.maxTouchPoints > 0) return;
  let before = 1;
  const turn = (event: Event) => {
    const { type, target, scale, clientX, clientY } = event as TrackpadPinch;
    if (type === 'gesturestart') before = scale;
    const deltaY = 100 * Math.log(before / scale);
    before = scale;
    const options = { deltaY, clientX, clientY, ctrlKey: true, bubbles: true, cancelable: true };
    if (!target?.dispatchEvent(new WheelEvent('wheel', options))) event.preventDefault();
  };
  for (const type of ['gesturestart', 'gesturechange']) window.addEventListener(type, turn);
}
