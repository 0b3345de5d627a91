import type { MindMap } from '../../model/live/map.ts';
import type { InteractionState } from './state.ts';

/**
 * The states that are defined in later folders, which this one may not import, with their arguments. Those folders register
 * them by `StateMachine.add`: at start-up or, for 3D, once its module has loaded. To add one, declare it here.
 */
export interface LaterStates {
  FocusLensState(): InteractionState;
  OscillateState(): InteractionState;
  /** Starts a replay of this map; without an argument, returns to the replay that is running. */
  AnimateCreationState(map?: MindMap): InteractionState;
  /** Plays the recorded views of this map. */
  AnimatePresentation2DState(map: MindMap): InteractionState;
  /** Loads the 3D view. `steering` is "fly", "free" or "motion". */
  LoadingState3D(steering: string): InteractionState;
}
