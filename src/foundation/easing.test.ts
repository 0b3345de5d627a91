import { describe, expect, it } from 'vitest';
import type { Easing } from './easing.ts';
import * as E from './easing.ts';

const all: [string, Easing][] = Object.entries(E);

describe('EasingEquations', () => {
  it.each(all)('%s begins and ends where told', (_, ease) => {
    expect(ease(0, 10, 40, 0.3)).toBeCloseTo(10, 12);
    expect(ease(0.3, 10, 40, 0.3)).toBeCloseTo(50, 12);
  });

  it.each(all.filter(([name]) => /OutIn|InOut/.test(name)))(
    '%s passes the middle at half time',
    (_, ease) => {
      expect(ease(0.5, 0, 1, 1)).toBeCloseTo(0.5, 12);
    },
  );

  // Worked out from the equations as they are published.
  it.each([
    [E.quadEaseInOut, 0.25, 0.125],
    [E.quadEaseOut, 0.25, 0.4375],
    [E.cubicEaseOut, 0.5, 0.875],
    [E.quartEaseInOut, 0.75, 0.96875],
    [E.quintEaseIn, 0.5, 0.03125],
    [E.expoEaseIn, 0.5, 0.03125],
    [E.expoEaseOut, 0.5, 0.96875],
    [E.circEaseInOut, 0.25, 0.0669873],
    [E.sineEaseInOut, 0.25, 0.1464466],
    [E.sineEaseOutIn, 0.25, 0.3535534],
    [E.backEaseOut, 0.5, 1.0876975],
    [E.backEaseIn, 0.5, -0.0876975],
    [E.elasticEaseOut, 0.25, 0.9116117],
    [E.elasticEaseIn, 0.75, 0.0883883],
    [E.elasticEaseInOut, 0.25, 0.0119695],
    [E.bounceEaseOut, 1 / 2.75, 1],
    [E.bounceEaseOut, 0.5, 0.765625],
    [E.bounceEaseIn, 0.5, 0.234375],
    [E.bounceEaseInOut, 0.75, 0.8828125],
    [E.quadEaseIn, 2, 4],
  ])('%# follows its curve', (ease, t, value) => {
    expect(ease(t, 0, 1, 1)).toBeCloseTo(value, 6);
  });
});
