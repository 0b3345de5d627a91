/**
 * The open map cannot be shared any more as it was: its room has ended while the page was away, somebody has deleted the
 * map, the service refuses what was written here, or the page is from before an update. In each case, the user can go on working.
 */
import type { ChangeSignal } from '../../foundation/changeSignal.ts';
import { isForReading, type Settings } from '../../foundation/settings.ts';
import { delay } from '../../foundation/timers.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import type { EditingState, Handover } from './handover.ts';
import type { MainController } from './mainController.ts';
import type { MapSaver } from './mapSaver.ts';
import type { AppNavigator, PageWindow } from './navigator.ts';
import { storeForNextPage } from './nextPage.ts';
import { type PageInFrame, stopRequests } from './pageInFrame.ts';
import type { Done, ServiceClient } from './service/client.ts';
import { MapError } from './service/errorNumbers.ts';
import type { SharingSession } from './sharing/session.ts';
import type { Sharing } from './sharing/sharing.ts';
import { isSettled } from './sharing/sharingState.ts';
import type { WebMaps } from './webMaps.ts';

/** Before the service is asked once more, in milliseconds. */
const FIRST_DELAY = 1000;
const MAX_DELAY = 15_000;
/** How long the user must have done nothing before the page reloads, in milliseconds. Writers also pause to think. */
const REST = { whileSaving: 1000, onMap: 3000, whileWriting: 10_000 };
/** How often that is checked, in milliseconds. */
const MOMENT = 200;

interface ReopenerParts {
  readonly activitySignal: ChangeSignal;
  readonly controller: MainController;
  readonly ui: Pick<UiHooks, 'onBackendEvent'>;
  readonly handover: Handover;
  readonly mapSaver: MapSaver;
  readonly navigator: AppNavigator;
  readonly page: PageWindow;
  readonly service: ServiceClient;
  readonly settings: Settings;
  readonly sharing: Sharing;
  readonly webMaps: WebMaps;
  /** See `pageInFrame.ts`. */
  loadPageInFrame(address: string): Promise<PageInFrame | undefined>;
}

export class Reopener {
  constructor(private readonly parts: ReopenerParts) {}

  /** The map's room is gone: asks the service until it is known what has become of the map. */
  async onRoomGone(session: SharingSession): Promise<void> {
    const { ui, handover, webMaps } = this.parts;
    const { sharingState } = session;
    for (let pause = FIRST_DELAY; ; pause = Math.min(2 * pause, MAX_DELAY)) {
      ui.onBackendEvent('doHandIn', null);
      // Only work that the service doesn't have counts: whoever has deleted the map could see all the rest.
      const hasWork = session.unsent.size > 0 || handover.typed !== undefined;
      const reply = await webMaps.requestMap(hasWork, session);
      if (isSettled(sharingState.policy)) return;
      const isDeletedAgain = hasWork && reply.kind === 'error' && reply.error === MapError.notThere;
      if (reply.kind === 'done') await this.#continueWith(session, reply);
      else if (reply.kind === 'error' && reply.error === MapError.outdated) return this.#reload(session);
      else if (reply.kind !== 'failed' && !isDeletedAgain) return webMaps.handleFailedLoad(reply);
      if (await sharingState.until(isSettled, pause)) return;
    }
  }

  /** Enters the old room if the service has restored it; otherwise reopens the map in its new room. */
  async #continueWith(session: SharingSession, reply: Done): Promise<void> {
    const { controller, handover, activitySignal, mapSaver, webMaps } = this.parts;
    if (!reply.record._room_) {
      session.sharingState.handle('enter');
      if (session.hasOwnWork) controller.noteUnsavedWork();
      return;
    }
    await activitySignal.waitUntil(() => handover.canReload(mapSaver.isSaveWaiting));
    if (isSettled(session.sharingState.policy)) return;
    // No event can come between `suspend` and `resume`, as all awaited promises resolve at once: so no letter is lost.
    const editing = handover.suspend();
    mapSaver.reopening = webMaps.openShared(reply, session);
    await mapSaver.reopening;
    handover.resume(editing);
    await webMaps.recoverUnsent();
  }

  /** Goes to the new version of the page when the user pauses. It takes over unsent changes, and the user goes on there. */
  async #reload(session: SharingSession): Promise<void> {
    const { controller, ui, mapSaver } = this.parts;
    mapSaver.isOutdated = true;
    const { mapKey } = controller.identity;
    ui.onBackendEvent('onWorkingAlone', 'outdated');
    const next = await this.#loadNext(mapKey);
    for (; !isSettled(session.sharingState.policy); await delay(MOMENT)) {
      if (!this.#isUserIdle()) continue;
      const address = await this.#nextAddress(mapKey);
      if (!address) continue;
      ui.onBackendEvent('doHandIn', null);
      // If the browser cannot keep the unsent changes, the user can save them in a new map: see `MapSaver`.
      if (!(await session.keepUnsent())) session.sharingState.handle('refuse');
      // The user may have gone on meanwhile.
      if (isSettled(session.sharingState.policy) || !this.#isUserIdle()) continue;
      if (next) return this.#handOver(session, next, address);
      await this.#goTo(address);
    }
    next?.remove();
  }

  /** Resolves to undefined when the service cannot be reached. */
  async #nextAddress(mapKey: string): Promise<string | undefined> {
    const { service, settings } = this.parts;
    const reply = await service.call('forceOpen', { mapKey, readOnly: isForReading(settings) });
    return reply.kind === 'done' ? String(reply.record.result) : undefined;
  }

  /** Loads the new page before the user pauses, so that it can take over at once then. */
  async #loadNext(mapKey: string): Promise<PageInFrame | undefined> {
    const address = await this.#nextAddress(mapKey);
    return address ? this.parts.loadPageInFrame(address) : undefined;
  }

  #storeForNextPage(editing: EditingState | undefined, mayLackKeys = false): void {
    const { controller, mapSaver } = this.parts;
    const { mapKey } = controller.identity;
    storeForNextPage({ mapKey, inHand: editing, mayLackKeys, isSaveWaiting: mapSaver.isSaveWaiting });
  }

  /** Hands over to the new page in the frame. It gets the focus before anything is awaited, so that no key is lost. */
  async #handOver(session: SharingSession, next: PageInFrame, address: string): Promise<void> {
    const { handover, navigator, sharing } = this.parts;
    // `commitText` leaves this page as it looks, since it is seen until the new one shows.
    this.#storeForNextPage(handover.commitText());
    next.takeKeyboard();
    navigator.giveWindowTo(address);
    stopRequests();
    await session.keepUnsent();
    sharing.leave();
    next.begin();
  }

  /** While the window is hidden: loads this page, which is in a frame until now, in the window itself. */
  async replaceOuterPage(): Promise<void> {
    const { controller, ui, handover, page, sharing } = this.parts;
    const session = sharing.sessionOf(controller.activeMap);
    if (!session || !handover.canReload(true)) return;
    ui.onBackendEvent('doHandIn', null);
    if (!(await session.keepUnsent())) return;
    await this.#goTo(page.location.href);
  }

  /** Goes to the address. Resolves only if the user goes on before the new page has loaded: then this page stays. */
  #goTo(address: string): Promise<void> {
    const { handover, navigator } = this.parts;
    const editing = handover.suspend();
    this.#storeForNextPage(editing, true);
    navigator.goToAddress(address);
    return new Promise((resolve) => {
      handover.onNextInput(() => {
        navigator.cancelLeaving();
        handover.resume(editing);
        resolve();
      });
    });
  }

  #isUserIdle(): boolean {
    const { handover, mapSaver } = this.parts;
    const isWriting = handover.isTyping || !handover.canReload(false);
    const whenFree = isWriting ? REST.whileWriting : REST.onMap;
    return (
      handover.canReload(true) && handover.idleTime > (mapSaver.isSaveWaiting ? REST.whileSaving : whenFree)
    );
  }
}
