/** The easing equations. Each is an export of its own, so that a page loads only what it uses. */

/**
 * The value of an animated number: `t` is the time elapsed, `b` the value at the beginning, `c` the change
 * and `d` the duration, in the unit of `t`. Times outside the duration are not clamped.
 */
export type Easing = (t: number, b: number, c: number, d: number) => number;

/** Progress by elapsed share of the time, both from 0 to 1, with the slow or springing part first. */
type Curve = (u: number) => number;

const power =
  (exponent: number): Curve =>
  (u) =>
    u ** exponent;

const expo: Curve = (u) => (u === 0 ? 0 : 2 ** (10 * (u - 1)));
const circ: Curve = (u) => 1 - Math.sqrt(1 - u * u);
const sine: Curve = (u) => 1 - Math.cos((u * Math.PI) / 2);
const back: Curve = (u) => u * u * (2.70158 * u - 1.70158);

/** Swings with the given period, a share of the duration. */
const elastic =
  (period: number): Curve =>
  (u) => {
    if (u === 0 || u === 1) return u;
    return -(2 ** (10 * (u - 1))) * Math.sin(((u - 1 - period / 4) * 2 * Math.PI) / period);
  };

const bounce: Curve = (u) => 1 - bounced(1 - u);

/** A ball that falls for 1/2.75 of the time and then bounces three times, always lower. */
function bounced(u: number): number {
  const arc = (middle: number, top: number) => 7.5625 * (u - middle) ** 2 + top;
  if (u < 0.363636363636364) return arc(0, 0);
  if (u < 0.727272727272727) return arc(0.545454545454545, 0.75);
  if (u < 0.909090909090909) return arc(0.818181818181818, 0.9375);
  return arc(0.954545454545455, 0.984375);
}

const easeIn =
  (curve: Curve): Easing =>
  (t, b, c, d) =>
    c * curve(t / d) + b;

const easeOut =
  (curve: Curve): Easing =>
  (t, b, c, d) =>
    c * (1 - curve(1 - t / d)) + b;

/** The first half eases in, the second out. */
const easeInOut =
  (curve: Curve): Easing =>
  (t, b, c, d) => {
    const s = (2 * t) / d;
    return c * (s < 1 ? curve(s) / 2 : 1 - curve(2 - s) / 2) + b;
  };

/** The first half eases out, the second in. */
const easeOutIn =
  (curve: Curve): Easing =>
  (t, b, c, d) => {
    const s = (2 * t) / d;
    return c * (s < 1 ? (1 - curve(1 - s)) / 2 : (1 + curve(s - 1)) / 2) + b;
  };

export const linear: Easing = (t, b, c, d) => (c * t) / d + b;

export const expoEaseIn = easeIn(expo);
export const expoEaseOut = easeOut(expo);
export const expoEaseInOut = easeInOut(expo);
export const expoEaseOutIn = easeOutIn(expo);

export const circEaseIn = easeIn(circ);
export const circEaseOut = easeOut(circ);
export const circEaseInOut = easeInOut(circ);
export const circEaseOutIn = easeOutIn(circ);

export const quadEaseIn = easeIn(power(2));
export const quadEaseOut = easeOut(power(2));
export const quadEaseInOut = easeInOut(power(2));
export const quadEaseOutIn = easeOutIn(power(2));

export const sineEaseIn = easeIn(sine);
export const sineEaseOut = easeOut(sine);
export const sineEaseInOut = easeInOut(sine);
export const sineEaseOutIn = easeOutIn(sine);

export const cubicEaseIn = easeIn(power(3));
export const cubicEaseOut = easeOut(power(3));
export const cubicEaseInOut = easeInOut(power(3));
export const cubicEaseOutIn = easeOutIn(power(3));

export const quartEaseIn = easeIn(power(4));
export const quartEaseOut = easeOut(power(4));
export const quartEaseInOut = easeInOut(power(4));
export const quartEaseOutIn = easeOutIn(power(4));

export const quintEaseIn = easeIn(power(5));
export const quintEaseOut = easeOut(power(5));
export const quintEaseInOut = easeInOut(power(5));
export const quintEaseOutIn = easeOutIn(power(5));

export const elasticEaseIn = easeIn(elastic(0.3));
export const elasticEaseOut = easeOut(elastic(0.3));
export const elasticEaseInOut = easeInOut(elastic(0.45));
export const elasticEaseOutIn = easeOutIn(elastic(0.3));

export const bounceEaseIn = easeIn(bounce);
export const bounceEaseOut = easeOut(bounce);
export const bounceEaseInOut = easeInOut(bounce);
export const bounceEaseOutIn = easeOutIn(bounce);

export const backEaseIn = easeIn(back);
export const backEaseOut = easeOut(back);
export const backEaseInOut = easeInOut(back);
export const backEaseOutIn = easeOutIn(back);
