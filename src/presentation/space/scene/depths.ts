/** Where things lie in depth, in map units towards whoever looks from the front. */

/** How far front and back stand out beyond the sides of topics and boundaries. */
export const BEVEL = 6;

/** `z` is the back without the bevel. */
export const TOPIC = { z: 0, depth: 10 };
/** Topics that cover others lie so much nearer. */
export const LAYER = 14;
export const BOUNDARY = { z: -30, depth: 8 };
/** Boundaries inside each other would flicker if their fronts lay in one plane. */
export const NESTING = 4;

/** Ties, and what goes on from them under a text. `z` is the middle. */
export const BAND = { z: 5, depth: 8 };
export const RELATIONSHIP = 5;

/** What a topic shows stands on its front, and again on its back. Without a body, those are the sides of its lines. */
export const FRONT = { ofBody: TOPIC.z + TOPIC.depth + BEVEL, ofLines: BAND.z + BAND.depth / 2 };
export const BACK = { ofBody: TOPIC.z - BEVEL, ofLines: BAND.z - BAND.depth / 2 };

/** Half of lines, bars and letters stands out. */
export const RELIEF = 2;
/** Before the surface on which it stands. */
export const LABEL = 1;
export const PICTURE = 4;

export const BACKGROUND = -200;
export const FOREGROUND = -100;
/** Between the two sides of a picture. */
export const THICKNESS = 0.1;
