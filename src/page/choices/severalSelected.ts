import { backend } from '../backend.ts';

/** Panels show the value of the item that was selected last. Where there are others, choosing it once more is no mistake. */
export const areSeveralSelected = (): boolean => (backend.getSelectionStates().count ?? 0) > 1;
