/** The small services that the page, the core and hosts reach by name, as `core` of the configuration object. */
import { type MobileTests, mobileTests } from '../../foundation/browser/device.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { LaunchEditor } from '../../importExport/photoEditing.ts';
import { ClipboardEvents } from './clipboardEvents.ts';
import { dataURItoBlob, downloadBlob, downloadBuffer } from './downloads.ts';
import { imageSearch } from './imageSearch.ts';
import { MapDrops, type MapDropsParts } from './mapDrops.ts';
import { dispatchEvent } from './simulate.ts';

export interface PageServices {
  readonly manipulator: ClipboardEvents;
  readonly simulate: { dispatchEvent: typeof dispatchEvent };
  readonly isMobile: MobileTests;
  readonly downloadBlob: typeof downloadBlob;
  readonly downloadBuffer: typeof downloadBuffer;
  readonly dataURItoBlob: typeof dataURItoBlob;
  readonly toggleFullScreen: typeof toggleFullScreen;
  /** Drops onto the map, and the search for pictures. */
  readonly research: MapDrops & ReturnType<typeof imageSearch>;
  /** The photo editor: the page puts its own here, unless a host has. */
  readonly Aviary: { launchEditor?: LaunchEditor };
}

/**
 * Does nothing where the browser refuses, as it does unless the user has just pressed something, or where it has no full screen
 * for pages, as on some phones.
 */
function toggleFullScreen(): void {
  const change = document.fullscreenElement
    ? document.exitFullscreen()
    : document.documentElement.requestFullscreen?.();
  change?.catch(() => {});
}

/** Services that a host has defined already (`ofHost`) replace the editor's own. */
export function createPageServices(
  settings: Settings,
  drags: MapDropsParts,
  ofHost: Readonly<Record<string, unknown>> = {},
): PageServices {
  const isMobile = Object.assign(mobileTests(), ofHost.isMobile);
  const services: PageServices = {
    manipulator: new ClipboardEvents(settings.useSystemClipboard, isMobile.any()),
    simulate: { dispatchEvent },
    isMobile,
    downloadBlob,
    downloadBuffer,
    dataURItoBlob,
    toggleFullScreen,
    research: Object.assign(new MapDrops(drags), imageSearch(settings)),
    Aviary: {},
  };
  for (const [name, theirs] of Object.entries(ofHost)) {
    const own: unknown = Reflect.get(services, name);
    if (typeof own === 'object' && own !== null) Object.assign(own, theirs);
    else Object.assign(services, { [name]: theirs });
  }
  return services;
}
