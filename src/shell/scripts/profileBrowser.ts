/** Takes the place of whatever configuration the page had before. */
import { readDevice } from '../../foundation/browser/device.ts';
import { createProfile } from '../../foundation/settings.ts';

// On mobile devices, the user would have to tap a new topic twice before typing its text.
const openKeyboardOnNewTopic = readDevice(navigator).isMobile;
Object.assign(globalThis, { orvella: createProfile('browser', { openKeyboardOnNewTopic }) });
