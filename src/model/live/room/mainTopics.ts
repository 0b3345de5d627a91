/** Main topics stand in rows beside their parent. The first one stands a row above its middle, and the others go on below. */
export const MAIN_ROW = 60;

/** How far the middle between the first and the last of them then lies below that of their parent. */
export const middleOfMainTopics = (count: number): number => MAIN_ROW * ((count - 1) / 2 - 1);
