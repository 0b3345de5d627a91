/**
 * Entries in `localStorage`, by which a page tells the next one to start the guided tour on a new map. The page of maps makes
 * them, too.
 */
export const TOUR_WISH = {
  create: ['tessaly-Create', 'quicktour'],
  state: ['tessaly-QuickTour-state', 'start'],
} as const;

/** False if the browser blocks `localStorage`. */
export function isTourWanted(): boolean {
  try {
    return Object.values(TOUR_WISH).every(([key, value]) => localStorage.getItem(key) === value);
  } catch {
    return false;
  }
}

/** Returns false if the browser blocks `localStorage`, so that the next page can't know. */
export function wishForTour(): boolean {
  try {
    for (const [key, value] of Object.values(TOUR_WISH)) localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** While the tour is on in one page, no other one begins it. */
export function noteTour(state: 'begun' | 'ended'): void {
  try {
    localStorage.setItem(TOUR_WISH.state[0], state);
  } catch {
    // Then there was no wish either.
  }
}

/** Called when a page goes whose tour had begun: if no tour has ended since, on any page, the next new map begins it again. */
export function renewTourWish(): void {
  if (localStorage.getItem(TOUR_WISH.state[0]) === 'begun') wishForTour();
}
