import type { States } from '../interaction/machine/statesByName.ts';
import { createRelation } from '../model/live/commands/createLines.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { letSomeTopicBeSelected, selectOnly } from '../model/live/selection.ts';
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
    setStateIdle(): void;
    /** The map is being moved by hand. */
    isPanning(): boolean;
    /** False where the state is not there; the user is told so. */
    go<N extends keyof Modes>(state: N, ...args: Parameters<Modes[N]>): boolean;
  };
  readonly replays: Pick<Replays, 'stop' | 'creation'>;
}

/** Begins and ends the ways of presenting a map. */
export function createModes(shownMap: () => PMapDocument, { machine, replays }: ModeParts) {
  /** Outlive the states, so that a pan inside a mode finds the way back. */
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
    // A replay may come to its end during a pan, which then finds no way back and leaves the map at rest.
    if (!machine.isPanning()) machine.setStateIdle();
  };
  /** Also gives up what the user has begun to do. */
  const reset = () => {
    machine.quit();
    leave();
  };
  /** One way of presenting at a time. */
  const enter: typeof machine.go = (...state) => {
    end();
    return machine.go(...state);
  };
  return {
    flags,
    /** Goes back to the mode that is on; false where there is none. */
    resumeMode(): boolean {
      if (flags.isFocusLensShown) return machine.go('FocusLensState');
      if (flags.isAnimateCreation) return machine.go('AnimateCreationState');
      return flags.isOscillateShown && machine.go('OscillateState');
    },
    globalPresentationEnter: reset,
    globalPresentationLeave: reset,
    focusLensEnter(): void {
      letSomeTopicBeSelected(shownMap());
      enter('FocusLensState');
    },
    focusLensLeave: leave,
    oscillateEnter: () => enter('OscillateState'),
    oscillateLeave: reset,
    /** Readers have two buttons for it: either ends what the other one has begun, and the page hears of that. */
    creationEnter(): void {
      if (flags.isAnimateCreation) machine.setStateIdle();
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
      else machine.setStateIdle();
    },
    /** From the first selected item to the second; else the user shows its ends. */
    startRelation(): void {
      const map = shownMap();
      const [start, end, ...others] = map.selectedItems.filter(isMapItem);
      if (start && end && others.length === 0) selectOnly(map, createRelation(map, start, end) ?? end);
      else machine.go('HoverCreateRelationshipState');
    },
  };
}
