/** The number that browsers give to each key that an input method has taken. */
const INPUT_METHOD_KEY = 229;

/**
 * Whether an input method has taken the key. The event's own `isComposing` does not tell: on phones a word is always being
 * composed, but Enter has its usual meaning, and Safari sends the Enter that confirms a word after the composition has ended.
 */
export const isComposing = ({ keyCode }: Pick<KeyboardEvent, 'keyCode'>): boolean =>
  keyCode === INPUT_METHOD_KEY;
