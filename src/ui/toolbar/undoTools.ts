/** Whether "Undo" and "Redo" look enabled. While a note is open, they act there, and not on the map. */
import type { UndoState } from '../../model/live/ports.ts';
import { find } from '../dom.ts';

let ofMap: UndoState = { canUndo: false, canRedo: false };
let ofNote: UndoState | undefined;

function update(): void {
  const { canUndo, canRedo } = ofNote ?? ofMap;
  find('undo')?.setAttribute('aria-disabled', String(!canUndo));
  find('redo')?.setAttribute('aria-disabled', String(!canRedo));
}

export function showStepsOfMap(steps: UndoState): void {
  ofMap = steps;
  update();
}

/** Undefined when the note closes. */
export function showStepsOfNote(steps: UndoState | undefined): void {
  ofNote = steps;
  update();
}
