import type { States } from '../interaction/machine/statesByName.ts';
import { createRelationship } from '../model/live/commands/createLines.ts';
import type { MindMap } from '../model/live/map.ts';
import { ensureTopicSelected, selectOnly } from '../model/live/selection.ts';
import { isMapItem } from '../model/live/walks.ts';
import type { Replays } from '../presentation/replays/replays.ts';

/** The ways of working with a map that a command can begin; each is an interaction state. */
type Modes = Pick<
  States,
  | 'HoverCreateRelationshipState'
  | 'MultiSelectionState'
  | 'FocusLensState'
  | 'OscillateState'
  | 'AnimateCreationState'
  | 'AnimatePresentation2DState'
>;

/** Each is set while the map is presented in its way, also during a pan. */
export type ModeFlag = 'isFocusLensShown' | 'isAnimateCreation' | 'isOscillateShown';

export interface ModeParts {
  readonly machine: {
    /** Gives up the gesture or text that is under way. */
    quit(): void;
    goIdle(): void;
    /** The map is being moved by hand. */
    isPanning(): boolean;
    /** Returns false if the state isn't available; the user is told so. */
    go<N extends keyof Modes>(state: N, ...args: Parameters<Modes[N]>): boolean;
  };
  readonly replays: Pick<Replays, 'stop' | 'creation'>;
}

/** Begins and ends the ways of presenting a map. */
export function createModes(shownMap: () => MindMap, { machine, replays }: ModeParts) {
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
  /** As `leave`, but also cancels what the user has begun to do. */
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
    presentationEnter: leave,
    presentationLeave: leave,

    undo(): void {
      machine.quit();
      shownMap().stack.undo();
    },
    redo(): void {
      machine.quit();
      shownMap().stack.redo();
    },
    /** For hosts that have a button of their own for selecting several items. */
    changeMultiSelectionState(isOn: boolean): void {
      if (isOn) machine.go('MultiSelectionState');
      else machine.goIdle();
    },
    /** Connects the two selected items. Unless there are exactly two, the user picks the other end. */
    startRelation(): void {
      const map = shownMap();
      const [start, end, ...others] = map.selectedItems.filter(isMapItem);
      if (start && end && others.length === 0) selectOnly(map, createRelationship(map, start, end) ?? end);
      else machine.go('HoverCreateRelationshipState');
    },
  };
}
