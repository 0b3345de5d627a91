import { Point } from '../../foundation/geometry/point.ts';
import type { Gesture, GestureName } from './gesture.ts';

/** Milliseconds and page pixels. */
export const THRESHOLDS = {
  /** A press that rests this long is held, and is no tap any more. */
  hold: 500,
  /** The longest pause between a tap and the next press that makes it a double tap. With a mouse, it is that of most systems. */
  doubleTapPause: 300,
  doubleClickPause: 500,
  /** How far apart the two taps may be. Less for the mouse: it is precise, and small topics may lie close together. */
  doubleTapDistance: 24,
  doubleClickDistance: 6,
  /** A hand that rests may still move the pointer this far from one press to the next. */
  rest: 3,
  /** A press that moves less than this stays a tap, so a shaky hand still clicks. */
  mouseDrag: 5,
  fingerDrag: 10,
  /**
   * How far the pointer travels in a drag, back and forth included, before the map or an item follows. For fingers that drag a
   * topic, the setting `dragThreshold` counts instead.
   */
  travel: 5,
  /** A drag ends in a swipe if it has moved this far in its last milliseconds (`lastMoments`). */
  swipe: 20,
  lastMoments: 50,
  /** Fingers must spread or close by this share before they pinch. */
  pinch: 0.03,
} as const;

const LEFT_BUTTON = 0;
const RIGHT_BUTTON = 2;

/** Presses of the wheel and of the buttons at the side of a mouse do nothing on the map. */
export const isUsed = ({ button }: MouseEvent): boolean => button === LEFT_BUTTON || button === RIGHT_BUTTON;

/** One press, from the first pointer down to the release. */
interface Press {
  /** Where its pointers are now, by pointer id: one, or two that pinch. */
  readonly pointers: Map<number, Point>;
  readonly start: Point;
  readonly startTime: number;
  readonly isFinger: boolean;
  readonly isMouse: boolean;
  readonly isRight: boolean;
  readonly isSecondTap: boolean;
  readonly isResting: boolean;
  phase: 'resting' | 'held' | 'dragging' | 'spreading' | 'pinching';
  /** Distance between two fingers when the second one came down. */
  spread: number;
  /** The latest positions, which tell whether the press ends in a swipe. */
  trail: { at: Point; time: number }[];
  source: PointerEvent;
}

interface GestureListener {
  gesture(gesture: Gesture): void;
  /** The press was taken away (pointer lost, window left); its release will not come. */
  cancelled(): void;
}

const pagePoint = (event: PointerEvent) => new Point(event.pageX, event.pageY);

/**
 * Touches on the surface are kept from the browser. But two fingers on a dialog may have zoomed the page itself: then the
 * browser gets the touches on the surface too, or the user couldn't zoom out again.
 */
function keepFingersFor(surface: HTMLElement): void {
  const decide = () => {
    const isPageZoomed = (visualViewport?.scale ?? 1) > 1.01;
    surface.style.touchAction = isPageZoomed ? 'auto' : 'none';
  };
  visualViewport?.addEventListener('resize', decide);
  decide();
}

/** Reads one surface's pointer events as gestures (see `GestureName` for their order). */
export class Gestures {
  readonly #surface: HTMLElement;
  readonly #listener: GestureListener;
  #press: Press | undefined;
  #holdTimer: ReturnType<typeof setTimeout> | undefined;
  /** Where the pointer was at the end of the last press. */
  #lastPlace: Point | undefined;
  #lastTap: { at: Point; time: number; isRight: boolean } | undefined;

  constructor(surface: HTMLElement, listener: GestureListener) {
    this.#surface = surface;
    this.#listener = listener;
    keepFingersFor(surface);
    surface.addEventListener('pointerdown', (event) => this.#down(event));
    surface.addEventListener('pointermove', (event) => this.#move(event));
    surface.addEventListener('pointerup', (event) => this.#up(event));
    const lose = (event: PointerEvent) => {
      if (this.#press?.pointers.has(event.pointerId)) this.cancelPress();
    };
    surface.addEventListener('pointercancel', lose);
    surface.addEventListener('lostpointercapture', lose);
    window.addEventListener('blur', () => this.cancelPress());
    // A long press opens the browser's menu on some devices, which takes the press away.
    surface.addEventListener('contextmenu', (event) => event.preventDefault());
    // With other buttons, the browser would take the focus from an open text box, and on Linux paste into it.
    for (const type of ['mousedown', 'mouseup'] as const)
      surface.addEventListener(type, (event) => event.button === LEFT_BUTTON || event.preventDefault());
    // The browser's click after a tap would hit a tool that the tap has brought up under the finger.
    surface.addEventListener('touchend', (event) => {
      if (event.cancelable) event.preventDefault();
    });
  }

  /** Cancels the current press, if there is one: no release is reported. */
  cancelPress(): void {
    if (!this.#press) return;
    this.#forgetPress();
    this.#listener.cancelled();
  }

  #forgetPress(): void {
    clearTimeout(this.#holdTimer);
    if (this.#press) this.#lastPlace = middleOf(this.#press.pointers);
    this.#press = undefined;
  }

  #down(event: PointerEvent): void {
    if (!isUsed(event)) return;
    const press = this.#press;
    const isFinger = event.pointerType === 'touch';
    if (press && !(press.isFinger && isFinger && press.pointers.size === 1)) return;
    this.#capture(event.pointerId);
    if (press) this.#addFinger(press, event);
    else this.#begin(event, new Map([[event.pointerId, pagePoint(event)]]));
  }

  /** Makes the surface get the pointer's events even when the pointer leaves it. */
  #capture(pointerId: number): void {
    try {
      this.#surface.setPointerCapture(pointerId);
    } catch {
      // Synthetic events have no pointer to capture; they stay on the surface anyway.
    }
  }

  #begin(event: PointerEvent, pointers: Map<number, Point>): void {
    const start = middleOf(pointers);
    const isRight = event.button === RIGHT_BUTTON;
    const isMouse = event.pointerType === 'mouse';
    const tap = this.#lastTap;
    const maxDistance = isMouse ? THRESHOLDS.doubleClickDistance : THRESHOLDS.doubleTapDistance;
    const maxPause = isMouse ? THRESHOLDS.doubleClickPause : THRESHOLDS.doubleTapPause;
    this.#press = {
      pointers,
      start,
      startTime: event.timeStamp,
      isFinger: event.pointerType === 'touch',
      isMouse,
      isRight,
      isSecondTap:
        tap !== undefined &&
        tap.isRight === isRight &&
        event.timeStamp - tap.time <= maxPause &&
        start.distanceTo(tap.at) <= maxDistance,
      isResting: this.#lastPlace?.insideCircle(start, THRESHOLDS.rest) ?? false,
      phase: 'resting',
      spread: 0,
      trail: [{ at: start, time: event.timeStamp }],
      source: event,
    };
    this.#lastTap = undefined;
    this.#holdTimer = setTimeout(() => this.#hold(), THRESHOLDS.hold);
    this.#report('touch');
  }

  #hold(): void {
    if (this.#press?.phase !== 'resting') return;
    this.#press.phase = 'held';
    this.#report('hold', this.#press.startTime + THRESHOLDS.hold);
  }

  /** On a busy page, the next move or release may arrive before the hold timer has run: a long press would become a tap. */
  #holdIfDue({ startTime }: Press, time: number): void {
    if (time - startTime >= THRESHOLDS.hold) this.#hold();
  }

  /** A second finger pinches. A drag that is under way ends first, and both fingers begin a new press. */
  #addFinger(press: Press, event: PointerEvent): void {
    const isDragged = press.phase === 'dragging';
    if (isDragged) {
      this.#report('dragend');
      this.#report('release');
      this.#forgetPress();
    }
    const pointers = press.pointers.set(event.pointerId, pagePoint(event));
    if (isDragged) this.#begin(event, pointers);
    clearTimeout(this.#holdTimer);
    if (!this.#press) return;
    this.#press.phase = 'spreading';
    this.#press.spread = spreadOf(pointers);
  }

  #move(event: PointerEvent): void {
    const press = this.#press;
    if (!press && !this.#lastPlace?.insideCircle(pagePoint(event), THRESHOLDS.rest))
      this.#lastPlace = undefined;
    if (!press?.pointers.has(event.pointerId)) return;
    if (event.pointerType === 'mouse' && event.buttons === 0) {
      this.cancelPress();
      return;
    }
    this.#holdIfDue(press, event.timeStamp);
    press.pointers.set(event.pointerId, pagePoint(event));
    press.source = event;
    if (press.pointers.size === 2) this.#pinch(press);
    else this.#drag(press, event.timeStamp);
  }

  #pinch(press: Press): void {
    const scale = scaleOf(press);
    if (press.phase === 'spreading') {
      if (Math.abs(scale - 1) < THRESHOLDS.pinch) return;
      press.phase = 'pinching';
    }
    this.#report('pinch');
    this.#report(scale < 1 ? 'pinchin' : 'pinchout');
  }

  #drag(press: Press, time: number): void {
    const at = middleOf(press.pointers);
    press.trail = [...lastMoments(press.trail, time), { at, time }];
    if (press.phase !== 'dragging') {
      const least = press.isMouse ? THRESHOLDS.mouseDrag : THRESHOLDS.fingerDrag;
      if (at.distanceTo(press.start) <= least) return;
      clearTimeout(this.#holdTimer);
      press.phase = 'dragging';
      this.#report('dragstart');
    }
    this.#report('drag');
  }

  /** The first finger that leaves a pinch ends it. */
  #up(event: PointerEvent): void {
    const press = this.#press;
    if (!press?.pointers.has(event.pointerId)) return;
    this.#holdIfDue(press, event.timeStamp);
    press.source = event;
    this.#end(press);
  }

  /** Ends a click or a long press although its button is still down: the release will do nothing more. */
  endClick(): void {
    const press = this.#press;
    if (press?.phase === 'resting' || press?.phase === 'held') this.#end(press);
    this.forgetClick();
  }

  /** Something else was done since the last click, so the next one is no second one. */
  forgetClick(): void {
    this.#lastTap = undefined;
  }

  #end(press: Press): void {
    const { timeStamp: time } = press.source;
    clearTimeout(this.#holdTimer);
    if (press.phase === 'dragging') {
      if (isSwipe(press, time)) this.#report('swipe');
      this.#report('dragend');
    } else if (press.phase === 'resting') {
      if (!press.isSecondTap) this.#lastTap = { at: press.start, time, isRight: press.isRight };
      this.#report(press.isSecondTap ? 'doubletap' : 'tap');
    }
    this.#report('release');
    if (this.#press === press) this.#forgetPress();
  }

  /** Says nothing once the press is over: a listener may have ended it in answer to an earlier gesture. */
  #report(name: GestureName, time = this.#press?.source.timeStamp ?? 0): void {
    const press = this.#press;
    if (!press) return;
    const center = middleOf(press.pointers);
    this.#listener.gesture({
      name,
      center,
      deltaTime: time - press.startTime,
      angle: (press.start.angle(center) * 180) / Math.PI,
      scale: scaleOf(press),
      isFinger: press.isFinger,
      isSecondTap: press.isSecondTap,
      isResting: press.isResting,
      isRight: press.isRight,
      source: press.source,
    });
  }
}

function middleOf(pointers: Map<number, Point>): Point {
  let sum = new Point();
  for (const at of pointers.values()) sum = sum.plus(at);
  return sum.dividedBy(pointers.size);
}

function spreadOf(pointers: Map<number, Point>): number {
  const [first, second] = [...pointers.values()];
  return first && second ? first.distanceTo(second) : 0;
}

function scaleOf(press: Press): number {
  return press.spread > 0 ? spreadOf(press.pointers) / press.spread : 1;
}

function isSwipe({ trail, pointers }: Press, time: number): boolean {
  const [before] = lastMoments(trail, time);
  return before !== undefined && middleOf(pointers).distanceTo(before.at) >= THRESHOLDS.swipe;
}

/** The positions of the last `lastMoments` ms, and the one before: a busy device may report none in between. */
function lastMoments(trail: Press['trail'], time: number): Press['trail'] {
  const before = trail.findLastIndex((step) => time - step.time >= THRESHOLDS.lastMoments);
  return trail.slice(Math.max(0, before));
}
