/*
 * Gives the interaction machine a factory for each presenting state, so a new state object is made
 * at each call. The states share the one `Replays` passed in, and the two that play through a map
 * also receive that map.
 */
import type { PresentingStates } from '../../interaction/machine/laterStates.ts';
import type { Replays } from './replays.ts';
import { AnimateCreationState } from './states/animateCreationState.ts';
import { AnimatePresentation2DState } from './states/animatePresentation2DState.ts';
import { FocusLensState } from './states/focusLensState.ts';
import { OscillateState } from './states/oscillateState.ts';

/** The states of the interaction on the map while it is being presented. */
export const presentingStates = (replays: Replays): PresentingStates => ({
  FocusLensState: () => new FocusLensState(replays),
  OscillateState: () => new OscillateState(replays),
  AnimateCreationState: (map) => new AnimateCreationState(replays, map),
  AnimatePresentation2DState: (map) => new AnimatePresentation2DState(replays, map),
});
