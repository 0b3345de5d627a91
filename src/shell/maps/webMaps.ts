/** Opens the map that the page's address names, on pages of the hosting service. */

import { Guid } from '../../foundation/guid.ts';
import { PageMode } from '../../foundation/pageMode.ts';
import { isForReading, type Settings } from '../../foundation/settings.ts';
import { delay } from '../../foundation/timers.ts';
import type { MapPorts } from '../../model/live/ports.ts';
import { SHARING_VERSION as version } from '../../sharing/version.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import { offerReaderMenu } from '../../view2d/menus/readerMenu.ts';
import type { Handover } from './handover.ts';
import { takeMeta } from './identity.ts';
import { type Importing, isForeign } from './importing.ts';
import { DEFAULT_MAP_NAME, type MainController } from './mainController.ts';
import type { MapSaver } from './mapSaver.ts';
import type { AppNavigator, PageWindow } from './navigator.ts';
import { storeForNextPage, takeFromLastPage } from './nextPage.ts';
import type { PageInFrame } from './pageInFrame.ts';
import { parseRoute, type Route } from './route.ts';
import { type Answers, NO_ADDRESS, NOT_OPENED } from './service/answers.ts';
import type { Done, Reply, ReplyRecord, ServiceClient } from './service/client.ts';
import { MapError } from './service/errorNumbers.ts';
import type { SharingSession } from './sharing/session.ts';
import type { Sharing } from './sharing/sharing.ts';

/** Errors after which the page asks where the map opens nevertheless, and goes there. */
const OPENED_BY_FORCE: ReadonlySet<number> = new Set([MapError.heldElsewhere, MapError.outdated]);
/** Before an imported map is stored, in milliseconds, so that the map appears first. */
const DELAY = 50;
/** Before a service that does not answer is asked again, in milliseconds. */
const DELAY_UNREACHED = 1000;

const BROUGHT_BACK = 'Somebody has deleted this map while you worked on it. It is back now, with your work.';

interface WebMapsParts {
  readonly controller: MainController;
  readonly importing: Importing;
  readonly ports: MapPorts;
  readonly service: ServiceClient;
  readonly answers: Answers;
  readonly mapSaver: MapSaver;
  readonly navigator: AppNavigator;
  readonly page: PageWindow;
  /** Loads a page in a frame over this one. Resolves to undefined when the window itself has to go there. */
  loadPageInFrame(address: string): Promise<PageInFrame | undefined>;
  readonly ui: Pick<UiHooks, 'onProgressStarting' | 'onProgressFinishing' | 'onBackendEvent'>;
  readonly settings: Settings;
  readonly sharing: Sharing;
  readonly handover: Handover;
  /** Gives the open map the view with which maps open. */
  showWhole(): void;
  /** To call when a new map is stored, which the guided tour may use. */
  maybeBeginQuickTour(): void;
}

export class WebMaps {
  constructor(private readonly parts: WebMapsParts) {}

  /** Opens what the page's address names. The service's answers come later. */
  async beginFromQuery(): Promise<void> {
    const { controller, ui, navigator, page, settings } = this.parts;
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
    try {
      await this.#run(route);
    } catch (error) {
      // The error is shown elsewhere, but the progress message must not stay on the page.
      ui.onProgressFinishing('loading', true);
      throw error;
    }
  }

  async #run({ flow, title, mapKey }: Route): Promise<void> {
    const { controller, ui, navigator, mapSaver, settings } = this.parts;
    // An earlier page may have kept a new map in this browser. If only the service's answer was lost, the map is also stored.
    const newKey = flow === 'edit' ? Guid.read(mapKey) : navigator.newMapKey;
    if (newKey && (await mapSaver.openKeptMap(newKey))) return;
    switch (flow) {
      case 'create':
        controller.openDefaultMap();
        ui.onProgressStarting('creating', false);
        await this.#storeNew(title);
        if (controller.identity.isStored) this.parts.maybeBeginQuickTour();
        return;
      case 'createFromTemplate':
        if (await this.#loadTemplate()) await this.#storeNew(title);
        return;
      case 'demoFromTemplate':
      case 'anonymousCreateFromTemplate':
        if (await this.#loadTemplate()) ui.onProgressFinishing('creating', false);
        return;
      case 'read':
        settings.pageMode = PageMode.readOnly;
        settings.imagesOffline64 = false;
        return this.#load();
      case 'edit':
        return this.#load();
      default:
        controller.openDefaultMap();
        ui.onProgressFinishing('creating', false);
    }
  }

  async #storeNew(title?: string): Promise<void> {
    const { controller, mapSaver } = this.parts;
    controller.identity.isFresh = true;
    this.#giveName(title);
    const { userState } = controller.activeMap ?? {};
    // The page before may have got the Tab: what is typed until the map shows is meant for the first topic, not for the name.
    if (userState) userState.mayHaveLostKeys = controller.identity.passesNameOn;
    try {
      await mapSaver.webSaveMap(false);
    } finally {
      if (userState) userState.mayHaveLostKeys = false;
    }
  }

  /** Writes the name that the user has given to a new map into its central topic. */
  #giveName(title = ''): void {
    const { activeMap, identity } = this.parts.controller;
    if (title === '' || title === DEFAULT_MAP_NAME) return;
    // With a template, the title may be the template's own.
    identity.passesNameOn = identity.templateId === '';
    const central = activeMap?.central;
    if (!central) return;
    const { center } = central.box;
    central.text.setValue(title);
    central.box.setCenter(center);
  }

  async #loadTemplate(): Promise<boolean> {
    const { answers, controller, ui, ports, service } = this.parts;
    ui.onProgressStarting('creating', false);
    const reply = await service.call('template', { templateId: controller.identity.templateId });
    if (!answers.accept('template', 'creating', reply)) return false;
    const map = answers.mapIn(reply.record, 'creating');
    // A template without a style gets the style of new maps.
    if (map) controller.loadMap({ ...map, mapStyles: map.mapStyles ?? ports.styles.startStyle() });
    return map !== undefined;
  }

  async #load(): Promise<void> {
    const { controller, ui, handover, page, mapSaver } = this.parts;
    ui.onProgressStarting('loading', true);
    const left = takeFromLastPage(controller.identity.mapKey);
    let reply = await this.requestMap(false);
    // After an update the user may already be typing on this page, so it tries again until somebody answers, if only a proxy that
    // refuses: the user has to know of that.
    const isUnanswered = () => reply.kind === 'failed' && !reply.isFinal;
    for (; left && isUnanswered(); reply = await this.requestMap(false)) await delay(DELAY_UNREACHED);
    if (reply.kind !== 'done') {
      // `handleFailedLoad` may lead to one more page, which takes this over.
      if (left) storeForNextPage(left);
      return this.handleFailedLoad(reply, left !== undefined);
    }
    takeMeta(controller.identity, ui, String(reply.record._metadata_ ?? ''));
    const { _import_: foreign } = reply.record;
    if (isForeign(foreign)) return this.#import(foreign, reply.record);
    if (!(await this.openShared(reply))) return;
    await this.recoverUnsent();
    page.name = controller.identity.mapInstanceId;
    ui.onProgressFinishing('loading', true);
    handover.resume(left?.inHand);
    if (controller.activeMap) controller.activeMap.userState.mayHaveLostKeys = left?.mayLackKeys ?? false;
    if (left?.isSaveWaiting) await mapSaver.webSaveMap(false);
  }

  /**
   * Loads the stored map, or first tries to restore the room (`before`) in which the page had it open. Restores a deleted map if
   * this browser has unsent work on it.
   */
  async requestMap(hasWork: boolean, before?: SharingSession): Promise<Reply> {
    const { controller, ui, service, settings, sharing } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    const load = async () =>
      (await before?.recovery?.restoreRoom()) ??
      service.call('load', { mapKey, mapInstanceId, share: true, version });
    // If the code for sharing fails to load, `sharing.begin` tries again.
    const [reply] = await Promise.all([load(), sharing.loadCode().catch(() => {})]);
    const isDeleted = reply.kind === 'error' && reply.record.isDeleted === true;
    if (!isDeleted || isForReading(settings) || !(hasWork || (await sharing.hasUnsentChanges(mapKey))))
      return reply;
    const restored = await service.call('restore', { mapKey });
    if (restored.kind !== 'done') return restored;
    ui.onBackendEvent('onMapNews', BROUGHT_BACK);
    return load();
  }

  /** Opens a stored map, with all changes that others have made since it was saved, before it is drawn. */
  async openShared({ record, text }: Done, before?: SharingSession): Promise<boolean> {
    const { answers, controller, settings, sharing } = this.parts;
    const stored = answers.mapIn(record, 'loading');
    if (!stored) return false;
    const map = controller.loadMap(stored);
    if (settings.pageMode === PageMode.readOnly) offerReaderMenu(map);
    const session = await sharing.begin(map);
    session.enter(record._room_, text);
    if (before?.recovery) session.recovery?.repeatFrom(before.recovery);
    // Most of the topics may have come with those changes.
    this.parts.showWhole();
    return true;
  }

  /** Adds the changes that earlier pages of this browser could not send or save. */
  async recoverUnsent(): Promise<void> {
    const { controller, sharing } = this.parts;
    const session = sharing.sessionOf(controller.activeMap);
    await session?.recovery?.recoverUnsent();
    if (session?.hasOwnWork) controller.noteUnsavedWork();
  }

  /** The map cannot be opened: leaves the page, or tells the user why. `mayHoldKeys` if the user may be typing already. */
  async handleFailedLoad(reply: Exclude<Reply, Done>, mayHoldKeys = false): Promise<void> {
    const { answers, controller, navigator } = this.parts;
    if (reply.kind === 'error' && OPENED_BY_FORCE.has(reply.error)) return this.#forceOpen(mayHoldKeys);
    // The list can bring a deleted map back.
    const isDeleted = reply.kind === 'error' && reply.record.isDeleted === true;
    if (isDeleted) navigator.goToAddress(`/UserSpace/Index?deleted=${controller.identity.mapKey}`);
    else answers.accept('load', 'loading', reply);
  }

  /** Opens a stored file of another program, and stores it again as a map. A file that cannot be read stays as it is. */
  async #import(type: number, record: ReplyRecord): Promise<void> {
    const { controller, ui, importing, page, settings } = this.parts;
    if (!(await importing.webImportMap(type, page.document.title, record))) return;
    page.name = controller.identity.mapInstanceId;
    if (settings.pageMode === PageMode.readOnly) return;
    ui.onProgressStarting('saving', false);
    await delay(DELAY);
    await this.parts.mapSaver.webSaveMap(false);
  }

  /** Takes the map from another window. Only for windows that have shown a map: they may have held it before a reload. */
  async #forceOpen(mayHoldKeys: boolean): Promise<void> {
    const { answers, controller, navigator, page, service, settings } = this.parts;
    if (page.name === '') {
      navigator.goTo('userSpace');
      return;
    }
    const { mapKey } = controller.identity;
    const reply = await service.call('forceOpen', {
      mapKey,
      readOnly: settings.pageMode === PageMode.readOnly,
    });
    if (!answers.accept('forceOpen', 'loading', reply)) return;
    const { result } = reply.record;
    if (typeof result === 'string') {
      if (mayHoldKeys && (await this.#passOn(result))) return;
      if (navigator.goToAddress(result)) return;
    }
    answers.warn('loading', { message: [NOT_OPENED, NO_ADDRESS] });
  }

  /** The service was updated once more: hands over to a new page in a frame, which gets the keys that were typed here. */
  async #passOn(address: string): Promise<boolean> {
    const next = await this.parts.loadPageInFrame(address);
    if (!next) return false;
    next.takeKeyboard();
    this.parts.navigator.giveWindowTo(address);
    next.begin();
    return true;
  }
}
