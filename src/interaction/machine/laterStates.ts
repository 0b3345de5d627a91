import type { PMapDocument } from '../../model/live/map.ts';
import type { AState } from './state.ts';

/**
 * The states that are defined in later folders, which this one may not import, with their arguments. To add one, declare it
 * here: the compiler then tells where its folder lists it for `Machina.add`.
 */
export interface LaterStates extends PresentingStates, SpaceStates {}

export interface PresentingStates {
  FocusLensState(): AState;
  OscillateState(): AState;
  /** Starts a replay of this map; without an argument, returns to the replay that is running. */
  AnimateCreationState(map?: PMapDocument): AState;
  /** Plays the recorded views of this map. */
  AnimatePresentation2DState(map: PMapDocument): AState;
}

export interface SpaceStates {
  /** Loads the 3D view. `steering` is "fly", "free" or "motion". */
  LoadingState3D(steering: string): AState;
}
