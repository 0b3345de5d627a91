/**
 * The fields that have the keyboard while the map does: browsers serve the clipboard and input methods only to editable
 * elements. The closed text box is one of them, so that a text can begin in it with the very first key.
 */
export const CLOSED_TEXT_BOX = '#userInputHolder[hidden] > #userInput';
export const MAP_INPUTS = `#hidden-input, ${CLOSED_TEXT_BOX}`;
