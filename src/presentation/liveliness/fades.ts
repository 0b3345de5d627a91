import { EasingEquations } from '../../foundation/easing.ts';
import type { FrameLoop } from './frameLoop.ts';
import { CHANGE_MS } from './tweens.ts';

const { cubicEaseIn, cubicEaseOut, expoEaseIn, expoEaseOut, quadEaseInOut } = EasingEquations;

/** A layer's opacity on top of its own; null leaves the layer as it is drawn. */
export type Alpha = number | null;

/** What of a topic, relationship or boundary can fade on its own. Indicators fade with the icons. */
export const ITEM_LAYER = {
  fill: 0,
  tie: 1,
  outline: 2,
  selection: 3,
  text: 4,
  image: 5,
  icons: 6,
} as const;

const ITEM_LAYERS = Object.values(ITEM_LAYER);

const { tie: TIE, outline, selection, text, image, icons } = ITEM_LAYER;

/** The layers that fade with a kind of change; image and icons always go along. */
export const FADING_LAYERS = {
  /** Shapes, and topics that are detached. */
  all: Object.values(ITEM_LAYER),
  /** Tie width and shape. */
  tie: [TIE, image, icons],
  /** Line width and pattern. */
  outline: [outline, selection, image, icons],
  /** Font name, size, bold and italic. */
  text: [text, image, icons],
} as const;

/** What fades behind the items: the map's colour and its two pictures. */
export const MAP_LAYER = { color: 0, background: 1, foreground: 2 } as const;

/** What fades: an item or the map, with an opacity for each of its layers. */
export interface IAlphaville {
  readonly alphas: Alpha[];
}

/** The tie of a topic comes later and goes sooner than the rest, so it has an opacity of its own. */
export function setAlphas(item: IAlphaville, rest: Alpha, tie: Alpha): void {
  for (const layer of ITEM_LAYERS) item.alphas[layer] = layer === ITEM_LAYER.tie ? tie : rest;
}

function setAllAlphas(items: readonly IAlphaville[], rest: Alpha, tie: Alpha): void {
  for (const item of items) setAlphas(item, rest, tie);
}

/** How opaque things are, and the ties to them, some milliseconds after they have begun to change. */
type Opacities = (elapsed: number, duration: number) => readonly [rest: number, tie: number];

export const coming: Opacities = (t, d) => [quadEaseInOut(t, 0, 1, d), cubicEaseIn(t, 0, 1, d)];
export const going: Opacities = (t, d) => [quadEaseInOut(t, 1, -1, d), cubicEaseOut(t, 1, -1, d)];
/** For an old look that gives way to a new one. */
export const turningAway: Opacities = (t, d) => [cubicEaseOut(t, 1, -1, d), expoEaseOut(t, 1, -1, d)];
export const turningBack: Opacities = (t, d) => [cubicEaseIn(t, 0, 1, d), expoEaseIn(t, 0, 1, d)];

/** Takes both opacities; `frame` counts from 0 (before the fade starts) and is -1 at the end. */
export type FadeInUpdate = (rest: Alpha, tie: Alpha, frame: number) => void;

export function fadeIn(
  loop: FrameLoop,
  update: FadeInUpdate,
  onEnd?: () => void,
  duration = CHANGE_MS,
): void {
  let frame = 0;
  update(0, 0, 0);
  loop.animation.start({
    duration,
    frame: (t) => {
      frame += 1;
      update(...coming(t, duration), frame);
    },
    end: () => {
      update(null, null, -1);
      onEnd?.();
    },
  });
}

export function fadeOut(
  loop: FrameLoop,
  update: (rest: Alpha, tie: Alpha) => void,
  onEnd?: () => void,
): void {
  loop.animation.start({
    duration: CHANGE_MS,
    frame: (t) => update(...going(t, CHANGE_MS)),
    end: () => {
      update(null, null);
      onEnd?.();
    },
  });
}

/** Fades items in. Only the first frame recalculates outlines, since the items are new in it. */
export function animateAlphaIn(
  loop: FrameLoop,
  items: readonly IAlphaville[],
  onEnd?: () => void,
  duration?: number,
): void {
  const update: FadeInUpdate = (rest, tie, frame) => {
    setAllAlphas(items, rest, tie);
    loop.skipCalc = frame > 1;
  };
  fadeIn(loop, update, onEnd, duration);
}

/** Fades items out; `onEnd` hides or removes them before the next picture. */
export function animateAlphaOutEnd(loop: FrameLoop, items: readonly IAlphaville[], onEnd: () => void): void {
  const update = (rest: Alpha, tie: Alpha) => {
    setAllAlphas(items, rest, tie);
    loop.skipCalc = rest !== null;
  };
  fadeOut(loop, update, onEnd);
}

export function animateAlphaOutDelete(
  loop: FrameLoop,
  items: readonly (IAlphaville & { delete(): void })[],
): void {
  animateAlphaOutEnd(loop, items, () => {
    for (const item of items) item.delete();
  });
}

/** Fades out, makes a change that cannot be blended, and fades in again. The change is made exactly once. */
export function fadeOutFadeIn(
  loop: FrameLoop,
  update: (rest: Alpha, tie: Alpha) => void,
  inMiddle: () => void,
  onEnd?: () => void,
): void {
  const half = CHANGE_MS / 2;
  let isChanged = false;
  const change = () => {
    if (isChanged) return;
    isChanged = true;
    inMiddle();
    loop.skipCalc = false;
  };
  loop.animation.start({
    duration: CHANGE_MS,
    frame: (elapsed) => {
      const t = elapsed - half;
      update(...(t < 0 ? turningAway(elapsed, half) : turningBack(t, half)));
      loop.skipCalc = true;
      if (t >= 0) change();
    },
    end: () => {
      update(null, null);
      change();
      onEnd?.();
    },
  });
}

export function animateFadeOutFadeIn(
  loop: FrameLoop,
  items: readonly IAlphaville[],
  inMiddle: () => void,
  onEnd?: () => void,
): void {
  fadeOutFadeIn(loop, (rest, tie) => setAllAlphas(items, rest, tie), inMiddle, onEnd);
}

/** Fades one layer only. */
export function animateLayerOutIn(
  loop: FrameLoop,
  item: IAlphaville,
  layer: number,
  inMiddle: () => void,
  onEnd?: () => void,
): void {
  const update = (alpha: Alpha) => {
    item.alphas[layer] = alpha;
  };
  fadeOutFadeIn(loop, update, inMiddle, onEnd);
}
