/** Opens, saves and imports maps in tests, with a fake service that gives the test's answers, and a fake window. */

import { ChangeSignal } from '../../foundation/changeSignal.ts';
import { createSettings } from '../../foundation/settings.ts';
import { createHistory } from '../../history/history.ts';
import type { Importer } from '../../importExport/formatTable.ts';
import { fakePorts } from '../../model/live/testing/openTestMap.ts';
import type { UserActivity } from '../../sharing/sharingPorts.ts';
import type { ConstraintWarning } from '../../ui/hooks.ts';
import type { Handover } from '../maps/handover.ts';
import { HostMaps } from '../maps/hostMaps.ts';
import { MapIdentity, type ServiceIds } from '../maps/identity.ts';
import { Importing } from '../maps/importing.ts';
import { MainController } from '../maps/mainController.ts';
import { MapSaver } from '../maps/mapSaver.ts';
import { AppNavigator, type PageWindow, type UnloadTarget } from '../maps/navigator.ts';
import { Reopener } from '../maps/reopener.ts';
import { Answers } from '../maps/service/answers.ts';
import { ServiceClient } from '../maps/service/client.ts';
import type { Browser } from '../maps/sharing/browser.ts';
import { Sharing } from '../maps/sharing/sharing.ts';
import { WebMaps } from '../maps/webMaps.ts';

/** A record is the body of a good answer; a number is the status of a refusal; "lost" is no answer at all. */
type FakeReply = object | number | 'lost' | 'tooLong' | 'turnedAway' | 'loggedOut';

const ORIGIN = 'https://maps.test';

/** A browser whose WebSockets never open. */
export const NO_BROWSER = {
  address: ORIGIN,
  events: new EventTarget(),
  WebSocket: class {
    static readonly OPEN = 1;
    close() {}
  },
} as unknown as Browser;

/** For tests with a real service and the real undo history. */
interface ServiceParts {
  readonly person: string;
  readonly fetch?: typeof globalThis.fetch;
  readonly browser: Browser;
  readonly user?: User | undefined;
}

/** What the user is doing on the map. */
export interface User {
  readonly activity: UserActivity;
  readonly handover: Handover;
}

export const NO_USER: User = {
  activity: { isBusy: () => false, holds: () => false },
  handover: {
    isTyping: false,
    typed: undefined,
    idleTime: Number.POSITIVE_INFINITY,
    canReload: () => true,
    suspend: () => undefined,
    resume() {},
    commitText: () => undefined,
    onNextInput() {},
  },
};

export function openShell(
  path: string,
  replies: Record<string, FakeReply> = {},
  importer?: Importer,
  real?: ServiceParts,
) {
  const requests: { call: string; query: Record<string, string>; body?: unknown }[] = [];
  const fetch = async (address: unknown, options?: RequestInit): Promise<Response> => {
    const url = new URL(String(address), ORIGIN);
    const call = url.pathname.split('/').at(-1) ?? '';
    // The body is JSON, perhaps with the text of a map behind it, on a line of its own.
    const [said] = String(options?.body ?? '').split('\n');
    const body = said && JSON.parse(said);
    requests.push({ call, query: Object.fromEntries(url.searchParams), ...(body && { body }) });
    const reply = replies[call] ?? {};
    if (reply === 'lost') throw new TypeError('Failed to fetch');
    // The answers of a proxy, not of the service.
    if (reply === 'tooLong') return new Response('<html>', { status: 413 });
    if (reply === 'turnedAway') return new Response('<html>', { status: 401 });
    if (typeof reply === 'number') return Response.json({ message: 'No room left.' }, { status: reply });
    if (reply === 'loggedOut')
      return Response.json({}, { headers: { 'X-Responded-JSON': '{"status":401}' } });
    return Response.json(reply);
  };

  const visited: string[] = [];
  const progress: string[] = [];
  const warnings: ConstraintWarning[] = [];
  const mapNews: string[] = [];
  const newsOver: unknown[] = [];
  let timesStored = 0;
  const released: ServiceIds[] = [];
  let leaving: ((event: BeforeUnloadEvent) => void) | undefined;
  const location = { href: ORIGIN + path, assign: (address: string) => void visited.push(address) };
  const page: PageWindow & UnloadTarget = {
    location,
    history: {
      replaceState: (_data, _unused, address) => {
        location.href = ORIGIN + address;
      },
    },
    document: { title: 'Tessaly' },
    name: '',
    stop() {},
    addEventListener: (_type, listener) => {
      leaving = listener;
    },
  };
  const ui = {
    onProgressStarting: (kind: string) => void progress.push(kind),
    onProgressFinishing: () => void progress.push('end'),
    showConstraintWarning: (warning: ConstraintWarning) => void warnings.push(warning),
    onBackendEvent(name: string, news?: unknown) {
      if (name === 'onStored') {
        warnings.length = 0;
        timesStored++;
      }
      if (name === 'onMapNews') mapNews.push(String(news));
      if (name === 'onNewsOver') newsOver.push(news);
      return true;
    },
    onCollaborators: () => {},
    askYesOrNo: async () => true,
  };

  const alert = (message: string) => void warnings.push({ message: [message] });
  const { ports } = fakePorts({
    settings: createSettings(undefined, path),
    ...(real && {
      partsFor: (map, viewport) => ({
        viewport,
        stack: createHistory(map, alert),
      }),
    }),
  });
  const { settings } = ports;
  const identity = new MapIdentity();
  const controller: MainController = new MainController({
    identity,
    ports: { ...ports, activeMapKey: () => identity.mapKey },
    show: () => {},
    thumbnail: () => undefined,
  });
  const navigator = new AppNavigator(page, settings, page);
  const answers = new Answers(navigator, ui);
  const service = new ServiceClient(real?.fetch ?? fetch);
  const { activity, handover } = real?.user ?? NO_USER;
  const activitySignal = new ChangeSignal();
  const browser = real?.browser ?? NO_BROWSER;
  const sharing: Sharing = new Sharing({
    browser,
    identity,
    service,
    ui,
    activity,
    activitySignal,
    person: real?.person ?? 'ada',
    flags: {},
    isReading: () => false,
    onAllSaved: (map) => controller.beginSave(map)(),
    onRoomGone: (session) => void reopener.onRoomGone(session),
  });
  const parts = {
    browser,
    controller,
    navigator,
    answers,
    service,
    ui,
    settings,
    page,
    ports,
    sharing,
    handover,
  };
  const sentToHost: { readonly guid: string; readonly name: string }[] = [];
  const host = { send: () => {}, sendNewMap: (json: string) => void sentToHost.push(JSON.parse(json)) };
  const saved = new MapSaver({ ...parts, activitySignal, drawSmall: () => '' });
  const importing = new Importing({
    ...parts,
    mapSaver: saved,
    tellClosed: (ids) => released.push(ids),
    hostMaps: new HostMaps({ ...parts, host, embeddedMap: () => undefined }),
    formats: {
      isLoaded: () => true,
      load: async () => {},
      importer: (type) => (type === 'opml' ? importer : undefined),
    },
  });
  let toursBegun = 0;
  const loadPageInFrame = async () => undefined;
  const web = new WebMaps({
    ...parts,
    importing,
    mapSaver: saved,
    loadPageInFrame,
    showWhole() {},
    maybeBeginQuickTour: () => toursBegun++,
  });
  const reopener: Reopener = new Reopener({
    ...parts,
    activitySignal,
    mapSaver: saved,
    webMaps: web,
    loadPageInFrame,
  });
  return {
    controller,
    identity,
    importing,
    saved,
    web,
    toursBegun: () => toursBegun,
    /** How often the page was told that the map is saved. */
    timesStored: () => timesStored,
    page,
    settings,
    requests,
    sharing,
    visited,
    /** The progress messages in their order; "end" stands for the end of one. */
    progress,
    warnings,
    /** The messages that the page shows beside the map. */
    mapNews,
    /** Those that the page has removed again. */
    newsOver,
    activitySignal,
    released,
    /** The new maps that a native host has got. */
    sentToHost,
    /** Whether the browser asks before the page is left. */
    asksBeforeLeaving(): boolean {
      const event = { returnValue: '', preventDefault() {}, stopImmediatePropagation() {} };
      leaving?.(event as unknown as BeforeUnloadEvent);
      return event.returnValue !== '';
    },
  };
}
