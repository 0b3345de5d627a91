/** Stores the open map at the hosting service, and gives it back when the window is done with it. */
import type { GuidD } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import { TimeStuff } from '../../foundation/timers.ts';
import { SHARING_VERSION as version } from '../../history/sharing/version.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { PageHooks, ProgressKind } from '../../page/hooks.ts';
import type { Handover } from './handover.ts';
import { takeMeta } from './identity.ts';
import type { MainController } from './mainController.ts';
import type { AppNavigator } from './navigator.ts';
import { keptMap, NewMap } from './newMap.ts';
import { CREATION_ID } from './route.ts';
import { type Answers, NO_PLACE, NOT_SAVED } from './service/answers.ts';
import { letGo, mayPass, type Reply, type ServiceClient } from './service/client.ts';
import type { Browser } from './sharing/browser.ts';
import type { Life } from './sharing/life.ts';
import type { Sharing } from './sharing/sharing.ts';

/** How often a save is tried that meets others. */
const ATTEMPTS = 5;
/** Before a map that the service could not be given is tried again, in milliseconds. */
const PAUSE = 10_000;
/** Before the first time: a line that breaks just now is known to be broken then. */
const MOMENT = 1000;
/** So many letters of the central topic fit into an address. */
const MIDDLE = 200;

interface SavedMapsParts {
  readonly browser: Browser;
  readonly controller: MainController;
  readonly service: ServiceClient;
  readonly answers: Answers;
  readonly navigator: AppNavigator;
  readonly frontEnd: Pick<PageHooks, 'onProgressFinishing' | 'onBackendEvent'>;
  readonly settings: Settings;
  readonly sharing: Sharing;
  readonly handover: Pick<Handover, 'restingFor'>;
}

type Fault = Extract<Reply, { kind: 'failed' }>;
const UNREACHED: Fault = { kind: 'failed' };

/** Nothing keeps a save from succeeding, as far as the page knows. */
const isReached = ({ saving, told }: Life['asks']) =>
  saving !== 'wait' && (told === false || told === 'slow');

export class SavedMaps {
  /** Saves run one after the other: two first ones at once would store the map twice. */
  #saving: Promise<unknown> = Promise.resolve();

  /** The open map, until the service has answered that it has it. */
  #new: NewMap | undefined;

  /** The key of the map of which a save is wanted that has not succeeded yet. */
  #waiting: string | undefined;
  #savingLater: Promise<void> | undefined;

  /** When the last save was asked for, by `performance.now()`, if the map was to be closed with it. */
  #closedAt = Number.NaN;

  constructor(private readonly parts: SavedMapsParts) {}

  /** The user has asked to save the open map, and the service could not be reached yet. */
  get isSaveWaiting(): boolean {
    return this.#waiting !== undefined && this.#waiting === this.parts.controller.identity.mapKey;
  }

  /** Stores the open map; `close` then leaves for the list of maps. */
  webSaveMap(close: boolean): Promise<void> {
    this.#closedAt = close ? performance.now() : Number.NaN;
    return this.#inTurn(() => this.#save(close));
  }

  /**
   * Lets the service keep a map that has come from a file: its page may end at any moment. The map still counts as
   * unsaved, and who closes it without saving leaves none behind.
   */
  async storeDraft(map: PMapDocument): Promise<void> {
    this.#newMap(map).isDraft = true;
    await this.#storeSilently(map);
  }

  /** Opens and stores the new map that an earlier page has left here. False when there is none. */
  async takeUpNew(key: GuidD): Promise<boolean> {
    const { browser, controller } = this.parts;
    const record = await keptMap(browser, key);
    if (!record) return false;
    const map = controller.loadMap(record, { mapKey: CREATION_ID, mapInstanceId: CREATION_ID });
    this.#newMap(map, key);
    await this.webSaveMap(false);
    return true;
  }

  #newMap(map: PMapDocument, key = this.parts.navigator.newKey): NewMap {
    if (this.#new?.map === map) return this.#new;
    void this.#new?.forget();
    this.#new = new NewMap(this.parts.browser, map, key);
    return this.#new;
  }

  /** What is being typed is not on the map yet, but the browser may end at any moment. */
  keepTyped(typed: Handover['typed']): void {
    this.#new?.keepTyped(typed);
    this.parts.sharing.sessionOf(this.parts.controller.activeMap)?.keepTyped(typed);
  }

  /** Nobody waits for it. */
  async #storeSilently(map: PMapDocument): Promise<void> {
    const { answers, controller, sharing } = this.parts;
    const reply = await this.#inTurn(async () => {
      if (map === controller.activeMap && !controller.identity.isStored) return this.#storeNew(map, false);
      return undefined;
    });
    if (!reply || mayPass(reply)) return;
    if (reply.kind === 'done') {
      this.#maybeClose();
      return;
    }
    // The service has answered: nobody is told any more that there is no connection.
    if (sharing.sessionOf(map)) sharing.leave();
    answers.refuse('firstSave', 'creating', reply);
  }

  /** The service could not be given the map just now. */
  async #tryAgain(map: PMapDocument, newMap: NewMap): Promise<void> {
    const { navigator } = this.parts;
    if (await newMap.write()) navigator.stayAtNew(newMap.key, map.name.getValue());
    if (newMap.isWaiting) return;
    newMap.isWaiting = true;
    await TimeStuff.delay(PAUSE);
    newMap.isWaiting = false;
    await this.#storeSilently(map);
  }

  #inTurn<T>(save: () => Promise<T>): Promise<T> {
    const run = async () => {
      try {
        return await save();
      } catch (error) {
        // Elsewhere an error that comes again soon is not told, but each time the user must know that nothing was saved.
        this.parts.answers.warn('saving', { message: [NOT_SAVED, String(error)] });
        throw error;
      }
    };
    const saving = this.#saving.then(run, run);
    this.#saving = saving;
    return saving;
  }

  async #save(close: boolean): Promise<void> {
    const { controller, navigator, settings } = this.parts;
    const map = controller.activeMap;
    // The page itself saves the maps of people without an account, as files.
    if (settings.isAnonymousUser) this.#finish('saving', false);
    else if (!map) navigator.goTo('userSpace');
    else if (settings.isDemoUser) navigator.goTo('marketingSite');
    else if (controller.identity.isStored) await this.#saveAgain(map, close);
    else await this.#saveNew(map, close);
  }

  async #saveNew(map: PMapDocument, close: boolean): Promise<void> {
    const newMap = this.#newMap(map);
    newMap.isDraft = false;
    const reply = await this.#storeNew(map, close);
    // Also when the disk is full: the page says so as long as it is.
    if (mayPass(reply) && (await newMap.write()))
      this.parts.answers.warn('creating', { noconnection: true, isKept: true });
    else if (this.parts.answers.accept('firstSave', 'creating', reply)) this.#finish('creating', close);
  }

  /** Gives the service a map that it doesn't have. From then on the page shows that one. */
  async #storeNew(map: PMapDocument, close: boolean): Promise<Reply> {
    const { controller, frontEnd, navigator, service, sharing } = this.parts;
    const newMap = this.#newMap(map);
    // In a map that was just made here there is nothing to lose yet.
    if (newMap.isDraft) newMap.change();
    // What changes while the map is on its way is told to whoever opens it then.
    const session = close ? undefined : await sharing.begin(map, () => this.#new?.change());
    // Another try is no connection yet.
    if (newMap.fault) session?.life.meet(newMap.fault);
    const noteStored = controller.beginSave(map);
    const text = controller.textOf(map);
    const reply = await service.call('firstSave', { close, share: true, attempt: newMap.key }, text);
    if (mayPass(reply)) {
      newMap.fault = reply.kind === 'failed' && reply.reason ? 'lack' : 'break';
      sharing.sessionOf(map)?.life.meet(newMap.fault);
      void this.#tryAgain(map, newMap);
    }
    if (reply.kind !== 'done') return reply;
    const { mapKey, mapInstanceId, name, _room_: room } = reply.record;
    if (typeof mapKey !== 'string' || typeof mapInstanceId !== 'string')
      return { kind: 'failed', isFinal: true, reason: NO_PLACE };
    void newMap.forget();
    if (this.#new === newMap) this.#new = undefined;
    if (newMap.fault) frontEnd.onBackendEvent('onStored', null);
    if (map !== controller.activeMap) {
      // It was given up before it arrived.
      letGo({ mapKey, mapInstanceId }, true);
      return reply;
    }
    noteStored();
    if (newMap.isDraft) {
      controller.identity.isDraft = true;
      controller.noteUnsavedWork();
    }
    Object.assign(controller.identity, { mapKey, mapInstanceId });
    if (typeof name === 'string') map.name.setValue(name);
    navigator.stayAt({ mapKey, mapInstanceId }, map.name.getValue());
    takeMeta(controller.identity, frontEnd, JSON.stringify({ ...reply.record, _room_: undefined }));
    if (session) {
      session.takeOver(text);
      session.enter(room, text);
      session.keepTyped(newMap.typed);
    }
    void service.call('mapCreated', {});
    return reply;
  }

  async #saveAgain(map: PMapDocument, close: boolean): Promise<void> {
    const { answers, controller, sharing } = this.parts;
    this.#waiting = controller.identity.mapKey;
    const fault = await this.#replaceStored(map, close);
    if (!fault) return;
    const isKept = await sharing.sessionOf(map)?.keepUnsent();
    if (isKept) answers.warn('saving', { noconnection: true, isKept });
    else answers.refuse('save', 'saving', fault);
    // Each save sends the whole map.
    this.#savingLater ??= this.#saveLater().finally(() => {
      this.#savingLater = undefined;
    });
  }

  /** As soon as the service can be reached again. */
  async #saveLater(): Promise<void> {
    const { controller, sharing } = this.parts;
    for (let pause = MOMENT; this.isSaveWaiting; pause = PAUSE) {
      await TimeStuff.delay(pause);
      await sharing.sessionOf(controller.activeMap)?.life.until(isReached);
      await this.#inTurn(async () => {
        const map = controller.activeMap;
        if (!map || !this.isSaveWaiting) return;
        await this.#replaceStored(map, false);
        this.#maybeClose();
      });
    }
  }

  /** After a save that had to wait: whoever has closed the map, and has touched nothing since, need not close it again. */
  #maybeClose(): void {
    const { controller, handover, navigator } = this.parts;
    const isUntouched = handover.restingFor >= performance.now() - this.#closedAt;
    if (isUntouched && !this.isSaveWaiting && !controller.hasChanges) navigator.goTo('userSpace');
  }

  /** Answers why that may only go well later; nothing when it is done, or the user knows why it is not. */
  async #replaceStored(map: PMapDocument, close: boolean): Promise<Fault | undefined> {
    const { answers, controller, frontEnd, service, sharing } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    await sharing.returning?.reopening;
    const session = sharing.sessionOf(map);
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      if (session && !(await session.prepareSave())) {
        const { saving } = session.life.asks;
        // The map may have to be opened anew, and is saved then.
        if (saving === 'wait' && (await sharing.returning?.hasReturned(session))) {
          await this.#save(close);
          return undefined;
        }
        if (saving !== 'offer') return UNREACHED;
        this.#waiting = undefined;
        frontEnd.onProgressFinishing('saving', false);
        void sharing.returning?.onRefused(session);
        return undefined;
      }
      const { room, state } = session?.held ?? { room: '', state: '' };
      const query = { mapKey, mapInstanceId, overwrite: false, close, room, state, version };
      const noteStored = controller.beginSave(map);
      const reply = await service.call('save', query, controller.textOf(map));
      if (reply.kind === 'failed' && !(reply.isFinal && reply.reason)) return reply;
      // Somebody has just stored changes that have not come here yet.
      if (reply.kind === 'done' && reply.record.again) continue;
      this.#waiting = undefined;
      if (!answers.accept('save', 'saving', reply)) return undefined;
      noteStored();
      session?.noteSaved(state);
      map.stack.channel.clearAfterSave(() => this.#finish('saving', close));
      return undefined;
    }
    return UNREACHED;
  }

  /** What the user wanted to be saved is. */
  #finish(progress: ProgressKind, close: boolean): void {
    const { frontEnd, navigator } = this.parts;
    frontEnd.onBackendEvent('onStored', null);
    if (close) navigator.goTo('userSpace');
    else frontEnd.onProgressFinishing(progress, false);
  }

  /** Gives the map back to the service, without what was changed here since it was saved, and leaves. */
  async webCleanMap(): Promise<void> {
    const { answers, controller, navigator, service, sharing } = this.parts;
    // A draft may just be on its way there.
    await this.#saving.catch(() => {});
    this.#waiting = undefined;
    const { mapKey, mapInstanceId, isDraft: draft } = controller.identity;
    if (!controller.activeMap) {
      this.letGo();
      navigator.goTo('userSpace');
      return;
    }
    const session = sharing.sessionOf(controller.activeMap);
    // Who closes a map without having changed it drops nothing.
    const room = (controller.hasChanges && session?.held.room) || '';
    session?.life.meet('leave');
    const reply = await service.call('discard', { mapKey, mapInstanceId, room, draft, middle: '' });
    if (reply.kind === 'failed') {
      session?.life.meet('stay');
      answers.refuse('discard', 'closing', reply);
      return;
    }
    sharing.leave();
    await this.#new?.forget();
    if (room) await session?.giveUp();
    navigator.goTo(reply.kind === 'error' && reply.error === 1 ? 'landing' : 'userSpace');
  }

  /** For a page that may yet stay: its next sign of life takes the map again, but what is unsaved could be locked out. */
  letGoUnlessChanged(): void {
    if (!this.parts.controller.hasChanges) this.letGo();
  }

  /** Others can open the map. */
  letGo(): void {
    const { controller, navigator, settings } = this.parts;
    if (!settings.web || settings.isAnonymousUser || !controller.identity.isStored) return;
    const text = controller.activeMap?.central?.text;
    // What stands there before anybody has written is no name, nor is what has just been given up.
    const isNoName = !text || text.isAutomatic() || navigator.hasLeft;
    letGo(controller.identity, false, isNoName ? '' : text.getValue().slice(0, MIDDLE));
  }
}
