/** Leaves the editor for other pages of the service, and asks before unsaved work is left by any other way. */
import { GuidD } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { ServiceIds } from './identity.ts';
import { addressOfMap, addressOfNewMap, newKeyIn } from './route.ts';

/** Where the editor leads, with the numbers by which hosts and other programs know these places. */
export enum Location {
  landing = 0,
  userSpace = 1,
  /** A map of the user, by its identifier. */
  open = 2,
  marketingSite = 3,
  /** A whole address, which the service has given. */
  editMap = 4,
}

export type Place = keyof typeof Location;

const QUESTION = 'Do you really want to leave without saving?';

/** The browser's window, as far as the life of a map needs it. */
export interface PageWindow {
  location: { readonly href: string; assign(address: string): void };
  history: { replaceState(data: null, unused: string, address: string): void };
  document: { title: string };
  /** Outlives the page: the instance id of the last map that this window has loaded. */
  name: string;
  /** Gives up going to another page, unless that is there already. */
  stop(): void;
}

/** What a page hears of its end: also one that stands in a frame over another one. */
export interface Ending {
  addEventListener(type: 'beforeunload', listener: (event: BeforeUnloadEvent) => void, options: object): void;
}

export class AppNavigator {
  readonly #places: Readonly<Record<Place, (id: string) => string>>;
  /** Before the first map is open, the editor has nothing to ask, and leaves the browser's question to other scripts. */
  #guard: 'notYet' | 'on' | 'off' = 'notYet';
  #hasLeft = false;
  /** Called before the browser asks for another page, or the user whether to go there. */
  whenLeaving: () => void = () => {};

  /** Whether the user could lose something. */
  hasUnsavedWork = (): boolean => true;

  constructor(
    private readonly page: PageWindow,
    private readonly settings: Pick<Settings, 'guardian' | 'marketingSite'>,
    ending: Ending,
  ) {
    this.#places = {
      landing: () => '/Account/CleanRedirectToLogin',
      userSpace: () => '/UserSpace/Index',
      open: (id) => `/UserSpace/Open/${encodeURIComponent(id)}`,
      marketingSite: () => settings.marketingSite,
      editMap: (address) => address,
    };
    ending.addEventListener('beforeunload', (event) => this.#ask(event), { capture: true });
  }

  goTo(place: Place, id = ''): boolean {
    return this.goToAddress(this.#places[place](id));
  }

  /** An address that the service has given. Only pages count: others would run as a script. Answers whether it goes there. */
  goToAddress(address: string): boolean {
    const { href } = this.page.location;
    if (!URL.canParse(address, href) || !/^https?:$/.test(new URL(address, href).protocol)) return false;
    this.guardOff();
    this.#hasLeft = true;
    this.page.location.assign(address);
    return true;
  }

  /** The page at this address stands over this one, and has the window from now on. */
  giveWindowTo(address: string): void {
    this.guardOff();
    this.#hasLeft = true;
    this.page.history.replaceState(null, '', address);
  }

  /** The user goes on here before the other page has come. */
  stay(): void {
    this.page.stop();
    this.#hasLeft = false;
    this.guardOn();
  }

  /** The open map has just been stored: a reload must bring that one, whatever the page was opened for. */
  stayAt(map: ServiceIds, title: string): void {
    this.page.name = map.mapInstanceId;
    this.page.document.title = title;
    this.page.history.replaceState(null, '', addressOfMap(map, title));
  }

  /** By which the page makes its map, if its address names it: a reload must not make another one. */
  get newKey(): GuidD | undefined {
    return GuidD.read(newKeyIn(this.page.location.href));
  }

  /** The open map is only in this browser: a reload must bring it. */
  stayAtNew(key: GuidD, title: string): void {
    if (key !== this.newKey) this.page.history.replaceState(null, '', addressOfNewMap(key, title));
  }

  /** The editor itself has led away from the map: whatever was done to it is stored or given up. */
  get hasLeft(): boolean {
    return this.#hasLeft;
  }

  guardOn(): void {
    this.#guard = this.settings.guardian ? 'on' : 'off';
  }

  guardOff(): void {
    this.#guard = 'off';
  }

  #ask(event: BeforeUnloadEvent): void {
    this.whenLeaving();
    if (this.#guard === 'notYet') return;
    event.stopImmediatePropagation();
    if (this.#guard === 'off' || !this.hasUnsavedWork()) return;
    event.preventDefault();
    // Browsers show words of their own; hosts may show these.
    event.returnValue = QUESTION;
  }
}
