/** Takes the place of whatever configuration the page had before. */
import { createProfile } from '../../foundation/settings.ts';

Object.assign(globalThis, { orvella: createProfile('browser') });
