/** Takes the place of whatever configuration the page had before. */
import { readDevice } from '../../foundation/device.ts';
import { createProfile } from '../../foundation/settings.ts';

// Without keys to type on, a new topic would have to be tapped twice before it can be written on.
const openKeyboardOnNewTopic = readDevice(navigator).isMobile;
Object.assign(globalThis, { orvella: createProfile('browser', { openKeyboardOnNewTopic }) });
