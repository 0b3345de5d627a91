/** Offers the page to the core, which builds and starts it through the hooks. */

import { legacyVersion, readDevice } from '../foundation/browser/device.ts';
import { PageMode } from '../foundation/pageMode.ts';
import { createSettings } from '../foundation/settings.ts';
import type { LaunchEditor } from '../importExport/photoEditing.ts';
import { parseRoute } from '../shell/maps/route.ts';
import type { ImageProvider } from '../shell/pageServices/imageSearch.ts';
import { setStyleVariables } from './appearance.ts';
import { createUi } from './createUi.ts';

/** The host's configuration object; the page adds itself to it, and uses the services that stand there. */
interface Host extends Record<string, unknown> {
  core?: {
    manipulator?: { focusHiddenArea?(): void };
    Aviary?: { launchEditor?: LaunchEditor };
    research?: Record<string, unknown>;
    isMobile?: { any(): boolean };
  };
}

const scope = window as unknown as { orvella?: Host };
scope.orvella ??= {};
const host = scope.orvella;

const PROVIDERS: ReadonlySet<string> = new Set(['flickr', 'openclipart']);

const settings = createSettings(host, location.href);
if (parseRoute(location.href).flow === 'read') settings.pageMode = PageMode.readOnly;

const device = readDevice(navigator);

setStyleVariables(document.documentElement);
host.frontend = createUi({
  settings,
  device: {
    ...device,
    // A host may know better what it runs on, and say so until the page is built.
    get isMobile() {
      return host.core?.isMobile?.any() ?? device.isMobile;
    },
  },
  focusMap: () => host.core?.manipulator?.focusHiddenArea?.(),
  // Under these names, the host's object holds nothing but providers.
  imageProvider: (name) => (PROVIDERS.has(name) ? (host.core?.research?.[name] as ImageProvider) : undefined),
  offerPhotoEditor(launch) {
    if (host.core?.Aviary) host.core.Aviary.launchEditor ??= launch;
  },
});
host.detectIE_Version = () => legacyVersion(navigator.userAgent);
document.body.dataset.ready = 'true';
