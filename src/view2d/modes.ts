import { createRelation } from '../model/live/commands/createLines.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { letSomeTopicBeSelected } from '../model/live/selection.ts';
import { isMapItem } from '../model/live/walks.ts';

/** The ways of working with a map that a command can begin; each is an interaction state. */
type ModeState =
  | 'HoverCreateRelationshipState'
  | 'MultiSelectionState'
  | 'FocusLensState'
  | 'OscillateState'
  | 'AnimateCreationState'
  | 'AnimatePresentation2DState';

/** What moves the map for the modes, in later rooms. */
export interface ModeParts {
  readonly machine: {
    /** Gives up the gesture or text that is under way. */
    quit(): void;
    setStateIdle(): void;
    go(state: ModeState): void;
  };
  readonly replays: {
    playCreation(map: PMapDocument): void;
    /** The recorded views, one after the other. */
    playMatrices(map: PMapDocument): void;
    /** The user has had enough: the page is not told that the replay has come to its end. */
    stop(): void;
  };
}

/** Begins and ends the ways of presenting a map. A pan inside a mode comes back to it by these flags. */
export function createModes(shownMap: () => PMapDocument, { machine, replays }: ModeParts) {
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
  const stop = () => {
    replays.stop();
    machine.setStateIdle();
  };
  const reset = () => {
    machine.quit();
    machine.setStateIdle();
    flags.isOscillateShown = flags.isAnimateCreation = flags.isFocusLensShown = false;
  };
  return {
    flags,
    globalPresentationEnter: reset,
    globalPresentationLeave: reset,
    focusLensEnter(): void {
      letSomeTopicBeSelected(shownMap());
      machine.go('FocusLensState');
    },
    focusLensLeave(): void {
      machine.setStateIdle();
      flags.isFocusLensShown = false;
    },
    oscillateEnter: () => machine.go('OscillateState'),
    oscillateLeave(): void {
      machine.quit();
      machine.setStateIdle();
      flags.isOscillateShown = false;
    },
    creationEnter(): void {
      machine.go('AnimateCreationState');
      replays.playCreation(shownMap());
    },
    creationLeave(): void {
      stop();
      flags.isAnimateCreation = false;
    },
    playMatrices(): void {
      machine.go('AnimatePresentation2DState');
      replays.playMatrices(shownMap());
    },
    stopMatrices: stop,
    presentationEnter: stop,
    presentationLeave: stop,

    undo(): void {
      machine.quit();
      shownMap().stack.undo();
    },
    redo(): void {
      machine.quit();
      shownMap().stack.redo();
    },
    changeMultiSelectionState(isOn: boolean): void {
      if (isOn) machine.go('MultiSelectionState');
      else machine.setStateIdle();
    },
    /** From the first selected item to the second; else the user shows its ends. */
    startRelation(): void {
      const map = shownMap();
      const [start, end, ...others] = map.selectedItems.filter(isMapItem);
      if (start && end && others.length === 0) createRelation(map, start, end);
      else machine.go('HoverCreateRelationshipState');
    },
  };
}
