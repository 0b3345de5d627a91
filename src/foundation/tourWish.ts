/** By these notes in the browser, the page before a new map says that the guided tour shall lead through it. */
const STATE = 'tessaly-QuickTour-state';
const CREATE = 'tessaly-Create';

/** Where the browser keeps nothing, the tour is never wanted. */
export function isTourWanted(): boolean {
  try {
    return localStorage.getItem(STATE) === 'start' && localStorage.getItem(CREATE) === 'quicktour';
  } catch {
    return false;
  }
}

/** Answers whether the next page will know of it. */
export function wishForTour(): boolean {
  try {
    localStorage.setItem(CREATE, 'quicktour');
    localStorage.setItem(STATE, 'start');
    return true;
  } catch {
    return false;
  }
}

export function endTourWish(): void {
  try {
    localStorage.setItem(STATE, 'ended');
  } catch {
    // It could not be asked for either.
  }
}
