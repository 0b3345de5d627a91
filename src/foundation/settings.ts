/**
 * The editor's settings. A page describes itself by a configuration object, `orvella`; at start it becomes
 * one typed object that is handed to whoever needs it.
 */
import { mobileTests } from './browser/device.ts';
import { emptyServices } from './emptyServices.ts';
import { PageMode } from './pageMode.ts';

/** One key of the configuration object: how its value is read, and what the two shipped profiles say. */
interface Key<T> {
  read(value: unknown): T;
  browser: T;
  android: T;
  /** The name in the configuration object, where it differs from the setting's. */
  key?: string;
  /** Read whenever somebody asks: hosts may change it while the editor runs. All others are read once, at start. */
  isLive?: boolean;
}

/** On only for the value `true`. */
const strict = (browser: boolean, android = browser): Key<boolean> => ({
  read: (value) => value === true,
  browser,
  android,
});

/** On for any value but an absent one, null, false, 0 and ''. Hosts can change these settings at any time. */
const truthy = (browser: boolean, android = browser): Key<boolean> => ({
  read: Boolean,
  browser,
  android,
  isLive: true,
});

const number = (browser: number, android = browser): Key<number> => ({
  read: (value) => (typeof value === 'number' && Number.isFinite(value) ? value : browser),
  browser,
  android,
});

/** An absent text falls back to that of the browser's profile. */
const text = (browser: string, android = browser): Key<string> => ({
  read: (value) => (value == null ? browser : String(value)),
  browser,
  android,
});

const KEYS = {
  // The host
  /** Saving and closing go through the web service. */
  web: truthy(true, false),
  winrt: strict(false),
  android: strict(false, true),
  iOS: strict(false),
  Qt: strict(false),
  /** An exported page: there is no service, so it can only use the data that it contains. */
  standsAlone: truthy(false),
  /** What the page lets its user do: a `PageMode`. */
  pageMode: { ...number(0), key: 'glassen' },
  /** The page's address names the map to open. */
  startFromQuery: strict(true, false),
  /** Asks before the page is left. */
  guardian: truthy(true, false),

  // Where things are
  /** Pictures without embedded data are loaded from their address; else the native host is asked for them. */
  imageResolver: strict(true),
  globalUri: text('/global/'),
  glassenUrl: text('/Editor/GlassenBig.html', 'GlassenBig.html'),
  tessalyFreeUrl: text('/Editor/TessalyFreeBig.html', 'TessalyFreeBig.html'),
  tessalySocialUrl: text('/Editor/TessalySocialBig.html', 'TessalySocialBig.html'),
  marketingSite: text('/'),
  /** Where users without an account land when they leave. */
  anonymousSite: text('/'),
  gettingStartedUrl: text('/Help'),
  onlineHelpUrl: text('/Help'),
  /** The picture that stands for "some picture from the web". */
  sampleWebImageUrl: text('/global/backgroundImages/Cloud/sky-1.jpg'),
  /** Host in the address of the XML schema that copied items and exported maps name; empty for the usual one. */
  mapModelHost: text(''),

  // What the page offers
  hideUpload: truthy(false, true),
  imageEdit: truthy(true, false),
  presentIn3D: truthy(true, false),
  presentInVR: truthy(true, false),
  hideTopMenus: truthy(false, true),
  hideBottomMenus: truthy(false, true),
  hidePresentation: truthy(false, true),
  hideNotes: truthy(false),
  /** Save stores the map's style in place of the map. */
  saveStyleOnSaveButton: truthy(false),
  textToSpeech: truthy(true, false),
  quickTourConfirm: text("Don't show Beginner's Guide again?"),

  // How the map behaves
  /** The quick menu is offered on relationships and boundaries too. */
  quickRB: strict(false),
  /** Relationships may start and end at any item, also at other relationships. */
  advancedRelationships: strict(false),
  /** A new topic opens its text input at once. */
  openKeyboardOnNewTopic: strict(false, true),
  /** How far a finger that drags a topic goes, in pixels of the page, before the topic follows. See also `THRESHOLDS`. */
  dragThreshold: number(5, 15),
  /** Opening a map arranges only the trees that do not have the free layout. */
  balanceTheBalancedImproved: strict(true),
  useDevicePixelRatio: strict(true),
  hideTieMenu: strict(false),
  useSystemClipboard: strict(true),

  // Outside services; one without an address is off
  /** Web enrichment through the construct/layout service, else through the graph service. */
  spiderOn: { ...truthy(false), key: 'spider', isLive: false },
  vivoOn: { ...truthy(false), key: 'vivo', isLive: false },
  photoSearchUrl: text(''),
  photoPictureHost: text(''),
  photoSearchKey: text(''),
  clipArtSearchUrl: text(''),
  /** When an image result of this search engine is dropped on the map, the address of the picture is taken out of its link. */
  searchEngineHost: text(''),
  /** The hosting service has texts spoken there; without it, the browser speaks itself. */
  speechUrl: text('/Editor/Speech', ''),
};

/** Settings that are not part of the configuration object. */
const STARTING_VALUES = {
  /** Pictures come from the map's own data only. */
  imagesOffline64: false,
  isDemoUser: false,
  isAnonymousUser: false,
  /** Number of the built-in map style of new maps. */
  defaultMapStyle: 27,
  defaultMapWithCentral: true,

  // What the pointer is doing, for all parts to read. The states of the interaction write these two at each press and release.
  // They are settings since other programs that show a map (`shell/toolkit.ts`) have no such states, and set them here.
  /** The last press came from a finger. A mouse that opens a menu on the map after a touch also ends this: the menu is smaller then. */
  actionWasFinger: false,
  /** A press is down now. */
  actionDown: false,

  // Sizes of the menus on the canvas, in pixels on screen
  quickMenuRadius: 22,
  tieMenuRadius: 12,
  reParentMenuRadius: 20,
  resizeImageMenuD: 10,
  /** After a finger action, the sizes of the menus are divided by this. */
  fingerScaleFactor: 0.5,

  /**
   * Called in each frame, and when a shared map has grown, after `debugs` has been updated. Whoever monitors the editor replaces
   * it.
   */
  debugOnTitle(): void {},
};

type KeySettings = { [Name in keyof typeof KEYS]: ReturnType<(typeof KEYS)[Name]['read']> };

export type Settings = KeySettings &
  typeof STARTING_VALUES & {
    /** Inside the web view of a native host: only when the page says so, by `web: false`. */
    isInWebView: boolean;
    /** See `debugOnTitle`. The loop is "Rendering" or "Idle". */
    debugs: [frameRate: string, loop: string, document: string];
  };

/** Whether the page is in one of the two viewer modes for reading. */
export const isForReading = ({ pageMode }: Pick<Settings, 'pageMode'>): boolean =>
  pageMode === PageMode.readOnly || pageMode === PageMode.minimalRead;

const keys: [string, Key<boolean | number | string>][] = Object.entries(KEYS);

/** The configuration object that ships for browser pages or for the Android web view, with some settings changed. */
export function createProfile(
  host: 'browser' | 'android',
  changes: { readonly [Name in keyof KeySettings]?: KeySettings[Name] | null } = {},
): Record<string, unknown> {
  const all: Readonly<Record<string, unknown>> = changes;
  const values = keys.map(([name, row]) => [row.key ?? name, name in all ? all[name] : row[host]]);
  return {
    /** The hook for pointer events; the map view puts its own in place. */
    thor: () => {},
    /** Scripts of the page may ask for the kind of device at once. */
    core: { ...emptyServices(), isMobile: mobileTests() },
    ...Object.fromEntries(values),
  };
}

/**
 * Reads the configuration object and the query of the page's address. Beware: a key that is absent turns its
 * setting off, also where the shipped profiles turn it on.
 */
export function createSettings(orvella: object = createProfile('browser'), address = ''): Settings {
  const values = keys.map(([name, { read, key = name }]) => [name, read(Reflect.get(orvella, key))]);
  // The compiler cannot follow a table into an object of its names.
  const fromKeys = Object.fromEntries(values) as KeySettings;
  const settings: Settings = {
    ...STARTING_VALUES,
    ...fromKeys,
    isInWebView: Reflect.get(orvella, 'web') === false,
    debugs: ['', '', ''],
    imagesOffline64: fromKeys.pageMode > 0,
    ...readQuery(address),
  };
  for (const [name, { isLive, read, key = name }] of keys) {
    const get = () => read(Reflect.get(orvella, key));
    // Only the host changes these. The empty setter lets `Object.assign` copy other settings onto this object.
    if (isLive) Object.defineProperty(settings, name, { get, set() {} });
  }
  return settings;
}

/** `style` and `central` tune new maps, in any letter case; the last one counts. */
function readQuery(address: string): Partial<Settings> {
  const found: Partial<Settings> = {};
  const query = /\?+([^#]*)/.exec(address)?.[1] ?? '';
  for (const part of query.split('&')) {
    const [key = '', value] = part.split('=');
    if (value === undefined) continue;
    if (key.toLowerCase() === 'central') found.defaultMapWithCentral = value.trimEnd() === '1';
    if (key.toLowerCase() === 'style') {
      const style = Number.parseInt(value, 10);
      if (!Number.isNaN(style)) found.defaultMapStyle = style;
    }
  }
  return found;
}
