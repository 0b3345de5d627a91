/** The configuration of a page that stands in a file of its own, with nothing behind it but the map that it carries. */
import { readDevice } from '../../foundation/device.ts';
import { createProfile } from '../../foundation/settings.ts';

Object.assign(globalThis, {
  orvella: {
    ...createProfile('browser'),
    standsAlone: true,
    // Neither the web service nor a native host saves and closes the map.
    web: null,
    glassen: Number(document.documentElement.dataset.mode),
    openKeyboardOnNewTopic: readDevice(navigator).isMobile,
    startFromQuery: false,
    presentIn3D: false,
    presentInVR: false,
    hideUpload: true,
    imageEdit: false,
    spider: false,
    vivo: false,
    speechUrl: '',
    gettingStartedUrl: '',
  },
});
