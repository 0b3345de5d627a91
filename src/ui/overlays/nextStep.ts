import type { Device } from '../../foundation/browser/device.ts';
import type { NextStep } from '../../interaction/machine/stateMachineParts.ts';
import { byId } from '../dom.ts';
import { selectedBox } from '../panels/panelPlace.ts';

const NEXT_STEPS: Readonly<Record<NextStep, string>> = {
  otherEnd: 'Now choose the other end of the relationship.',
  anotherEnd: 'A relationship needs another end: arrow keys lead there.',
  pictureSize: 'Drag an edge, or press the arrow keys and Enter.',
  hangOrLay: 'Middle or red ring: make it a subtopic. Green ring: only move it here.',
};

const stepFor = (step: NextStep, { isMobile }: Device) =>
  isMobile && step === 'pictureSize' ? 'Drag an edge to change the size.' : NEXT_STEPS[step];

/** What belongs to such a step on the map reaches so far around the selected item, in pixels. */
const AROUND_ITEM = 80;

/** Tells what the user can do next on the map; null removes the text. */
export function showNextStep(step: NextStep | null, device: Device): void {
  byId('next_step').textContent = step ? stepFor(step, device) : '';
  isTold = step !== null;
  placeNextStep();
}

let isTold = false;

/** Keeps the text clear of the selected item, which may be another one since the text was shown. */
export function placeNextStep(): void {
  const note = byId('next_step');
  note.classList.remove('low');
  const { bottom } = note.getBoundingClientRect();
  note.classList.toggle('low', isTold && selectedBox().top < bottom + AROUND_ITEM);
}
