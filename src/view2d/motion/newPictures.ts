/** The animations for replaced pictures and icons: the old ones fade out, and then the new ones fade in. */

import {
  type Fadable,
  fadingIn,
  fadingOut,
  ITEM_LAYER,
  MAP_LAYER,
  type Opacity,
} from '../../animation/fades.ts';
import { CHANGE_MS } from '../../animation/tweens.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import type { IconResource } from '../../model/live/pictures/resources.ts';
import type { Motion, MotionStage } from './motion.ts';
import type { PassingValues } from './passingValues.ts';

/**
 * Each fade takes this long by itself, so going out and coming in last twice as long together.
 */
const duration = CHANGE_MS;
/** The pause between old and new icons, in milliseconds. Undo and redo have none. */
const ICON_PAUSE = 50;

/**
 * Compares the icon lists of the noted topics with their earlier contents. With a and b before,
 * and b and c now, a leaves, c arrives, and b isn't touched. Icons that have only changed their
 * order give no stages.
 */
export const exchangeIcons: Motion = ({ notes, cause }) => {
  const [leaving, arriving]: [IconResource[], IconResource[]] = [[], []];
  for (const { icons } of notes.boxes.keys()) {
    // The notes have the list itself as key and its former items as value; a list without an entry
    // hasn't changed.
    const before = notes.lists.get(icons) as readonly IconResource[] | undefined;
    if (!before) continue;
    leaving.push(...before.filter((icon) => !icons.includes(icon)));
    arriving.push(...icons.filter((icon) => !before.includes(icon)));
  }
  const show = (values: PassingValues, icons: readonly IconResource[], alpha: Opacity) => {
    for (const icon of icons) values.revealIcon(icon, alpha);
  };
  // Needs the map as it was, because the leaving icons are no longer in the present lists.
  const out: MotionStage = {
    duration,
    isBefore: true,
    show: (values, elapsed) => show(values, leaving, fadingOut(elapsed, duration)[0]),
  };
  // The new icons are already in the map here, so each frame has to hide them; otherwise they
  // would flash up before they fade in.
  const pause: MotionStage = { duration: ICON_PAUSE, show: (values) => show(values, arriving, 0) };
  const back: MotionStage = {
    duration,
    show: (values, elapsed) => show(values, arriving, fadingIn(elapsed, duration)[0]),
  };
  // An edit that only adds icons waits for the pause too. Changes from other users start without
  // it, like undo and redo.
  const arrival = cause === 'edit' ? [pause, back] : [back];
  return [...(leaving.length > 0 ? [out] : []), ...(arriving.length > 0 ? arrival : [])];
};

const fade = (
  items: readonly Fadable[],
  layer: number,
  opacities: typeof fadingIn,
  isBefore = false,
): MotionStage => ({
  duration,
  isBefore,
  show(values, elapsed) {
    // Images follow the steeper of the two curves.
    const [, alpha] = opacities(elapsed, duration);
    for (const item of items) values.fadeLayer(item, layer, alpha);
  },
});

export const fadeInPictures = (owners: readonly Fadable[], layer: number): readonly MotionStage[] => [
  fade(owners, layer, fadingIn),
];

/** The old images fade out while the new ones load. */
export const exchangeImages: Motion = ({ notes, cells }) => {
  // A topic takes part only if its box is noted and the cell of its image has changed.
  const topics: Topic[] = [...notes.boxes.keys()].filter(({ imageId }) => cells.has(imageId));
  if (topics.length === 0) return [];
  return [fade(topics, ITEM_LAYER.image, fadingOut, true), fade(topics, ITEM_LAYER.image, fadingIn)];
};

/**
 * Fades the old picture out only if there was one; the stage that fades in is added in any case.
 */
const exchangeBehindMap =
  (layer: number, pictureOf: (map: MindMap) => unknown): Motion =>
  ({ notes }: MapChange, map) => {
    // `pictureOf` has to run inside `asBefore`: outside, it would read the picture that the map
    // has now.
    const hadPicture = notes.asBefore(() => pictureOf(map) !== undefined);
    return [...(hadPicture ? [fade([map], layer, fadingOut, true)] : []), fade([map], layer, fadingIn)];
  };

export const exchangeBackground = exchangeBehindMap(
  MAP_LAYER.background,
  ({ backgroundImage }) => backgroundImage.picture,
);
export const exchangeForeground = exchangeBehindMap(
  MAP_LAYER.foreground,
  ({ foregroundImage }) => foregroundImage.picture,
);
