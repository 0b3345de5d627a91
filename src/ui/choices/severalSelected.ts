import { backend } from '../backend.ts';

/** Panels show the value of the item selected last. With several selected, choosing that value again applies it to all. */
export const areSeveralSelected = (): boolean => (backend.getSelectionStates().count ?? 0) > 1;
