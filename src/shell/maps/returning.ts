/**
 * The open map cannot be shared any more as it was: its room has ended while the page was away, somebody has deleted the
 * map, the service refuses what was written here, or the page is from before an update. Whatever it is, the work goes on.
 */
import { isForReading } from '../../foundation/settings.ts';
import { TimeStuff } from '../../foundation/timers.ts';
import type { InHand } from './handover.ts';
import { leaveForNextPage } from './nextPage.ts';
import { fallSilent, type PageOver } from './pageOver.ts';
import { CREATION_ID } from './route.ts';
import type { Done } from './service/client.ts';
import type { Life } from './sharing/life.ts';
import type { SharingSession } from './sharing/session.ts';
import type { WebMaps, WebMapsParts } from './webMaps.ts';

const NOT_THERE = 2;
/** Before the service is asked once more, in milliseconds. */
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 15_000;
/** How long a save waits for a map that comes back, in milliseconds. */
const PATIENCE = 10_000;
/** The page is from before an update, and would misread what others change now. */
const OUTDATED = 4;
/** How long hands have to rest before the page reloads under them, in milliseconds. Who writes, pauses to think as well. */
const REST = { whileSaving: 1000, onMap: 3000, whileWriting: 10_000 };
/** Before looking at them again. */
const MOMENT = 200;

const REFUSED =
  'The server does not take some of your changes, so this map cannot be saved. Keep all your work in a new map?';

/** The page knows what has become of the map. */
const isSettled = ({ saving }: Life['asks']) => saving !== 'wait';

export class Returning {
  /** Until it is over, the open map has no room yet. */
  reopening: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly parts: WebMapsParts,
    private readonly maps: WebMaps,
  ) {}

  /** Asks until it is known what has become of the map. */
  async onGone(session: SharingSession): Promise<void> {
    const { frontEnd, handover } = this.parts;
    const { life } = session;
    for (let pause = FIRST_PAUSE; ; pause = Math.min(2 * pause, LONGEST_PAUSE)) {
      frontEnd.onBackendEvent('doHandIn', null);
      // Whatever the service has got was deleted by somebody who could see it.
      const hasWork = session.unsent.size > 0 || handover.typed !== undefined;
      const reply = await this.maps.ask(hasWork, session);
      if (isSettled(life.asks)) return;
      const isDeletedAgain = hasWork && reply.kind === 'error' && reply.error === NOT_THERE;
      if (reply.kind === 'done') await this.#goOn(session, reply);
      else if (reply.kind === 'error' && reply.error === OUTDATED) return this.#reload(session);
      else if (reply.kind !== 'failed' && !isDeletedAgain) return this.maps.turnAway(reply);
      if (await life.until(isSettled, pause)) return;
    }
  }

  /** In the room, if it is there again. */
  async #goOn(session: SharingSession, reply: Done): Promise<void> {
    const { controller, handover, handNotice, saved } = this.parts;
    if (!reply.record._room_) {
      session.life.meet('enter');
      if (session.hasOwnWork) controller.noteUnsavedWork();
      return;
    }
    await handNotice.until(() => handover.isFree(saved.isSaveWaiting));
    if (isSettled(session.life.asks)) return;
    // All in one turn: no letter can fall between the two maps.
    const inHand = handover.putDown();
    this.reopening = this.maps.share(reply, session);
    await this.reopening;
    handover.takeUp(inHand);
    await this.maps.takeUpWork();
  }

  /** The new page brings along what this one has written, and the hands go on there. */
  async #reload(session: SharingSession): Promise<void> {
    const { controller, frontEnd } = this.parts;
    const { mapKey } = controller.identity;
    frontEnd.onBackendEvent('onWorkingAlone', 'outdated');
    const next = await this.#loadNext(mapKey);
    for (; !isSettled(session.life.asks); await TimeStuff.delay(MOMENT)) {
      if (!this.#areHandsResting()) continue;
      const address = await this.#nextAddress(mapKey);
      if (!address) continue;
      frontEnd.onBackendEvent('doHandIn', null);
      // Where the browser has no room for what was written, a new map has.
      if (!(await session.keepUnsent())) session.life.meet('refuse');
      // Somebody may have gone on meanwhile.
      if (isSettled(session.life.asks) || !this.#areHandsResting()) continue;
      if (next) return this.#handOver(session, next, address);
      await this.#goTo(address);
    }
    next?.remove();
  }

  /** Nothing as long as the service cannot be reached. */
  async #nextAddress(mapKey: string): Promise<string | undefined> {
    const { service, settings } = this.parts;
    const reply = await service.call('forceOpen', { mapKey, readOnly: isForReading(settings) });
    return reply.kind === 'done' ? String(reply.record.result) : undefined;
  }

  /** It comes before the hands rest, so that it can take over at once when they do. */
  async #loadNext(mapKey: string): Promise<PageOver | undefined> {
    const address = await this.#nextAddress(mapKey);
    return address ? this.parts.loadPageOver(address) : undefined;
  }

  #leaveInHand(inHand: InHand | undefined, mayLackKeys = false): void {
    const { controller, saved } = this.parts;
    const { mapKey } = controller.identity;
    leaveForNextPage({ mapKey, inHand, mayLackKeys, isSaveWaiting: saved.isSaveWaiting });
  }

  /** To the page that stands over this one. The keyboard passes before anything is waited for, so no key falls between the two. */
  async #handOver(session: SharingSession, next: PageOver, address: string): Promise<void> {
    const { handover, navigator, sharing } = this.parts;
    // This page looks as before until the other one shows.
    this.#leaveInHand(handover.settle());
    next.takeKeyboard();
    navigator.giveWindowTo(address);
    fallSilent();
    await session.keepUnsent();
    sharing.leave();
    next.begin();
  }

  /** Nobody is looking: the window itself goes to the page that has stood in a frame until now. */
  async leaveFrame(): Promise<void> {
    const { controller, frontEnd, handover, page, sharing } = this.parts;
    const session = sharing.sessionOf(controller.activeMap);
    if (!session || !handover.isFree(true)) return;
    frontEnd.onBackendEvent('doHandIn', null);
    if (!(await session.keepUnsent())) return;
    await this.#goTo(page.location.href);
  }

  /** Whoever goes on before the next page is there does so on this one, until the next pause. */
  #goTo(address: string): Promise<void> {
    const { handover, navigator } = this.parts;
    const inHand = handover.putDown();
    this.#leaveInHand(inHand, true);
    navigator.goToAddress(address);
    return new Promise((resolve) => {
      handover.whenTouched(() => {
        navigator.stay();
        handover.takeUp(inHand);
        resolve();
      });
    });
  }

  #areHandsResting(): boolean {
    const { handover, saved } = this.parts;
    const isWriting = handover.isTyping || !handover.isFree(false);
    const whenFree = isWriting ? REST.whileWriting : REST.onMap;
    return handover.isFree(true) && handover.restingFor > (saved.isSaveWaiting ? REST.whileSaving : whenFree);
  }

  /** For a save; false when it takes too long. */
  hasReturned({ life }: SharingSession): Promise<boolean> {
    // The hand need not be as free then.
    this.parts.handNotice.tellSoon();
    return life.until(isSettled, PATIENCE);
  }

  /** A save is wanted, but the room cannot take what was written here, nor anything after it. */
  async onRefused(session: SharingSession): Promise<void> {
    const { controller, frontEnd, saved, sharing } = this.parts;
    if (!(await frontEnd.askYesOrNo(REFUSED))) return;
    sharing.leave();
    controller.identity.mapKey = CREATION_ID;
    controller.noteUnsavedWork();
    await saved.webSaveMap(false);
    if (controller.identity.isStored) await session.giveUp();
  }
}
