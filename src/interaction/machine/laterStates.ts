import type { MindMap } from '../../model/live/map.ts';
import type { InteractionState } from './state.ts';

/**
 * The states that are defined in later folders, which this one may not import, with their arguments. To add one, declare it
 * here: the compiler then tells where its folder lists it for `StateMachine.add`.
 */
export interface LaterStates extends PresentingStates, SpaceStates {}

export interface PresentingStates {
  FocusLensState(): InteractionState;
  OscillateState(): InteractionState;
  /** Starts a replay of this map; without an argument, returns to the replay that is running. */
  AnimateCreationState(map?: MindMap): InteractionState;
  /** Plays the recorded views of this map. */
  AnimatePresentation2DState(map: MindMap): InteractionState;
}

export interface SpaceStates {
  /** Loads the 3D view. `steering` is "fly", "free" or "motion". */
  LoadingState3D(steering: string): InteractionState;
}
