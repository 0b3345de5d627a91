/** The number that browsers give to each key that an input method has taken. */
const TAKEN = 229;

/** Whether a key belongs to an input method. Safari sends the Enter that confirms a word when its composition is over. */
export const isComposing = (event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>): boolean =>
  event.isComposing || event.keyCode === TAKEN;
