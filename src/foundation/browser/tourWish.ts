/** Keys in `localStorage`, by which a page tells the next one to start the guided tour on a new map. */
const STATE = 'tessaly-QuickTour-state';
const CREATE = 'tessaly-Create';

/** False if the browser blocks `localStorage`. */
export function isTourWanted(): boolean {
  try {
    return localStorage.getItem(STATE) === 'start' && localStorage.getItem(CREATE) === 'quicktour';
  } catch {
    return false;
  }
}

/** Returns false if the browser blocks `localStorage`, so that the next page can't know. */
export function wishForTour(): boolean {
  try {
    localStorage.setItem(CREATE, 'quicktour');
    localStorage.setItem(STATE, 'start');
    return true;
  } catch {
    return false;
  }
}

/** While the tour is on in one page, no other one begins it. */
export function noteTour(state: 'begun' | 'ended'): void {
  try {
    localStorage.setItem(STATE, state);
  } catch {
    // Then there was no wish either.
  }
}

/** Called when a page goes whose tour had begun: if no tour has ended since, on any page, the next new map begins it again. */
export function renewTourWish(): void {
  if (localStorage.getItem(STATE) === 'begun') wishForTour();
}
