/**
 * Which values a shared map has, and what they mean, as a number. Whoever adds a stored field or a kind of value, or gives any
 * of them another meaning, raises it: pages from before open the map anew then, and bring along what was written there.
 */
export const SHARING_VERSION = '5';
