/**
 * What the values of a shared map mean, as a number. Whoever gives any of them another meaning raises it: pages from before
 * open the map anew then, and bring along what was written there.
 */
export const SHARING_VERSION = '2';
