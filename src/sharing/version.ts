/**
 * The version of the shared values. Raise it when you add a stored field or a kind of value, or change the meaning of one: pages
 * of an earlier version then open the map again, and bring along what was written there.
 */
export const SHARING_VERSION = '6';
