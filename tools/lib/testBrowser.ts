/** The Chromium that browser tests run in. */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome'];

/** Features of the browser's own window that tests don't need. */
const SPARED = [
  // Lists of the address bar, which are extra pages for each page, and a spare process: half of all the work.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'SpareRendererForSitePerProcess',
  // Browsers only obey the last switch of this kind, so the features that playwright turns off are repeated here.
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
];

export const TEST_SWITCHES = [
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-sync',
  `--disable-features=${SPARED.join(',')}`,
];

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The first of these programs that is on the path. */
export function findProgram(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.flatMap((folder) => names.map((name) => join(folder, name))).find(isProgram);
}

/** The browser that the setting CHROMIUM names, or else the first one on the path. */
export function findBrowser(): string | undefined {
  const set = process.env.CHROMIUM;
  if (set) return isProgram(set) ? set : undefined;
  return findProgram(...NAMES);
}
