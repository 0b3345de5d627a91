/** Stores the open map at the hosting service, and tells the service when this window has closed it. */

import type { ChangeSignal } from '../../foundation/changeSignal.ts';
import { Guid } from '../../foundation/guid.ts';
import { isForReading, type Settings } from '../../foundation/settings.ts';
import { delay } from '../../foundation/timers.ts';
import type { MindMap } from '../../model/live/map.ts';
import { SHARING_VERSION as version } from '../../sharing/version.ts';
import type { ProgressKind, UiHooks } from '../../ui/hooks.ts';
import type { Handover } from './handover.ts';
import { takeMeta } from './identity.ts';
import type { MainController } from './mainController.ts';
import type { AppNavigator } from './navigator.ts';
import { CREATION_ID } from './route.ts';
import { type Answers, NO_ADDRESS, NOT_SAVED } from './service/answers.ts';
import {
  canRetry,
  type Fault,
  type Reply,
  type ServiceClient,
  sendPicture,
  tellClosed,
} from './service/client.ts';
import { MapError } from './service/errorNumbers.ts';
import type { Browser } from './sharing/browser.ts';
import type { SharingSession } from './sharing/session.ts';
import type { Sharing } from './sharing/sharing.ts';
import { isSettled, type SharingState } from './sharing/sharingState.ts';
import { isOpenElsewhere, readKeptMap, UnstoredMap } from './unstoredMap.ts';

/** How often a save is tried while other users save the same map. */
const ATTEMPTS = 5;
/** Pause before the next try to store a map, in milliseconds. */
const DELAY = 10_000;
/** Pause before the first of these tries: a connection that is just breaking is known to be broken by then. */
const FIRST_DELAY = 1000;
/** How long a save waits for a map that comes back, in milliseconds. */
const TIMEOUT = 10_000;
/** Topics of a map that is drawn as a small picture within some 100 milliseconds. */
const MAX_QUICK = 2000;
/** How many characters of the central topic's text are sent in an address. */
const MAX_MIDDLE = 200;

const REFUSED =
  'The server does not take some of your changes, so this map cannot be saved. Keep all your work in a new map?';

interface MapSaverParts {
  /** Told when a save begins to wait, since a map that was gone is then reopened sooner. */
  readonly activitySignal: ChangeSignal;
  readonly browser: Browser;
  readonly controller: MainController;
  readonly service: ServiceClient;
  readonly answers: Answers;
  readonly navigator: AppNavigator;
  readonly ui: Pick<UiHooks, 'askYesOrNo' | 'onProgressFinishing' | 'onBackendEvent'>;
  readonly settings: Settings;
  readonly sharing: Sharing;
  readonly handover: Pick<Handover, 'idleTime'>;
  /** A small picture of the map as Base64; empty if none can be drawn. */
  drawSmall(map: MindMap): string;
}

const UNREACHED: Fault = { kind: 'failed' };

/** Whether a save can succeed, as far as the page knows. */
const isReached = ({ saving, problem }: SharingState['policy']) =>
  saving !== 'wait' && (problem === false || problem === 'slow');

export class MapSaver {
  /** Set when the map is reopened: resolves when it is in its new room. Saves wait for that. */
  reopening: Promise<unknown> = Promise.resolve();
  /** The page is from before an update: the service takes nothing from it any more. */
  isOutdated = false;

  /** Saves run one after the other: two first ones at once would store the map twice. */
  #saving: Promise<unknown> = Promise.resolve();

  /** The open map, as long as the service has not confirmed that it has it. */
  #unstored: UnstoredMap | undefined;

  /** The key of the map whose save has not succeeded yet. */
  #waitingKey: string | undefined;
  #savingLater: Promise<void> | undefined;

  /** When the user asked to save and close the map, by `performance.now()`; undefined if the last save was to keep it open. */
  #closedAt: number | undefined;

  constructor(private readonly parts: MapSaverParts) {}

  /** The user has asked to save the open map, and the service could not be reached yet. */
  get isSaveWaiting(): boolean {
    return this.#waitingKey !== undefined && this.#waitingKey === this.parts.controller.identity.mapKey;
  }

  /** Stores the open map; `close` then leaves for the list of maps. */
  webSaveMap(close: boolean): Promise<void> {
    this.#closedAt = close ? performance.now() : undefined;
    return this.#inTurn(() => this.#save(close));
  }

  /**
   * Stores a map that was opened from a file, since the page may be closed at any moment. The map still counts as unsaved, and is
   * deleted when the user closes it without saving.
   */
  async storeDraft(map: MindMap): Promise<void> {
    this.#unstoredMap(map).isDraft = true;
    await this.#storeSilently(map);
  }

  /** Opens and stores the new map that an earlier page has left here. False when there is none. */
  async openKeptMap(key: Guid): Promise<boolean> {
    const { browser, controller } = this.parts;
    const record = await readKeptMap(browser, key);
    if (!record) return false;
    const map = controller.loadMap(record, { mapKey: CREATION_ID, mapInstanceId: CREATION_ID });
    // Two tabs under one key would replace each other's work, so each keeps a map of its own.
    this.#unstoredMap(map, (await isOpenElsewhere(browser, key)) ? Guid.create() : key);
    await this.webSaveMap(false);
    return true;
  }

  #unstoredMap(map: MindMap, key = this.parts.navigator.newMapKey): UnstoredMap {
    if (this.#unstored?.map === map) return this.#unstored;
    void this.#unstored?.forget();
    this.#unstored = new UnstoredMap(this.parts.browser, map, key);
    return this.#unstored;
  }

  /** To call when the browser has shown this page again as it was left. */
  async separateNewMap(): Promise<void> {
    const unstored = this.#unstored;
    await unstored?.separate();
    if (unstored && unstored === this.#unstored) await this.#tryAgain(unstored.map, unstored);
  }

  /** Keeps text that is still being typed, since the browser may be closed before the text is on the map. */
  keepTyped(typed: Handover['typed']): void {
    this.#unstored?.keepTyped(typed);
    this.parts.sharing.sessionOf(this.parts.controller.activeMap)?.keepTyped(typed);
  }

  /** Stores a new map in the background, without a progress message. */
  async #storeSilently(map: MindMap): Promise<void> {
    const { answers, controller, sharing } = this.parts;
    const reply = await this.#inTurn(async () => {
      if (map === controller.activeMap && !controller.identity.isStored) return this.#storeNew(map, false);
      return undefined;
    });
    if (!reply || canRetry(reply)) return;
    if (reply.kind === 'done') {
      this.#maybeClose();
      return;
    }
    // The service has answered, so the page must stop telling that there is no connection.
    if (sharing.sessionOf(map)) sharing.leave();
    answers.reportFailure('firstSave', 'creating', reply);
  }

  /** Keeps the map in the browser, and tries to store it again later. */
  async #tryAgain(map: MindMap, unstored: UnstoredMap): Promise<void> {
    const { navigator } = this.parts;
    if (await unstored.write()) navigator.showNewMapAddress(unstored.key, map.name.getValue());
    if (unstored.isWaiting) return;
    unstored.isWaiting = true;
    await delay(DELAY);
    unstored.isWaiting = false;
    await this.#storeSilently(map);
  }

  #inTurn<T>(save: () => Promise<T>): Promise<T> {
    const run = async () => {
      try {
        return await save();
      } catch (error) {
        // `ErrorHook` doesn't show the same error twice in a short time, but the user has to know of each save that failed.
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

  async #saveNew(map: MindMap, close: boolean): Promise<void> {
    const unstored = this.#unstoredMap(map);
    unstored.isDraft = false;
    const reply = await this.#storeNew(map, close);
    // The same warning when the service's disk is full: the page shows that as long as it lasts.
    if (canRetry(reply) && (await unstored.write()))
      this.parts.answers.warn('creating', { noconnection: true, isKept: true });
    else if (this.parts.answers.accept('firstSave', 'creating', reply)) this.#finish('creating', close);
  }

  /** Stores a new map at the service. From then on the page has the address of the stored map. */
  async #storeNew(map: MindMap, close: boolean): Promise<Reply> {
    const { controller, ui, navigator, service, sharing } = this.parts;
    const unstored = this.#unstoredMap(map);
    // Keeps a map from a file in the browser at once. In one that was just created there is nothing to lose yet.
    if (unstored.isDraft) unstored.noteChange();
    // The session records what changes during the request, for other users who open the map then.
    const session = close ? undefined : await sharing.begin(map, () => this.#unstored?.noteChange());
    // The new session doesn't know yet that an earlier try has failed. Until one succeeds, the page goes on telling so.
    if (unstored.fault) session?.sharingState.handle(unstored.fault);
    const noteStored = controller.beginSave(map);
    const text = controller.jsonOf(map);
    const reply = await service.call('firstSave', { close, share: true, attempt: unstored.key }, text);
    if (canRetry(reply)) {
      unstored.fault = reply.reason ? 'lack' : 'break';
      sharing.sessionOf(map)?.sharingState.handle(unstored.fault);
      void this.#tryAgain(map, unstored);
    }
    if (reply.kind !== 'done') return reply;
    const { mapKey, mapInstanceId, name, _room_: room } = reply.record;
    if (typeof mapKey !== 'string' || typeof mapInstanceId !== 'string')
      return { kind: 'failed', isFinal: true, reason: NO_ADDRESS };
    void unstored.forget();
    if (this.#unstored === unstored) this.#unstored = undefined;
    if (unstored.fault) ui.onBackendEvent('onStored', null);
    if (map !== controller.activeMap) {
      // Another map was opened before the answer came, so the service may delete this one.
      tellClosed({ mapKey, mapInstanceId }, true);
      return reply;
    }
    noteStored();
    if (unstored.isDraft) {
      controller.identity.isDraft = true;
      controller.noteUnsavedWork();
    }
    Object.assign(controller.identity, { mapKey, mapInstanceId });
    if (typeof name === 'string') map.name.setValue(name);
    navigator.showMapAddress({ mapKey, mapInstanceId }, map.name.getValue());
    takeMeta(controller.identity, ui, JSON.stringify({ ...reply.record, _room_: undefined }));
    if (session) {
      session.takeOver(text);
      session.enter(room, text);
      session.keepTyped(unstored.typed);
    }
    void service.call('mapCreated', {});
    return reply;
  }

  async #saveAgain(map: MindMap, close: boolean): Promise<void> {
    const { answers, controller, sharing } = this.parts;
    this.#waitingKey = controller.identity.mapKey;
    const fault = await this.#replaceStored(map, close);
    if (!fault) return;
    const isKept = await sharing.sessionOf(map)?.keepUnsent();
    if (isKept) answers.warn('saving', { noconnection: true, isKept });
    else answers.reportFailure('save', 'saving', fault);
    // Only one retry loop runs at a time, since each save sends the whole map.
    this.#savingLater ??= this.#saveLater().finally(() => {
      this.#savingLater = undefined;
    });
  }

  /** Retries the waiting save whenever the service can be reached again. */
  async #saveLater(): Promise<void> {
    const { controller, sharing } = this.parts;
    for (let pause = FIRST_DELAY; this.isSaveWaiting; pause = DELAY) {
      await delay(pause);
      await sharing.sessionOf(controller.activeMap)?.sharingState.until(isReached);
      await this.#inTurn(async () => {
        const map = controller.activeMap;
        if (!map || !this.isSaveWaiting) return;
        await this.#replaceStored(map, false);
        this.#maybeClose();
      });
    }
  }

  /** After a delayed save: closes the map if the user had asked for that and has done nothing since. */
  #maybeClose(): void {
    const { controller, handover, navigator } = this.parts;
    if (this.#closedAt === undefined || this.isSaveWaiting || controller.hasChanges) return;
    if (handover.idleTime >= performance.now() - this.#closedAt) navigator.goTo('userSpace');
  }

  /** Saves the open map over the stored one. Returns a fault if a later try may succeed; the user knows of any other. */
  async #replaceStored(map: MindMap, close: boolean): Promise<Fault | undefined> {
    const { answers, controller, ui, service, sharing } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    await this.reopening;
    const session = sharing.sessionOf(map);
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      if (session && !(await session.prepareSave())) {
        const { saving } = session.sharingState.policy;
        // The map may have to be reopened first. Then that one is saved.
        if (saving === 'wait' && (await this.#waitUntilSettled(session))) {
          await this.#save(close);
          return undefined;
        }
        if (saving !== 'offer') return UNREACHED;
        this.#waitingKey = undefined;
        ui.onProgressFinishing('saving', false);
        void this.#offerNewMap(session);
        return undefined;
      }
      const { room, state } = session?.roomState ?? { room: '', state: '' };
      const query = { mapKey, mapInstanceId, overwrite: false, close, room, state, version };
      const noteStored = controller.beginSave(map);
      const reply = await service.call('save', query, controller.jsonOf(map));
      if (canRetry(reply)) return reply;
      // Another user has just saved changes that this page doesn't have yet.
      if (reply.kind === 'done' && reply.record.again) continue;
      this.#waitingKey = undefined;
      if (!answers.accept('save', 'saving', reply)) return undefined;
      noteStored();
      session?.noteSaved(state);
      this.#finish('saving', close);
      return undefined;
    }
    return UNREACHED;
  }

  /** Waits until it is known what has become of the map. Resolves to false when that takes too long. */
  #waitUntilSettled({ sharingState }: SharingSession): Promise<boolean> {
    // While a save waits, the map is reopened even if the user is writing in a panel.
    this.parts.activitySignal.notifySoon();
    return sharingState.until(isSettled, TIMEOUT);
  }

  /** The room cannot take what was written here, nor anything after it. */
  async #offerNewMap(session: SharingSession): Promise<void> {
    const { controller, ui, sharing } = this.parts;
    if (!(await ui.askYesOrNo(REFUSED))) return;
    sharing.leave();
    controller.identity.mapKey = CREATION_ID;
    controller.noteUnsavedWork();
    await this.webSaveMap(false);
    if (controller.identity.isStored) await session.forgetUnsent();
  }

  /** The save has succeeded: leaves for the list of maps, or ends the progress message. */
  #finish(progress: ProgressKind, close: boolean): void {
    const { ui, navigator } = this.parts;
    ui.onBackendEvent('onStored', null);
    if (close) navigator.goTo('userSpace');
    else ui.onProgressFinishing(progress, false);
  }

  /** Closes the map without saving: discards what was changed since it was opened or saved, and leaves. */
  async closeWithoutSaving(): Promise<void> {
    const { answers, controller, navigator, service, sharing } = this.parts;
    // Waits for a running request, which may be storing the map as a draft.
    await this.#saving.catch(() => {});
    this.#waitingKey = undefined;
    const { mapKey, mapInstanceId, isDraft: draft } = controller.identity;
    if (!controller.activeMap) {
      this.tellClosed();
      navigator.goTo('userSpace');
      return;
    }
    const session = sharing.sessionOf(controller.activeMap);
    const isKept = controller.droppedByDiscard === 'nothing';
    if (session && !isKept && controller.keepsEarlier) {
      await this.#leaveAsOpened(session);
      return;
    }
    if (isKept) {
      // The last picture may show what was undone since.
      this.sendPicture();
      await session?.keepUnsent();
    }
    // The service discards changes only if it is sent the room.
    const room = (!isKept && session?.roomState.room) || '';
    const middle = isKept ? this.#middle : '';
    session?.sharingState.handle('leave');
    const reply = await service.call('discard', { mapKey, mapInstanceId, room, draft, middle });
    if (reply.kind === 'failed') {
      session?.sharingState.handle('stay');
      answers.reportFailure('discard', 'closing', reply);
      return;
    }
    sharing.leave();
    await this.#unstored?.forget();
    if (room) await session?.forgetUnsent();
    navigator.goTo(reply.kind === 'error' && reply.error === MapError.loggedOut ? 'landing' : 'userSpace');
  }

  /** Takes back all that was changed since the map was opened. What earlier visits have left stays unsaved, as it was. */
  async #leaveAsOpened(session: SharingSession): Promise<void> {
    const { answers, navigator } = this.parts;
    const { sharingState } = session;
    const isReached = await session.prepareSave();
    // The service takes nothing from this page any more. The next one that opens the map sends what is taken back here.
    const isTurnedAway = this.isOutdated || sharingState.policy.saving === 'offer';
    if (isTurnedAway) sharingState.handle('leave');
    else if (!isReached) {
      answers.reportFailure('discard', 'closing', UNREACHED);
      return;
    }
    const { stack } = session.map;
    while (!stack.isAtStart) stack.undo();
    await session.prepareSave();
    await session.keepUnsent();
    this.sendPicture();
    navigator.goTo('userSpace');
  }

  /** For a page that may stay open after all. If another window opened the map then, this one might not be able to save. */
  tellClosedUnlessChanged(): void {
    if (!this.parts.controller.hasChanges) this.tellClosed();
  }

  get #isAtService(): boolean {
    const { controller, settings } = this.parts;
    return settings.web && !settings.isAnonymousUser && controller.identity.isStored;
  }

  /** The page is hidden or left: lets the list of maps show what nobody has saved yet. */
  sendPicture(): void {
    const { controller, drawSmall, navigator, settings } = this.parts;
    const map = controller.activeMap;
    if (!map || navigator.hasLeft || isForReading(settings) || !this.#isAtService) return;
    // The next page may be waiting for this one.
    if (map.topics.length > MAX_QUICK || !controller.beginPicture()) return;
    const picture = drawSmall(map);
    if (picture) sendPicture(controller.identity, picture);
  }

  /** An unnamed map is listed by this text, but not by the default one. */
  get #middle(): string {
    const text = this.parts.controller.activeMap?.central?.text;
    return !text || text.isAutomatic() ? '' : text.getValue().slice(0, MAX_MIDDLE);
  }

  /** Tells the service that this window has closed the map. */
  tellClosed(): void {
    const { controller, navigator } = this.parts;
    if (!this.#isAtService) return;
    // The user may have just discarded the text.
    tellClosed(controller.identity, false, navigator.hasLeft ? '' : this.#middle);
  }
}
