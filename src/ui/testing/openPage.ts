/** Puts the page's own markup into the test's document and starts it with a fake core. */
import markup from '../editor.html?raw';
import '../styles/page.css';
// Loaded from the start, so that panels open without a wait.
import '../panels/laterPanels.ts';
import type { Device } from '../../foundation/browser/device.ts';
import { createSettings, type Settings } from '../../foundation/settings.ts';
import type { ImageProvider } from '../../shell/pageServices/imageSearch.ts';
import { setStyleVariables } from '../appearance.ts';
import { createUi } from '../createUi.ts';
import type { Ui } from '../hooks.ts';
import { type FakeBackend, installFakeBackend } from './fakeBackend.ts';

export interface OpenedPage {
  readonly core: FakeBackend;
  readonly ui: Ui;
}

interface Options {
  readonly settings?: Partial<Settings>;
  readonly device?: Partial<Device>;
  /** "demo", "anonymous" or nothing. */
  readonly user?: string;
  /** Where pictures are searched. */
  readonly imageProvider?: ImageProvider;
  /** Markup of a host's page, besides the editor's own. */
  readonly extra?: string;
  /** What a host has put on the page object before the page is built. */
  readonly ofHost?: Partial<Ui>;
}

let previous: Ui | undefined;

export function openPage({
  settings,
  device,
  user = '',
  imageProvider,
  extra = '',
  ofHost,
}: Options = {}): OpenedPage {
  // Closes what is open in the page before, which would still take keys.
  previous?.touchDown(false);
  // Test files that run in one tab share its storage, where an earlier page may have left messages for this one.
  sessionStorage.clear();
  const page = new DOMParser().parseFromString(markup, 'text/html');
  for (const script of page.querySelectorAll('script')) script.remove();
  document.body.replaceChildren(...page.body.childNodes);
  document.body.insertAdjacentHTML('beforeend', extra);
  document.body.className = '';
  setStyleVariables(document.documentElement);

  const ui = createUi({
    settings: { ...createSettings(), ...settings },
    device: { isApple: false, isMobile: false, takesTouches: false, ...device },
    offerPhotoEditor() {},
    imageProvider: () => imageProvider,
    focusMap: () => document.getElementById('hidden-input')?.focus(),
  });
  previous = ui;
  Object.assign(ui, ofHost);
  const core = installFakeBackend(() => ui);
  // With an account, the page would call the service every minute (`keepAlive`), also during all later tests in this tab.
  core.values.user = user || 'anonymous';
  ui.create();
  ui.start();
  core.values.user = user;
  ui.onBackendEvent('onActivatedMap', null);
  core.select({});
  core.calls.length = 0;
  return { core, ui };
}
