import { wishForTour } from '../../foundation/tourWish.ts';
import type { Page } from '../page.ts';

const NO_MEMORY = [
  'The guided tour cannot begin, as this browser keeps nothing for the pages of this service.',
];

/** It leads through a map of its own, beside this one. */
export function openTour(page: Page): void {
  if (wishForTour()) window.open('/UserSpace/New?title=');
  else page.warn(NO_MEMORY);
}
