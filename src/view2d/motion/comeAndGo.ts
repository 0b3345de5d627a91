/** The animations for items that appear or disappear: they fade in or out. */

import { fadingIn, fadingOut } from '../../animation/fades.ts';
import { CHANGE_MS } from '../../animation/tweens.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Motion, MotionStage } from './motion.ts';

function fade(items: readonly MapItem[], opacitiesAt: typeof fadingIn): MotionStage[] {
  if (items.length === 0) return [];
  return [
    {
      duration: CHANGE_MS,
      show(values, elapsed) {
        const fading = opacitiesAt(elapsed, CHANGE_MS);
        for (const item of items) values.fade(item, ...fading);
      },
    },
  ];
}

export const appear: Motion = ({ created, revealed }) => fade([...created, ...revealed], fadingIn);

/** Shows the map as before the change until the items are gone: a boundary around them, for example, changes only then. */
export const vanish: Motion = ({ deleted, hidden }) =>
  fade([...deleted, ...hidden], fadingOut).map((stage) => ({ ...stage, isBefore: true }));

export const fold: Motion = (changes, map) => (changes.hidden.size > 0 ? vanish : appear)(changes, map);
