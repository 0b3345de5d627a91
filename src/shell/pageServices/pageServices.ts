/** The small services that the page, the core and hosts reach by name, as `core` of the configuration object. */
import { MOBILE_DEVICES, readDevice } from '../../foundation/device.ts';
import { Manipulator } from './clipboard.ts';
import { dataURItoBlob, downloadBlob, downloadBuffer } from './downloads.ts';
import { dispatchEvent } from './simulate.ts';

type MobileTests = Record<keyof typeof MOBILE_DEVICES | 'any', () => boolean>;

export interface PageServices {
  readonly manipulator: Manipulator;
  readonly simulate: { dispatchEvent: typeof dispatchEvent };
  readonly isMobile: MobileTests;
  readonly downloadBlob: typeof downloadBlob;
  readonly downloadBuffer: typeof downloadBuffer;
  readonly dataURItoBlob: typeof dataURItoBlob;
  readonly toggleFullScreen: typeof toggleFullScreen;
  /** Drops onto the map, and the photo editor: both are still to come. */
  readonly research: { onDroppedHandler(): boolean; onDraggingHandler(): boolean; start(): void };
  readonly Aviary: { launchEditor(): boolean };
}

function mobileTests(): MobileTests {
  const tests = Object.entries(MOBILE_DEVICES).map(([name, word]) => [
    name,
    () => word.test(navigator.userAgent),
  ]);
  // The names are those of the table.
  return { ...Object.fromEntries(tests), any: () => readDevice(navigator).isMobile } as MobileTests;
}

/** A browser may refuse, since it was not the user who asked; the page then stays as it is. */
function toggleFullScreen(): void {
  const change = document.fullscreenElement
    ? document.exitFullscreen()
    : document.documentElement.requestFullscreen();
  change.catch(() => {});
}

export function createPageServices(usesClipboard: boolean): PageServices {
  return {
    manipulator: new Manipulator(usesClipboard, readDevice(navigator).isMobile),
    simulate: { dispatchEvent },
    isMobile: mobileTests(),
    downloadBlob,
    downloadBuffer,
    dataURItoBlob,
    toggleFullScreen,
    research: { onDroppedHandler: () => false, onDraggingHandler: () => false, start() {} },
    Aviary: { launchEditor: () => false },
  };
}
