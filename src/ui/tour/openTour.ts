import { wishForTour } from '../../foundation/browser/tourWish.ts';
import type { PageActions } from '../pageActions.ts';

const NO_MEMORY = [
  'The guided tour cannot begin, as this browser keeps nothing for the pages of this service.',
];

/** Opens the guided tour in another window, as it leads through a new map. */
export function openTour(page: PageActions): void {
  if (wishForTour()) window.open('/UserSpace/New?title=');
  else page.warn(NO_MEMORY);
}
