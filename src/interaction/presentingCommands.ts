/** The commands that present the map, its slides, or how it was made. */
import { clearSlides, recordSlide } from '../model/live/items/presentations.ts';
import type { MindMap } from '../model/live/map.ts';
import { ensureTopicSelected } from '../model/live/selection.ts';
import type { StateMachine } from './machine/stateMachine.ts';

export function createPresentingCommands(machine: StateMachine) {
  /** The page isn't told that the presentation has ended, since it has asked for that. */
  const stopPresenting = ({ overlays }: MindMap) => {
    machine.parts.replays.stop();
    machine.presentation = undefined;
    overlays.isPresented = overlays.focusLens = false;
    // If a replay ends during a pan, the pan itself will enter the idle state.
    if (!machine.isInState('PanMapState')) machine.goIdle();
  };
  /** Ends the current presentation first, since there can be only one. */
  const present: StateMachine['go'] = (...state) => {
    stopPresenting(machine.map);
    return machine.go(...state);
  };
  const leavePresentations = (map: MindMap) => {
    machine.quit();
    stopPresenting(map);
  };

  return {
    globalPresentationEnter: leavePresentations,
    globalPresentationLeave: leavePresentations,
    /** The bar for slides shows its own state: the map only has to end what is running. */
    presentationEnter: stopPresenting,
    presentationLeave: stopPresenting,
    presentationPlay: (map: MindMap) => void present('AnimatePresentation2DState', map),
    presentationStop: stopPresenting,
    presentationCapture: recordSlide,
    presentationClear: clearSlides,
    focusLensEnter(map: MindMap) {
      ensureTopicSelected(map);
      present('FocusLensState');
      if (map.lastSelectedTopic) machine.viewport.bringTopicIntoSight(map.lastSelectedTopic);
    },
    focusLensLeave: stopPresenting,
    creationEnter: (map: MindMap) => void present('AnimateCreationState', map),
    creationLeave: stopPresenting,
    sway: () => void present('OscillateState'),
  };
}
