/** The number that browsers give to each key that an input method has taken. */
const TAKEN = 229;

/**
 * Whether a key belongs to an input method. That a word is being composed does not tell: on phones one always is, and Enter
 * means what it means. Safari sends the Enter that confirms a word when its composition is over.
 */
export const isComposing = ({ keyCode }: Pick<KeyboardEvent, 'keyCode'>): boolean => keyCode === TAKEN;
