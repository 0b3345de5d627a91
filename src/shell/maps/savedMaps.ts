/** Stores the open map at the hosting service, and gives it back when the window is done with it. */
import { GuidD } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import { TimeStuff } from '../../foundation/timers.ts';
import { SHARING_VERSION as version } from '../../history/sharing/version.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { PageHooks, ProgressKind } from '../../page/hooks.ts';
import { takeMeta } from './identity.ts';
import type { MainController } from './mainController.ts';
import type { AppNavigator } from './navigator.ts';
import { type Answers, NO_PLACE, NOT_SAVED } from './service/answers.ts';
import { letGo, type Reply, type ServiceClient } from './service/client.ts';
import type { Sharing } from './sharing/sharing.ts';

/** How often a save is tried that meets others. */
const ATTEMPTS = 5;
/** Before a draft that the service could not be given is tried again, in milliseconds. */
const PAUSE = 10_000;

interface SavedMapsParts {
  readonly controller: MainController;
  readonly service: ServiceClient;
  readonly answers: Answers;
  readonly navigator: AppNavigator;
  readonly frontEnd: Pick<PageHooks, 'onProgressFinishing' | 'onBackendEvent'>;
  readonly settings: Settings;
  readonly sharing: Sharing;
}

export class SavedMaps {
  /** Saves run one after the other: two first ones at once would store the map twice. */
  #saving: Promise<unknown> = Promise.resolve();

  /** By new map, until the service has answered that it has it. */
  readonly #attempts = new WeakMap<PMapDocument, GuidD>();

  constructor(private readonly parts: SavedMapsParts) {}

  /** Stores the open map; `close` then leaves for the list of maps. */
  webSaveMap(close: boolean): Promise<void> {
    return this.#inTurn(() => this.#save(close));
  }

  /**
   * Lets the service keep a map that has come from a file: its page may end at any moment. The map still counts as
   * unsaved, and who closes it without saving leaves none behind.
   */
  async storeDraft(map: PMapDocument): Promise<void> {
    const { answers, controller, sharing } = this.parts;
    const { identity } = controller;
    const reply = await this.#inTurn(async () => {
      if (map !== controller.activeMap || identity.isStored) return undefined;
      const stored = await this.#storeNew(map, false);
      if (stored.kind !== 'done' || map !== controller.activeMap) return stored;
      identity.isDraft = true;
      controller.noteUnsavedWork();
      return stored;
    });
    if (!reply || reply.kind === 'done') return;
    if (reply.kind === 'failed' && !reply.reason) {
      sharing.sessionOf(map)?.life.meet('break');
      await TimeStuff.delay(PAUSE);
      await this.storeDraft(map);
    } else {
      // The service has answered: nobody is told any more that there is no connection.
      if (sharing.sessionOf(map)) sharing.leave();
      answers.refuse('firstSave', 'creating', reply);
    }
  }

  #inTurn<T>(save: () => Promise<T>): Promise<T> {
    const run = async () => {
      try {
        return await save();
      } catch (error) {
        // The same error is told only once elsewhere, but each time the user must know that nothing was saved.
        this.parts.answers.warn('saving', { message: [NOT_SAVED, String(error)] });
        throw error;
      }
    };
    const saving = this.#saving.then(run, run);
    this.#saving = saving;
    return saving;
  }

  async #save(close: boolean): Promise<void> {
    const { answers, controller, frontEnd, navigator, settings } = this.parts;
    const map = controller.activeMap;
    // The page itself saves the maps of people without an account, as files.
    if (settings.isAnonymousUser) frontEnd.onProgressFinishing('saving', false);
    else if (!map) navigator.goTo('userSpace');
    else if (settings.isDemoUser) navigator.goTo('marketingSite');
    else if (controller.identity.isStored) await this.#saveAgain(map, close);
    else if (answers.isDone('firstSave', 'creating', await this.#storeNew(map, close)))
      this.#finish('creating', close);
  }

  /** Gives the service a map that it doesn't have. From then on the page shows that one. */
  async #storeNew(map: PMapDocument, close: boolean): Promise<Reply> {
    const { controller, frontEnd, navigator, service, sharing } = this.parts;
    const isUnstored = sharing.sessionOf(map)?.life.state === 'unstored';
    // What changes while the map is on its way is told to whoever opens it then.
    const session = close ? undefined : await sharing.begin(map);
    // Another try is no connection yet.
    if (isUnstored) session?.life.meet('break');
    const isStored = controller.beginSave(map);
    const text = controller.textOf(map);
    const attempt = this.#attempts.get(map) ?? GuidD.create();
    this.#attempts.set(map, attempt);
    const reply = await service.call('firstSave', { close, share: true, attempt }, text);
    if (reply.kind !== 'done') return reply;
    this.#attempts.delete(map);
    const { mapKey, mapInstanceId, name, _room_: room } = reply.record;
    if (typeof mapKey !== 'string' || typeof mapInstanceId !== 'string')
      return { kind: 'failed', reason: NO_PLACE };
    if (map !== controller.activeMap) {
      // It was given up before it arrived.
      letGo({ mapKey, mapInstanceId }, true);
      return reply;
    }
    isStored();
    Object.assign(controller.identity, { mapKey, mapInstanceId });
    if (typeof name === 'string') map.name.setValue(name);
    navigator.stayAt({ mapKey, mapInstanceId }, map.name.getValue());
    takeMeta(controller.identity, frontEnd, JSON.stringify({ ...reply.record, _room_: undefined }));
    if (session) {
      session.takeOver(text);
      session.enter(room, text);
    }
    void service.call('mapCreated', {});
    return reply;
  }

  async #saveAgain(map: PMapDocument, close: boolean): Promise<void> {
    const { answers, controller, frontEnd, service, sharing } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    const session = sharing.sessionOf(map);
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      if (session && !(await session.prepareSave())) {
        const { saving } = session.life.asks;
        // The map may have to be opened anew, and is saved then.
        if (saving === 'wait' && (await sharing.returning?.hasReturned(session))) return this.#save(close);
        if (saving !== 'offer') break;
        frontEnd.onProgressFinishing('saving', false);
        void sharing.returning?.onRefused(session);
        return;
      }
      const { room, state } = session?.held ?? { room: '', state: '' };
      const query = { mapKey, mapInstanceId, overwrite: false, close, room, state, version };
      const isStored = controller.beginSave(map);
      const reply = await service.call('save', query, controller.textOf(map));
      if (reply.kind === 'failed' && !reply.reason) break;
      if (!answers.isDone('save', 'saving', reply)) return;
      // Somebody has just stored changes that have not come here yet.
      if (reply.record.again) continue;
      isStored();
      session?.isSaved(state);
      map.stack.channel.clearAfterSave(() => this.#finish('saving', close));
      return;
    }
    answers.warn('saving', { noconnection: true, ...(session?.isKept() && { isKept: true }) });
  }

  #finish(progress: ProgressKind, close: boolean): void {
    if (close) this.parts.navigator.goTo('userSpace');
    else this.parts.frontEnd.onProgressFinishing(progress, false);
  }

  /** Gives the map back to the service, without what was changed here since it was saved, and leaves. */
  async webCleanMap(): Promise<void> {
    const { answers, controller, navigator, service, sharing } = this.parts;
    // A draft may just be on its way there.
    await this.#saving.catch(() => {});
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
    const reply = await service.call('discard', { mapKey, mapInstanceId, room, draft });
    if (reply.kind === 'failed') {
      session?.life.meet('stay');
      answers.refuse('discard', 'closing', reply);
      return;
    }
    sharing.leave();
    if (room) session?.giveUp();
    navigator.goTo(reply.kind === 'error' && reply.error === 1 ? 'landing' : 'userSpace');
  }

  /** For a page that may yet stay: its next sign of life takes the map again, but what is unsaved could be locked out. */
  letGoUnlessChanged(): void {
    if (!this.parts.controller.hasChanges) this.letGo();
  }

  /** Others can open the map. */
  letGo(): void {
    const { controller, settings } = this.parts;
    if (settings.web && !settings.isAnonymousUser && controller.identity.isStored) letGo(controller.identity);
  }
}
