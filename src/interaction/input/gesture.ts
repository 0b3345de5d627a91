import type { PagePoint } from '../../foundation/geometry/point.ts';

/**
 * What a press reports, in this order: touch; tap (or doubletap), or hold if it lasts longer; when it moves, dragstart,
 * drag..., swipe if it is released while still moving, dragend; and always release at the end. Two fingers report pinch
 * instead of drags. A press that is cancelled reports no release: the listener's `cancelled` is called instead.
 */
export type GestureName =
  | 'touch'
  | 'release'
  | 'hold'
  | 'dragstart'
  | 'drag'
  | 'dragend'
  | 'tap'
  | 'doubletap'
  | 'pinch'
  | 'pinchin'
  | 'pinchout'
  | 'swipe';

export interface Gesture {
  readonly name: GestureName;
  /** Where the pointer is, or the middle between two fingers. */
  readonly center: PagePoint;
  /** Milliseconds since the press. */
  readonly deltaTime: number;
  /** Direction from the press to here in degrees, clockwise from the right. */
  readonly angle: number;
  /** How far two fingers have spread since they came down; 1 for a single pointer. */
  readonly scale: number;
  readonly isFinger: boolean;
  /** The press came so soon after a tap, and so near, that it may become a double tap. */
  readonly isSecondTap: boolean;
  /** The press came where the one before had ended: what is there now may have come under a resting pointer. */
  readonly isResting: boolean;
  /** The press began with the right mouse button. */
  readonly isRight: boolean;
  readonly source: PointerEvent;
}

/** How long to wait after a press until a second tap is unlikely, in milliseconds. */
export const TWO_TAPS = 600;
