/**
 * The input fields that have the focus while the user works on the map, since browsers offer the clipboard and input methods to
 * editable elements only. The closed text box is one of them, so that a text can begin in it with the very first key.
 */
export const CLOSED_TEXT_BOX = '#userInputHolder[hidden] > #userInput';
export const MAP_INPUTS = `#hidden-input, ${CLOSED_TEXT_BOX}`;
