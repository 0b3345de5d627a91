/** The animations for changes that can't be blended: the old look fades out, and then the new one fades in. */

import {
  crossFadingIn,
  crossFadingOut,
  FADING_LAYERS,
  type Fadable,
  ITEM_LAYER,
  MAP_LAYER,
} from '../../animation/fades.ts';
import { CHANGE_MS } from '../../animation/tweens.ts';
import { isBoundary, isTopic, type MapItem } from '../../model/live/item.ts';
import { branchOf, branchWithCallouts } from '../../model/live/walks.ts';
import { changedItems } from './changedItems.ts';
import type { Motion, MotionStage } from './motion.ts';

function inTurn(fading: Iterable<Fadable>, layers: readonly number[]): readonly MotionStage[] {
  const items = [...new Set(fading)];
  if (items.length === 0) return [];
  const duration = CHANGE_MS / 2;
  const half = (opacities: typeof crossFadingOut, isBefore: boolean): MotionStage => ({
    duration,
    isBefore,
    show(values, elapsed) {
      const [rest, tie] = opacities(elapsed, duration);
      for (const item of items) {
        for (const layer of layers) values.fadeLayer(item, layer, layer === ITEM_LAYER.tie ? tie : rest);
      }
    },
  });
  return [half(crossFadingOut, true), half(crossFadingIn, false)];
}

type Layers = keyof typeof FADING_LAYERS;

/** Fades the changed items. For each of them, `along` may return others to fade instead. */
const fade =
  (layers: Layers, along: (item: MapItem) => readonly MapItem[] = (item) => [item]): Motion =>
  (changes) =>
    inTurn([...changedItems(changes)].flatMap(along), FADING_LAYERS[layers]);

export const fadeItems = fade('all');
export const fadeOutlines = fade('outline');
export const fadeTexts = fade('text');
export const fadeTies = fade('tie', (item) => (isTopic(item) ? branchOf(item) : []));
/** The parent decides the shape of the ties to its subtopics. A callout has a shape of its own. */
export const fadeTiesBelow = fade('tie', (item) => {
  if (!isTopic(item)) return [];
  return item.isCallout ? [item, ...item.children] : item.children;
});

/** For topics with a new parent. */
export const fadeMovedTopics: Motion = ({ parents }) => inTurn(parents.keys(), FADING_LAYERS.all);
export const fadeMovedBranches: Motion = ({ parents }) =>
  inTurn([...parents.keys()].flatMap(branchWithCallouts), FADING_LAYERS.all);

/** For boundaries that enclose other topics than before. */
export const fadeBoundaries: Motion = ({ notes }, { boundaries }) => {
  const before = notes.asBefore(() => new Map(boundaries.map((boundary) => [boundary, boundary.enclosed])));
  const isChanged = (item: MapItem) => isBoundary(item) && before.get(item) !== item.enclosed;
  return inTurn(boundaries.filter(isChanged), FADING_LAYERS.all);
};

export const fadeMap: Motion = (_, map) => inTurn(map.allMapItems, FADING_LAYERS.all);
export const fadeBackground: Motion = ({ cells }, map) =>
  cells.size > 0 ? inTurn([map], [MAP_LAYER.background]) : [];
export const fadeForeground: Motion = ({ cells }, map) =>
  cells.size > 0 ? inTurn([map], [MAP_LAYER.foreground]) : [];
