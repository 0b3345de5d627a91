/** The life of a map on a page of the hosting service: opened by the page's address, saved, and let go. */
import type { Settings } from '../foundation/settings.ts';
import { TimeStuff } from '../foundation/timers.ts';
import { openMap } from '../model/live/loadMap.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { MapPorts } from '../model/live/ports.ts';
import { fromJson } from '../model/records/kit.ts';
import { type DMapDocument, mapSchema } from '../model/records/mapDocument.ts';
import type { ConstraintWarning, PageHooks } from '../page/hooks.ts';
import { maybePositionReaderMenu } from '../view2d/menus/readerMenu.ts';
import { parseMeta } from './identity.ts';
import { type Importing, isForeign } from './importing.ts';
import type { MainController } from './mainController.ts';
import type { AppNavigator, PageWindow, Place } from './navigator.ts';
import { parseRoute, type Route } from './route.ts';
import { type CallName, letGo, type Reply, type ReplyRecord, type ServiceClient } from './service/client.ts';

/** Numbers by which the service says that the page has no business here any more, and where it goes then. */
const LEAVES_FOR: { readonly [N in CallName]?: Readonly<Record<number, Place>> } = {
  load: { 1: 'landing', 2: 'userSpace', 10: 'userSpace' },
  template: { 1: 'landing', 2: 'userSpace', 3: 'landing', 4: 'landing' },
  firstSave: { 1: 'landing', 2: 'userSpace' },
};
/** Another window has the map. */
const HELD_ELSEWHERE: ReadonlySet<number> = new Set([3, 4]);
/** Reasons why a map can be saved no more; the page tells them and leaves. */
const SAVES_NO_MORE: ReadonlySet<number> = new Set([1, 2, 3, 4]);

/** Before a foreign map is stored again, in milliseconds: the map appears first. */
const PAUSE = 50;

const NOT_SAVED = 'Sorry, but your map could not be saved.';
const NOT_OPENED = 'Sorry, but the map could not be opened.';
const NO_ANSWER = 'The server does not answer. Please check your connection and try again.';

export interface WebMapsParts {
  readonly controller: MainController;
  readonly importing: Importing;
  readonly ports: MapPorts;
  readonly service: ServiceClient;
  readonly navigator: AppNavigator;
  readonly page: PageWindow;
  readonly frontEnd: Pick<
    PageHooks,
    'onProgressStarting' | 'onProgressFinishing' | 'showConstraintWarning' | 'onBackendEvent'
  >;
  readonly settings: Settings;
}

type Done = Extract<Reply, { kind: 'done' }>;

export class WebMaps {
  /** Saves run one after the other: two first ones at once would store the map twice. */
  #saving: Promise<void> = Promise.resolve();

  constructor(private readonly parts: WebMapsParts) {}

  /** Opens what the page's address names. The service's answers come later. */
  beginFromQuery(): Promise<void> {
    const { controller, navigator, page, settings } = this.parts;
    const route = parseRoute(page.location.href);
    Object.assign(controller.identity, {
      mapKey: route.mapKey,
      mapInstanceId: route.instanceId,
      templateId: route.templateId,
    });
    settings.isDemoUser = route.user === 'demo';
    settings.isAnonymousUser = route.user === 'anonymous';
    if (route.title !== undefined) page.document.title = route.title;
    if (!settings.isDemoUser) navigator.guardOn();
    return this.#open(route);
  }

  async #open({ flow }: Route): Promise<void> {
    const { controller, frontEnd, settings } = this.parts;
    switch (flow) {
      case 'create':
        controller.defaultMap();
        frontEnd.onProgressStarting('creating', false);
        return this.webSaveMap(false);
      case 'createFromTemplate':
        if (await this.#loadTemplate()) await this.webSaveMap(false);
        return;
      case 'demoFromTemplate':
      case 'anonymousCreateFromTemplate':
        if (await this.#loadTemplate()) frontEnd.onProgressFinishing('creating', false);
        return;
      case 'read':
        settings.glassen = 1;
        settings.imagesOffline64 = false;
        return this.#load();
      case 'edit':
        return this.#load();
      default:
        controller.defaultMap();
        frontEnd.onProgressFinishing('creating', false);
    }
  }

  async #loadTemplate(): Promise<boolean> {
    const { controller, frontEnd, service } = this.parts;
    frontEnd.onProgressStarting('creating', false);
    const reply = await service.call('template', { templateId: controller.identity.templateId });
    return this.#isDone('template', 'creating', reply) && this.#show('creating', reply.record);
  }

  async #load(): Promise<void> {
    const { controller, frontEnd, service, page, settings } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    frontEnd.onProgressStarting('loading', true);
    const reply = await service.call('load', { mapKey, mapInstanceId });
    if (reply.kind === 'error' && HELD_ELSEWHERE.has(reply.error)) return this.#forceOpen();
    if (!this.#isDone('load', 'loading', reply)) return;
    this.#takeMeta(String(reply.record._metadata_ ?? ''));
    const { _import_: foreign } = reply.record;
    if (isForeign(foreign)) return this.#import(foreign, reply.record);
    if (!this.#show('loading', reply.record)) return;
    page.name = mapInstanceId;
    frontEnd.onProgressFinishing('loading', true);
    if (settings.glassen === 1 && controller.activeMap) maybePositionReaderMenu(controller.activeMap);
  }

  /** What another program wrote is stored again as a map; what could not be read stays as it is. */
  async #import(type: number, record: ReplyRecord): Promise<void> {
    const { controller, frontEnd, importing, page, settings } = this.parts;
    if (!importing.webImportMap(type, page.document.title, record)) return;
    page.name = controller.identity.mapInstanceId;
    if (settings.glassen === 1) return;
    frontEnd.onProgressStarting('saving', false);
    await TimeStuff.delay(PAUSE);
    await this.webSaveMap(false);
  }

  /** A native file of the user becomes the open map: the service reads it. */
  async webOpenAsMap(name: string, mapKey: string, file: string): Promise<void> {
    const { controller, frontEnd, page, ports, service } = this.parts;
    const reply = await service.call('openFile', { mapKey }, file);
    if (!this.#isDone('openFile', 'loading', reply)) return;
    const open = (record: DMapDocument) => controller.openDocument(() => openMap(ports, record));
    if (!this.#show('loading', reply.record, open)) return;
    page.document.title = name;
    frontEnd.onProgressFinishing('loading', true);
  }

  /** Only a window that has shown a map may take one back: it may be its own, from before it was reloaded. */
  async #forceOpen(): Promise<void> {
    const { controller, navigator, page, service, settings } = this.parts;
    if (page.name === '') {
      navigator.goTo('userSpace');
      return;
    }
    const { mapKey } = controller.identity;
    const reply = await service.call('forceOpen', { mapKey, readOnly: settings.glassen === 1 });
    if (this.#isDone('forceOpen', 'loading', reply)) navigator.goToAddress(String(reply.record.result));
  }

  /** Takes the record of an answer for the open map. */
  #show(
    progress: string,
    reply: ReplyRecord,
    open = (record: DMapDocument) => this.parts.controller.loadMap(record),
  ): boolean {
    let record: DMapDocument;
    try {
      record = fromJson(mapSchema, reply);
    } catch (error) {
      console.error(error);
      this.#warn(progress, { message: [NOT_OPENED, 'The server sent something that is no map.'] });
      return false;
    }
    open(record);
    return true;
  }

  #takeMeta(text: string): void {
    const { controller, frontEnd } = this.parts;
    const meta = parseMeta(text);
    controller.identity.takeUser(meta);
    frontEnd.onBackendEvent('canSocial', meta.canSocial ?? false);
  }

  /** Stores the open map; `close` then leaves for the list of maps. */
  webSaveMap(close: boolean): Promise<void> {
    const save = () => this.#save(close);
    this.#saving = this.#saving.then(save, save);
    return this.#saving;
  }

  async #save(close: boolean): Promise<void> {
    const { controller, frontEnd, navigator, settings } = this.parts;
    const map = controller.activeMap;
    // The page itself saves the maps of people without an account, as files.
    if (settings.isAnonymousUser) frontEnd.onProgressFinishing('saving', false);
    else if (!map) navigator.goTo('userSpace');
    else if (settings.isDemoUser) navigator.goTo('marketingSite');
    else if (controller.identity.isStored) await this.#saveAgain(map, close);
    else await this.#saveFirst(map, close);
  }

  async #saveFirst(map: PMapDocument, close: boolean): Promise<void> {
    const { controller, frontEnd, navigator, service } = this.parts;
    const reply = await service.call('firstSave', { close }, controller.textOf(map));
    if (!this.#isDone('firstSave', 'creating', reply)) return;
    const { mapKey, mapInstanceId, name } = reply.record;
    if (typeof mapKey !== 'string' || typeof mapInstanceId !== 'string') {
      this.#warn('creating', { message: [NOT_SAVED, 'The server did not say where the map is.'] });
      return;
    }
    Object.assign(controller.identity, { mapKey, mapInstanceId });
    if (typeof name === 'string') map.name.setValue(name);
    this.#takeMeta(JSON.stringify(reply.record));
    void service.call('mapCreated', {});
    if (close) navigator.goTo('userSpace');
    else frontEnd.onProgressFinishing('creating', false);
  }

  async #saveAgain(map: PMapDocument, close: boolean): Promise<void> {
    const { controller, frontEnd, navigator, service } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    const query = { mapKey, mapInstanceId, overwrite: false, close };
    const reply = await service.call('save', query, controller.textOf(map));
    if (reply.kind === 'error' && SAVES_NO_MORE.has(reply.error)) {
      this.#warn('saving', { error: reply.error });
    } else if (this.#isDone('save', 'saving', reply)) {
      if (close) navigator.goTo('userSpace');
      else frontEnd.onProgressFinishing('saving', false);
    }
  }

  /** Gives the map back to the service as it was saved last, and leaves. */
  async webCleanMap(): Promise<void> {
    const { controller, navigator, service } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    if (!controller.activeMap) navigator.goTo('userSpace');
    const reply = await service.call('discard', { mapKey, mapInstanceId });
    navigator.goTo(reply.kind === 'error' && reply.error === 1 ? 'landing' : 'userSpace');
  }

  /** The page is closed or reloaded: the map must not stay taken. What is unsaved keeps it, in case the page comes back. */
  onPageHide(): void {
    const { controller, settings } = this.parts;
    if (settings.web && !settings.isAnonymousUser && controller.identity.isStored && !controller.hasChanges) {
      letGo(controller.identity);
    }
  }

  /** Follows the answers that are no success: the page leaves, or the user is told and goes on. */
  #isDone(call: CallName, progress: string, reply: Reply): reply is Done {
    if (reply.kind === 'done') return true;
    const place = reply.kind === 'error' ? LEAVES_FOR[call]?.[reply.error] : undefined;
    if (place) this.parts.navigator.goTo(place);
    else this.#warn(progress, warningFor(call, reply));
    return false;
  }

  #warn(progress: string, warning: ConstraintWarning): void {
    this.parts.frontEnd.onProgressFinishing(progress, progress === 'loading');
    this.parts.frontEnd.showConstraintWarning(warning);
  }
}

function warningFor(call: CallName, reply: Exclude<Reply, Done>): ConstraintWarning {
  const isSave = call === 'save' || call === 'firstSave';
  if (reply.kind === 'loggedOut') return { unauthorized: true };
  if (reply.kind === 'error') {
    return { message: [isSave ? NOT_SAVED : NOT_OPENED, `The server answered with error ${reply.error}.`] };
  }
  if (reply.reason) return { message: [isSave ? NOT_SAVED : NOT_OPENED, reply.reason] };
  return isSave ? { noconnection: true } : { message: [NOT_OPENED, NO_ANSWER] };
}
