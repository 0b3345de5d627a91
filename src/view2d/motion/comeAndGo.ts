/** Items that come into sight, and others that leave it. */
import type { MapItem } from '../../model/live/item.ts';
import { coming, going } from '../../presentation/liveliness/fades.ts';
import { CHANGE_MS } from '../../presentation/liveliness/tweens.ts';
import type { Motion } from './motion.ts';

export const appear: Motion = ({ created, revealed }) => {
  const items: MapItem[] = [...created, ...revealed];
  if (items.length === 0) return [];
  const duration = CHANGE_MS;
  return [
    {
      duration,
      show(values, elapsed) {
        const opacities = coming(elapsed, duration);
        for (const item of items) values.fade(item, ...opacities);
      },
    },
  ];
};

/** All else that has changed, such as the boundary around them, does so when they are gone. */
export const vanish: Motion = ({ deleted, hidden }) => {
  const items: MapItem[] = [...deleted, ...hidden];
  if (items.length === 0) return [];
  const duration = CHANGE_MS;
  return [
    {
      duration,
      isBefore: true,
      show(values, elapsed) {
        const opacities = going(elapsed, duration);
        for (const item of items) values.fade(item, ...opacities);
      },
    },
  ];
};

export const fold: Motion = (changes, map) => (changes.hidden.size > 0 ? vanish : appear)(changes, map);
