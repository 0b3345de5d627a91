// The Chromium that browser tests run in.
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome'];

/** What a browser's own window does for nobody in a test. */
const SPARED = [
  // Lists of the address bar, as pages of their own for each page, and a process in reserve: half of all the work.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'SpareRendererForSitePerProcess',
  // The last such switch holds, so what playwright turns off for the sake of pages stands here again.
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

/** A setting names it, or else it is the first one on the path. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  const set = env.CHROMIUM;
  if (set) return isProgram(set) ? set : undefined;
  for (const folder of (env.PATH ?? '').split(delimiter)) {
    for (const name of NAMES) {
      const path = join(folder, name);
      if (isProgram(path)) return path;
    }
  }
  return undefined;
}
