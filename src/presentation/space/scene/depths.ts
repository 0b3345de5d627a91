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

/** Ties, and the lines that continue them under a text. `z` is the middle. */
export const BAND = { z: 5, depth: 8 };
export const RELATIONSHIP = 5;

/** The z of a topic's front and back, on which its text and pictures are placed. Without a fill, its lines have those sides. */
export const FRONT = { ofBody: TOPIC.z + TOPIC.depth + BEVEL, ofLines: BAND.z + BAND.depth / 2 };
export const BACK = { ofBody: TOPIC.z - BEVEL, ofLines: BAND.z - BAND.depth / 2 };

/** The depth of lines, bars and letters on a surface. Half of it stands out. */
export const RELIEF = 2;
/** Distances of labels and pictures from the surface behind them. */
export const LABEL = 1;
export const PICTURE = 4;

export const BACKGROUND = -200;
export const FOREGROUND = -100;
/** Between the two sides of a picture. */
export const THICKNESS = 0.1;
