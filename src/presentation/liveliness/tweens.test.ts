/*
 * Checks the timed animations and the matrix sums behind them, on frames that run only when a test
 * asks for them. A test starts an animation on the loop from `fakeLoop`, lets some milliseconds
 * pass with `frames.run`, and reads what the callbacks have received or which alphas the items now
 * hold. Several tests then cut the animation short, by stopping it or by starting another one,
 * because the end state and the end action must come in that case too.
 */
import { describe, expect, it, vi } from 'vitest';
import { HSLColor } from '../../foundation/colors.ts';
import { MatrixF } from '../../foundation/matrix.ts';
import { Point, PolarPoint } from '../../foundation/point.ts';
import { animateColor, interpolatedColor } from './colorTween.ts';
import {
  type Alpha,
  animateAlphaIn,
  animateAlphaOutDelete,
  animateFadeOutFadeIn,
  animateLayerOutIn,
} from './fades.ts';
import {
  multiAnimateColor,
  multiAnimatePosition,
  multiFadeOutFadeInAnimate,
  registerAnimateColor,
  registerAnimateFadeOutFadeIn,
  registerAnimatePosition,
} from './itemAnimations.ts';
import { fakeLoop } from './testing/fakeFrames.ts';
import {
  animateDouble,
  animatePoint,
  animatePointFlickOutBack,
  animatePointFlickOutElastic,
  animatePolarPoint,
} from './tweens.ts';
import {
  animateMatrix,
  extract,
  interpolated,
  onlyScaleAndTrans,
  parallaxByFactor,
  resetedAt,
  rotatedAt,
  scaledAt,
} from './viewMatrix.ts';

/**
 * Seven layers of alpha, where null leaves a layer as it is, and a `delete` that records its
 * calls. A new array is made for each item, so one item's fade can't show up in another.
 */
const item = () => ({ alphas: Array<Alpha>(7).fill(null), delete: vi.fn() });
const SHOWN = Array(7).fill(null);

describe('value tweens', () => {
  it('ends on the very target and runs the end action once, also when cut short', () => {
    const { loop, frames } = fakeLoop();
    const target = new Point(100, 0);
    const onEnd = vi.fn();
    const points: Point[] = [];
    const run = () => animatePoint(loop, new Point(), target, (p) => points.push(p), onEnd);
    run();
    frames.run(150, 15);
    expect(points.at(-1)?.x).toBeCloseTo(50);
    // The first tween stands halfway when the second takes its place, so the first must jump to
    // its end and run its end action inside this call. The second has delivered no point yet,
    // which is why the last one is still the target.
    run();
    expect(points.at(-1)).toBe(target);
    expect(onEnd).toHaveBeenCalledTimes(1);
    frames.run(304);
    expect(points.at(-1)).toBe(target);
    expect(onEnd).toHaveBeenCalledTimes(2);
  });

  it('tweens numbers and polar points', () => {
    const { loop, frames } = fakeLoop();
    const numbers: number[] = [];
    animateDouble(loop, 10, 20, (n) => numbers.push(n), undefined, 1000);
    frames.run(250, 250);
    // A quarter of the time gives an eighth of the way, since the movement starts slowly: 10 + 10
    // × 2 × 0.25² = 11.25.
    expect(numbers).toEqual([11.25]);
    const polars: PolarPoint[] = [];
    animatePolarPoint(loop, new PolarPoint(0, 0), new PolarPoint(2, 100), (p) => polars.push(p));
    frames.run(150, 150);
    expect(polars).toEqual([new PolarPoint(1, 50)]);
  });

  it.each([
    ['back', animatePointFlickOutBack, 110],
    ['elastic', animatePointFlickOutElastic, 137],
  ])('flicks %s beyond the target and rests on it', (_name, flick, farthest) => {
    const { loop, frames } = fakeLoop();
    const xs: number[] = [];
    flick(loop, new Point(), new Point(100, 0), (p) => xs.push(p.x), undefined, 100);
    // Steps of 1 ms come close enough to the farthest point to compare it after rounding, and 101
    // ms lie just past the duration of 100, so the last value is the one at rest.
    frames.run(101, 1);
    expect(Math.round(Math.max(...xs))).toBe(farthest);
    expect(xs.at(-1)).toBe(100);
  });
});

describe('fades', () => {
  it('fades in from invisible, the tie later than the rest, and recalculates in the first frame only', () => {
    const skipped: boolean[] = [];
    const { loop, frames } = fakeLoop({ draw: () => skipped.push(loop.skipCalc) });
    const topic = item();
    animateAlphaIn(loop, [topic]);
    expect(topic.alphas).toEqual(Array(7).fill(0));
    frames.run(150, 50);
    expect(topic.alphas[0]).toBeCloseTo(0.5);
    // The tie lags behind: at half time the first layer has reached 0.5, but this one 0.5³ =
    // 0.125.
    expect(topic.alphas[1]).toBeCloseTo(0.125);
    frames.run(200, 50);
    expect(topic.alphas).toEqual(SHOWN);
    // Three frames and then four make seven drawings. The first has to calculate the layout, the
    // next five can reuse it because only alphas change, and the last one comes after the fade and
    // calculates again.
    expect(skipped).toEqual([false, true, true, true, true, true, false]);
  });

  it('deletes faded items inside the call that cuts the fade short', () => {
    const { loop, frames } = fakeLoop();
    const topic = item();
    animateAlphaOutDelete(loop, [topic]);
    frames.run(150, 50);
    expect(topic.alphas[0]).toBeCloseTo(0.5);
    expect(topic.delete).not.toHaveBeenCalled();
    // The items are deleted before `stop` returns, so a caller may rely on their being gone in its
    // next statement.
    loop.animation.stop();
    expect(topic.delete).toHaveBeenCalledTimes(1);
    expect(topic.alphas).toEqual(SHOWN);
  });

  // The change belongs to the middle, at 150 ms. Cut at 80 ms, it is still due and must be made up
  // for before the end action; cut at 200 ms, it has been made and must not come twice.
  it.each([80, 200])('makes the change once when cut short after %i ms', (ms) => {
    const { loop, frames } = fakeLoop();
    const log: string[] = [];
    const topic = item();
    animateFadeOutFadeIn(
      loop,
      [topic],
      () => log.push('change'),
      () => log.push('end'),
    );
    frames.run(ms, 10);
    expect(log).toEqual(ms < 150 ? [] : ['change']);
    loop.animation.stop();
    expect(log).toEqual(['change', 'end']);
    expect(topic.alphas).toEqual(SHOWN);
  });

  it('fades a single layer', () => {
    const { loop, frames } = fakeLoop();
    const map = item();
    animateLayerOutIn(loop, map, 2, () => {});
    frames.run(75, 75);
    // Layers that take no part keep null, rather than an alpha of 1.
    expect(map.alphas.map((alpha) => alpha === null)).toEqual([true, true, false, true, true, true, true]);
  });
});

describe('colours', () => {
  const BLACK = new HSLColor(0, 0, 0);
  const RED = new HSLColor(0, 1, 0.5);
  const WHITE = new HSLColor(0, 0, 1);

  // Black counts as white at its end of the tween. From black to red the luminosity therefore
  // begins at 1 and is (1 + 0.5) / 2 = 0.75 after 150 of 300 ms; from red to black it takes the
  // same way in reverse and reaches 1 at the end.
  it.each([
    ['black to red', BLACK, RED, 0, 1],
    ['black to red', BLACK, RED, 150, 0.75],
    ['red to black', RED, BLACK, 150, 0.75],
    ['red to black', RED, BLACK, 300, 1],
    ['black to black', BLACK, BLACK, 150, 0.5],
    ['red to white', RED, WHITE, 200, 1],
  ])('goes through white from %s', (_name, from, to, ms, luminosity) => {
    expect(interpolatedColor(from, to, ms, 300).luminosity).toBeCloseTo(luminosity);
  });

  it('ends on the exact text', () => {
    const { loop, frames } = fakeLoop();
    const colors: string[] = [];
    animateColor(loop, '0xff0000', '0x00FF00', (color) => colors.push(color));
    frames.run(400, 100);
    expect(colors).toHaveLength(5);
    expect(colors[0]).toMatch(/^0x[0-9a-f]{8}$/);
    // Colours on the way are written with eight lower-case digits, but the last one is the
    // caller's own text, with its capitals and its six digits.
    expect(colors.at(-1)).toBe('0x00FF00');
  });
});

describe('animations of many items', () => {
  it('carries out the changes of its own kind, and forgets all', () => {
    const { loop, frames } = fakeLoop();
    const log: string[] = [];
    const [a, b, c] = [item(), item(), item()];
    const change = (name: string) => ({
      from: '0x000000',
      to: '0xffffff',
      update: (color: string) => log.push(`${name} ${color}`),
      onEnd: () => log.push(`${name} done`),
    });
    registerAnimateColor(a, change('a'));
    registerAnimateColor(b, change('b'));
    registerAnimateFadeOutFadeIn(c, () => log.push('c'));
    // `c` is passed along although it is registered for a fade, so its change must not be carried
    // out here.
    multiAnimateColor(loop, [a, b, c], () => log.push('end'));
    frames.run(100, 100);
    log.length = 0;
    loop.animation.stop();
    // Both items get their last colour before the first `onEnd` runs, so an end action finds the
    // other items finished too.
    expect(log).toEqual(['a 0xffffff', 'b 0xffffff', 'a done', 'b done', 'end']);
    log.length = 0;
    // Registrations last for one animation. Even that of `c`, which the colour animation passed
    // over, is gone by now, so neither call finds anything to do.
    multiAnimateColor(loop, [a]);
    multiFadeOutFadeInAnimate(loop, [c], 'all');
    frames.run(400);
    expect(log).toEqual([]);
  });

  it('moves items, also those registered on the way', () => {
    const { loop, frames } = fakeLoop();
    const at: Record<string, Point> = {};
    const [a, b] = [item(), item()];
    const move = (name: string) => ({
      from: new Point(),
      to: new Point(10, 20),
      update: (p: Point) => {
        at[name] = p;
      },
    });
    registerAnimatePosition(a, move('a'));
    multiAnimatePosition(loop, [a, b], undefined, 1000);
    frames.run(500, 100);
    expect(at).toEqual({ a: new Point(5, 10) });
    // Registered at half time, `b` joins the animation that is running and arrives together with
    // `a`, instead of getting 1000 ms of its own.
    registerAnimatePosition(b, move('b'));
    frames.run(600, 100);
    expect(at).toEqual({ a: new Point(10, 20), b: new Point(10, 20) });
  });

  it('fades the chosen layers and changes in the middle', () => {
    const { loop, frames } = fakeLoop();
    const changed = vi.fn();
    const topic = item();
    registerAnimateFadeOutFadeIn(topic, changed);
    multiFadeOutFadeInAnimate(loop, [topic], 'outline');
    frames.run(100, 100);
    // An outline fade touches these four layers; the others stay null throughout.
    expect(topic.alphas.flatMap((alpha, layer) => (alpha === null ? [] : [layer]))).toEqual([2, 3, 5, 6]);
    expect(changed).not.toHaveBeenCalled();
    frames.run(300, 100);
    expect(changed).toHaveBeenCalledTimes(1);
    expect(topic.alphas).toEqual(SHOWN);
  });
});

describe('view matrices', () => {
  it('takes a view apart', () => {
    // The map point (10, 20) shall lie at (400, 300) at scale 2, so the translation is 400 − 2 ×
    // 10 = 380 and 300 − 2 × 20 = 260.
    const values = extract(resetedAt(new Point(400, 300), new Point(10, 20), 2));
    expect(values).toEqual({ translation: new Point(380, 260), scaleX: 2, scaleY: 2, rotation: 0 });
    expect(extract(MatrixF.identity.rotate(0.5)).rotation).toBeCloseTo(0.5);
    const turned = rotatedAt(resetedAt(new Point(), new Point(), 3), new Point(), 0.5);
    // `rotatedAt` turns the opposite way to `MatrixF.rotate`: the same 0.5 comes back negative
    // here. Callers that mix the two have to mind the sign.
    expect(extract(turned).rotation).toBeCloseTo(-0.5);
    expect(onlyScaleAndTrans(extract(turned)).m11).toBeCloseTo(3);
  });

  it('keeps the centre in place while it turns or scales', () => {
    const center = new Point(7, -3);
    const start = resetedAt(new Point(400, 300), new Point(10, 20), 2);
    for (const moved of [rotatedAt(start, center, 1), scaledAt(start, center, 4)]) {
      expect(moved.transform(center).equals(start.transform(center))).toBe(true);
    }
  });

  it('moves a parallax background against the map, and not at rest', () => {
    const rest = new Point(400, 300);
    const values = { translation: new Point(500, 300), scaleX: 2, scaleY: 2, rotation: Math.PI / 2 };
    // The map is 100 to the right of its resting place. At scale 2 and after a quarter turn, that
    // becomes a shift of 12.5 along the other axis.
    expect(parallaxByFactor(values, rest).equals(new Point(0, 12.5))).toBe(true);
    expect(parallaxByFactor({ ...values, translation: rest }, rest).length).toBe(0);
  });

  it('glides to the last matrix, also when cut short', () => {
    const { loop, frames } = fakeLoop();
    const to = new MatrixF(3, 0, 0, 3, 10, 10);
    const shown: MatrixF[] = [];
    animateMatrix(loop, MatrixF.identity, to, (matrix) => shown.push(matrix));
    frames.run(150, 150);
    expect(shown[0]?.equals(interpolated(MatrixF.identity, to, 0.5))).toBe(true);
    loop.animation.stop();
    expect(shown.at(-1)?.equals(to)).toBe(true);
  });
});
