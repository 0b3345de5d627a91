/** Goes to other pages of the service, and lets the browser ask when the user leaves unsaved work in any other way. */
import { Guid } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import { parseAddress } from '../../foundation/texts/parseAddress.ts';
import type { ServiceIds } from './identity.ts';
import { addressOfMap, addressOfNewMap, newMapKeyIn } from './route.ts';

/** The pages that the editor can go to. */
export enum Location {
  landing = 0,
  userSpace = 1,
  /** A map of the user, by its identifier. */
  open = 2,
  marketingSite = 3,
  /** A whole address, which the service has given. */
  editMap = 4,
}

export type Destination = keyof typeof Location;

const QUESTION = 'Do you really want to leave without saving?';

/** The browser's window, as far as the life of a map needs it. */
export interface PageWindow {
  location: { readonly href: string; assign(address: string): void };
  history: { replaceState(data: null, unused: string, address: string): void };
  document: { title: string };
  /** `window.name`, which survives a reload: the instance id of the last map that this window has loaded. */
  name: string;
  /** Cancels going to another page while that is still loading. */
  stop(): void;
}

/** The page's own window, also where the page is in a frame and `PageWindow` is the outer window. */
export interface UnloadTarget {
  addEventListener(type: 'beforeunload', listener: (event: BeforeUnloadEvent) => void, options: object): void;
}

export class AppNavigator {
  readonly #addresses: Readonly<Record<Destination, (id: string) => string>>;
  /** 'notYet' until the first map opens: until then, the editor leaves `beforeunload` to other scripts. */
  #guard: 'notYet' | 'on' | 'off' = 'notYet';
  #hasLeft = false;
  /** Called when the page may be left, before the user is asked. */
  whenLeaving: () => void = () => {};

  /** Whether the user could lose something. */
  hasUnsavedWork = (): boolean => true;

  constructor(
    private readonly page: PageWindow,
    private readonly settings: Pick<Settings, 'guardian' | 'marketingSite'>,
    ending: UnloadTarget,
  ) {
    this.#addresses = {
      landing: () => '/Account/CleanRedirectToLogin',
      userSpace: () => '/UserSpace/Index',
      open: (id) => `/UserSpace/Open/${encodeURIComponent(id)}`,
      marketingSite: () => settings.marketingSite,
      editMap: (address) => address,
    };
    ending.addEventListener('beforeunload', (event) => this.#onBeforeUnload(event), { capture: true });
  }

  goTo(destination: Destination, id = ''): boolean {
    return this.goToAddress(this.#addresses[destination](id));
  }

  /** Goes to an address from the service. Returns false unless it is http(s): a `javascript:` address would run as a script. */
  goToAddress(address: string): boolean {
    const { protocol = '' } = parseAddress(address, this.page.location.href) ?? {};
    if (!/^https?:$/.test(protocol)) return false;
    this.#guardOff();
    this.#hasLeft = true;
    this.page.location.assign(address);
    return true;
  }

  /** To call when a new page takes over in a frame above this one: the window then shows that page's address. */
  giveWindowTo(address: string): void {
    this.#guardOff();
    this.#hasLeft = true;
    this.page.history.replaceState(null, '', address);
  }

  /** Cancels `goTo`, since the user goes on here before the other page has loaded. */
  cancelLeaving(): void {
    this.page.stop();
    this.#hasLeft = false;
    this.guardOn();
  }

  /** Changes the address to that of the map, which has just been stored, so that a reload opens it. */
  showMapAddress(map: ServiceIds, title: string): void {
    this.page.name = map.mapInstanceId;
    this.page.document.title = title;
    this.page.history.replaceState(null, '', addressOfMap(map, title));
  }

  /** The key for the page's new map, if the address names one: with it, a reload doesn't create another map. */
  get newMapKey(): Guid | undefined {
    return Guid.read(newMapKeyIn(this.page.location.href));
  }

  /** Changes the address so that a reload opens the new map, which only this browser has. */
  showNewMapAddress(key: Guid, title: string): void {
    if (key !== this.newMapKey) this.page.history.replaceState(null, '', addressOfNewMap(key, title));
  }

  /** The editor itself has gone to another page: all changes of the map are stored or discarded. */
  get hasLeft(): boolean {
    return this.#hasLeft;
  }

  guardOn(): void {
    this.#guard = this.settings.guardian ? 'on' : 'off';
  }

  #guardOff(): void {
    this.#guard = 'off';
  }

  #onBeforeUnload(event: BeforeUnloadEvent): void {
    this.whenLeaving();
    if (this.#guard === 'notYet') return;
    event.stopImmediatePropagation();
    if (this.#guard === 'off' || !this.hasUnsavedWork()) return;
    event.preventDefault();
    // Browsers show a question of their own, but hosts may show this one.
    event.returnValue = QUESTION;
  }
}
