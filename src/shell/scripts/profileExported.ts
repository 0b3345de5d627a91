/** The configuration of an exported page, which contains its map and has no service. */
import { readDevice } from '../../foundation/browser/device.ts';
import { createProfile } from '../../foundation/settings.ts';

const orvella = createProfile('browser', {
  standsAlone: true,
  // Neither the web service nor a native host saves and closes the map.
  web: null,
  pageMode: Number(document.documentElement.dataset.mode),
  openKeyboardOnNewTopic: readDevice(navigator).isMobile,
  startFromQuery: false,
  presentIn3D: false,
  presentInVR: false,
  hideUpload: true,
  imageEdit: false,
  spiderOn: false,
  vivoOn: false,
  speechUrl: '',
  gettingStartedUrl: '',
});
Object.assign(globalThis, { orvella });
