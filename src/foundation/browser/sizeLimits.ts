/** The most bytes that the service takes. Pages have to know them, too: they send larger things in another way. */

/** Of a larger picture, pages send a smaller copy. */
export const MAX_PICTURE_BYTES = 10 * 1024 * 1024;

/** Of a larger map file, pages send the pictures one by one. */
export const MAX_MAP_BYTES = 64 * 1024 * 1024;
