import type { States } from '../interaction/machine/statesByName.ts';
import type { MindMap } from '../model/live/map.ts';
import { ensureTopicSelected } from '../model/live/selection.ts';
import type { Replays } from '../presentation/replays/replays.ts';

/** The interaction states that a command can enter. */
type CommandStates = Pick<
  States,
  | 'HoverCreateRelationshipState'
  | 'MultiSelectionState'
  | 'FocusLensState'
  | 'OscillateState'
  | 'AnimateCreationState'
  | 'AnimatePresentation2DState'
>;

/** Each is set while the map is presented in its way, also during a pan. */
export type PresentationFlag = 'isFocusLensShown' | 'isAnimateCreation' | 'isOscillateShown';

export interface CommandParts {
  readonly machine: {
    /** Gives up the gesture or text that is under way. */
    quit(): void;
    goIdle(): void;
    /** The user is panning the map. */
    isPanning(): boolean;
    /** Returns false if the state isn't available; the user is told so. */
    go<N extends keyof CommandStates>(state: N, ...args: Parameters<CommandStates[N]>): boolean;
  };
  readonly replays: Pick<Replays, 'stop' | 'creation'>;
}

/** The commands that begin and end the ways of presenting a map. */
export function createPresentingCommands(shownMap: () => MindMap, { machine, replays }: CommandParts) {
  /** They outlive the states, so that panning during a presentation can return to it. */
  const flags = {
    isOscillateShown: false,
    isAnimateCreation: false,
    get isFocusLensShown(): boolean {
      return shownMap().overlays.focusLens;
    },
    set isFocusLensShown(isShown: boolean) {
      shownMap().overlays.focusLens = isShown;
    },
  };
  const end = () => {
    replays.stop();
    flags.isOscillateShown = flags.isAnimateCreation = flags.isFocusLensShown = false;
    shownMap().overlays.isPresented = false;
  };
  const leave = () => {
    end();
    // If a replay ends during a pan, the pan itself will enter the idle state.
    if (!machine.isPanning()) machine.goIdle();
  };
  /** Cancels what the user has begun to do, and ends the presentation. */
  const reset = () => {
    machine.quit();
    leave();
  };
  /** Ends the current presentation first, since there can be only one. */
  const enter: typeof machine.go = (...state) => {
    end();
    return machine.go(...state);
  };
  return {
    flags,
    /** Returns to the running presentation; false if there is none. */
    resumeMode(): boolean {
      if (flags.isFocusLensShown) return machine.go('FocusLensState');
      if (flags.isAnimateCreation) return machine.go('AnimateCreationState');
      return flags.isOscillateShown && machine.go('OscillateState');
    },
    globalPresentationEnter: reset,
    globalPresentationLeave: reset,
    focusLensEnter(): void {
      ensureTopicSelected(shownMap());
      enter('FocusLensState');
    },
    focusLensLeave: leave,
    oscillateEnter: () => enter('OscillateState'),
    oscillateLeave: reset,
    /** Starts or ends the replay. Readers have two buttons for it, and each of them ends what the other one has started. */
    creationEnter(): void {
      if (flags.isAnimateCreation) machine.goIdle();
      else enter('AnimateCreationState', shownMap());
    },
    creationLeave: leave,
    /** For other programs: the same replay, while the user goes on with the map. */
    playCreation: () => replays.creation(shownMap()),
    playMatrices: () => enter('AnimatePresentation2DState', shownMap()),
    stopMatrices: leave,
    /** The bar for slides shows its own state: the map only has to end what is running. */
    presentationEnter: leave,
    presentationLeave: leave,
  };
}
