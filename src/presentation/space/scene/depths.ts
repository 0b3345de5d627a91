/** Where things lie in depth, in map units towards whoever looks from the front. */

/** How far front and back stand out beyond the sides of topics and boundaries. */
export const BEVEL = 6;

/** `z` is the back without the bevel. */
export const TOPIC = { z: 0, depth: 10 };
export const BOUNDARY = { z: -30, depth: 8 };
/** Boundaries inside each other would flicker if their fronts lay in one plane. */
export const NESTING = 4;

const FRONT = TOPIC.z + TOPIC.depth + BEVEL;

/** Ties, and what goes on from them under a text. `z` is the middle. */
export const BAND = { z: 5, depth: 8 };
/** Lines and bars on a topic. */
export const MARK = { z: FRONT, depth: 2 };
export const RELATIONSHIP = 5;

/** Their back; letters are this deep. */
export const LETTER = { z: FRONT - 1, depth: 2 };
export const LABEL = FRONT + 1;
export const PICTURE = FRONT + 4;

export const BACKGROUND = -200;
export const FOREGROUND = -100;
/** Between the two sides of a picture. */
export const THICKNESS = 0.1;
