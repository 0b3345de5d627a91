/**
 * Animates many items at once: first each affected item gets its pending change, then one animation carries
 * all of them out. Its end applies every final state, also when it is cut short, and forgets the changes.
 */
import { HSLColor } from '../../foundation/colors.ts';
import type { Point } from '../../foundation/point.ts';
import { interpolatedColor } from './colorTween.ts';
import { FADING_LAYERS, fadeOutFadeIn, type IAlphaville, ITEM_LAYER } from './fades.ts';
import type { FrameLoop } from './frameLoop.ts';
import { CHANGE_MS, interpolatedP } from './tweens.ts';

export interface ColorChange {
  /** Colour texts. */
  from: string;
  to: string;
  /** Takes the passing colours, then `to`. */
  update(color: string): void;
  /** Sets what a colour text does not carry, once all items have their last colour. */
  onEnd?(): void;
}

export interface PositionChange {
  from: Point;
  to: Point;
  update(position: Point): void;
}

type PendingChange =
  | { kind: 'color'; change: ColorChange; from: HSLColor; to: HSLColor }
  | { kind: 'position'; change: PositionChange }
  | { kind: 'middle'; inMiddle: () => void };

/** One pending change at most for each item; a later one replaces it. */
const pending = new WeakMap<object, PendingChange>();

export function registerAnimateColor(item: object, change: ColorChange): void {
  const [from, to] = [HSLColor.fromOVColor(change.from), HSLColor.fromOVColor(change.to)];
  pending.set(item, { kind: 'color', change, from, to });
}

export function registerAnimatePosition(item: object, change: PositionChange): void {
  pending.set(item, { kind: 'position', change });
}

/** The change is made while the item is faded out. */
export function registerAnimateFadeOutFadeIn(item: object, inMiddle: () => void): void {
  pending.set(item, { kind: 'middle', inMiddle });
}

/** The pending changes of one kind among the items, as they are now. */
function* changesOf<K extends PendingChange['kind']>(
  items: readonly object[],
  kind: K,
): Generator<Extract<PendingChange, { kind: K }>> {
  for (const item of items) {
    const found = pending.get(item);
    if (found && isOfKind(found, kind)) yield found;
  }
}

function isOfKind<K extends PendingChange['kind']>(
  change: PendingChange,
  kind: K,
): change is Extract<PendingChange, { kind: K }> {
  return change.kind === kind;
}

function forgetChanges(items: readonly object[]): void {
  for (const item of items) pending.delete(item);
}

export function multiAnimateColor(loop: FrameLoop, items: readonly object[], onEnd?: () => void): void {
  loop.animation.start({
    duration: CHANGE_MS,
    frame: (elapsed) => {
      for (const { change, from, to } of changesOf(items, 'color')) {
        change.update(interpolatedColor(from, to, elapsed, CHANGE_MS).toOVColor());
      }
      loop.skipCalc = true;
    },
    end: () => {
      for (const { change } of changesOf(items, 'color')) change.update(change.to);
      for (const { change } of changesOf(items, 'color')) change.onEnd?.();
      forgetChanges(items);
      onEnd?.();
    },
  });
}

export function multiAnimatePosition(
  loop: FrameLoop,
  items: readonly object[],
  onEnd?: () => void,
  duration = CHANGE_MS,
): void {
  loop.animation.start({
    duration,
    frame: (elapsed) => {
      for (const { change } of changesOf(items, 'position')) {
        change.update(interpolatedP(change.from, change.to, elapsed, duration));
      }
    },
    end: () => {
      for (const { change } of changesOf(items, 'position')) change.update(change.to);
      forgetChanges(items);
      onEnd?.();
    },
  });
}

/** A look that cannot be blended: the old one fades out, the new one fades in. */
export interface LookChange {
  /** For a change that is made already: brings the old look back until it has faded out. */
  atStart?(): void;
  inMiddle(): void;
}

export function fadeLayersOutIn(
  loop: FrameLoop,
  items: readonly IAlphaville[],
  layers: keyof typeof FADING_LAYERS,
  { atStart, inMiddle }: LookChange,
  onEnd?: () => void,
): void {
  let hasStarted = false;
  fadeOutFadeIn(
    loop,
    (rest, tie) => {
      for (const { alphas } of items) {
        for (const layer of FADING_LAYERS[layers]) alphas[layer] = layer === ITEM_LAYER.tie ? tie : rest;
      }
      if (rest !== null && !hasStarted) atStart?.();
      hasStarted = true;
    },
    inMiddle,
    onEnd,
  );
}

export function multiFadeOutFadeInAnimate(
  loop: FrameLoop,
  items: readonly IAlphaville[],
  layers: keyof typeof FADING_LAYERS,
  onEnd?: () => void,
): void {
  const inMiddle = () => {
    for (const change of changesOf(items, 'middle')) change.inMiddle();
  };
  fadeLayersOutIn(loop, items, layers, { inMiddle }, () => {
    forgetChanges(items);
    onEnd?.();
  });
}
