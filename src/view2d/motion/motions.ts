import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import type { AnimationName } from '../../model/properties/editEnums.ts';
import { animationNameOf } from '../../model/properties/edits.ts';
import { appear, fold, vanish } from './comeAndGo.ts';
import { blend, glide, grow } from './gliding.ts';
import { withMoves } from './makingRoom.ts';
import type { Motion, MotionStage } from './motion.ts';
import * as newLooks from './newLooks.ts';
import { exchangeBackground, exchangeForeground, exchangeIcons, exchangeImages } from './newPictures.ts';

/** The animations by name. The table of edits names the one for each kind of edit (see `animationNameOf`). */
const MOTIONS: Readonly<Record<AnimationName, Motion>> = {
  atOnce: () => [],
  appear,
  vanish,
  fold,
  grow,
  blend,
  glide,
  ...newLooks,
  exchangeIcons,
  exchangeImages,
  exchangeBackground,
  exchangeForeground,
};

export function stagesOf(changes: MapChange, map: MindMap): readonly MotionStage[] {
  const showing = animationNameOf(changes.kind, changes.cause);
  const stages = MOTIONS[showing](changes, map);
  // Other users' changes without an animation are shown at once.
  if (changes.cause === 'sync' && stages.length === 0) return stages;
  return withMoves(changes, stages, showing === 'glide' || changes.cause === 'sync');
}
