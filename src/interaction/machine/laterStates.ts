import type { PMapDocument } from '../../model/live/map.ts';
import type { AState } from './state.ts';

/**
 * The states of later folders, with what one gives to enter them. These hand them in by `Machina.add`: at start-up
 * or, for 3D, once its module has loaded. To add one, name it here.
 */
export interface LaterStates {
  FocusLensState(): AState;
  OscillateState(): AState;
  /** Begins to replay this map; without one, it returns to a replay that goes on. */
  AnimateCreationState(map?: PMapDocument): AState;
  /** Plays the recorded views of this map. */
  AnimatePresentation2DState(map: PMapDocument): AState;
  /** Gets 3D ready to be steered in one of the ways "fly", "free" and "motion". */
  LoadingState3D(steering: string): AState;
}
