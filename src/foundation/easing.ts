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

export const EasingEquations = {
  linear: (t: number, b: number, c: number, d: number) => (c * t) / d + b,

  expoEaseIn: easeIn(expo),
  expoEaseOut: easeOut(expo),
  expoEaseInOut: easeInOut(expo),
  expoEaseOutIn: easeOutIn(expo),

  circEaseIn: easeIn(circ),
  circEaseOut: easeOut(circ),
  circEaseInOut: easeInOut(circ),
  circEaseOutIn: easeOutIn(circ),

  quadEaseIn: easeIn(power(2)),
  quadEaseOut: easeOut(power(2)),
  quadEaseInOut: easeInOut(power(2)),
  quadEaseOutIn: easeOutIn(power(2)),

  sineEaseIn: easeIn(sine),
  sineEaseOut: easeOut(sine),
  sineEaseInOut: easeInOut(sine),
  sineEaseOutIn: easeOutIn(sine),

  cubicEaseIn: easeIn(power(3)),
  cubicEaseOut: easeOut(power(3)),
  cubicEaseInOut: easeInOut(power(3)),
  cubicEaseOutIn: easeOutIn(power(3)),

  quartEaseIn: easeIn(power(4)),
  quartEaseOut: easeOut(power(4)),
  quartEaseInOut: easeInOut(power(4)),
  quartEaseOutIn: easeOutIn(power(4)),

  quintEaseIn: easeIn(power(5)),
  quintEaseOut: easeOut(power(5)),
  quintEaseInOut: easeInOut(power(5)),
  quintEaseOutIn: easeOutIn(power(5)),

  elasticEaseIn: easeIn(elastic(0.3)),
  elasticEaseOut: easeOut(elastic(0.3)),
  elasticEaseInOut: easeInOut(elastic(0.45)),
  elasticEaseOutIn: easeOutIn(elastic(0.3)),

  bounceEaseIn: easeIn(bounce),
  bounceEaseOut: easeOut(bounce),
  bounceEaseInOut: easeInOut(bounce),
  bounceEaseOutIn: easeOutIn(bounce),

  backEaseIn: easeIn(back),
  backEaseOut: easeOut(back),
  backEaseInOut: easeInOut(back),
  backEaseOutIn: easeOutIn(back),
} satisfies Record<string, Easing>;
