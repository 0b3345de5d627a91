/**
 * The open map cannot be shared any more as it was: its room has ended while the page was away, somebody has deleted the
 * map, the service refuses what was written here, or the page is from before an update. Whatever it is, the work goes on.
 */
import { CREATION_ID } from './route.ts';
import type { Done, Reply } from './service/client.ts';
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
/** A hand that has done nothing for so long rests, in milliseconds: between two topics it is free as well. */
const REST = 1000;

const REFUSED =
  'The server does not take some of your changes, so this map cannot be saved. Keep all your work in a new map?';

/** The page knows what has become of the map. */
const isSettled = ({ saving }: Life['asks']) => saving !== 'wait';

export class Returning {
  #isSaveWaiting = false;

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
      const hasWork = session.unsent.size > 0 || handover.hasTyped;
      const reply = await this.maps.ask(hasWork, session);
      if (isSettled(life.asks)) return;
      const isDeletedAgain = hasWork && reply.kind === 'error' && reply.error === NOT_THERE;
      if (reply.kind === 'done') await this.#goOn(session, reply);
      else if (reply.kind === 'error' && reply.error === OUTDATED) return this.#reload(session, reply);
      else if (reply.kind !== 'failed' && !isDeletedAgain) return this.maps.turnAway(reply);
      if (await life.until(isSettled, pause)) return;
    }
  }

  /** In the room, if it is there again. */
  async #goOn(session: SharingSession, reply: Done): Promise<void> {
    const { controller, handover, handNotice } = this.parts;
    if (!reply.record._room_) {
      session.life.meet('enter');
      if (session.hasOwnWork) controller.noteUnsavedWork();
      return;
    }
    await handNotice.until(() => handover.isFree(this.#isSaveWaiting));
    if (isSettled(session.life.asks)) return;
    // All in one turn: no letter can fall between the two maps.
    const takeUp = handover.putDown();
    await this.maps.share(reply, session);
    takeUp();
    await this.maps.takeUpWork();
  }

  /** The new page brings along what this one has written. */
  async #reload(session: SharingSession, reply: Exclude<Reply, Done>): Promise<void> {
    const { frontEnd, handover, handNotice } = this.parts;
    frontEnd.onBackendEvent('onWorkingAlone', 'outdated');
    const isBusy = () => handover.isTyping || !handover.isFree(false);
    do await handNotice.until(() => !isBusy());
    while (await handNotice.until(isBusy, REST));
    if (isSettled(session.life.asks)) return;
    if (session.keepUnsent()) await this.maps.turnAway(reply);
    // The browser has no room for it, but a new map has.
    else session.life.meet('refuse');
  }

  /** For a save; false when it takes too long. */
  async hasReturned({ life }: SharingSession): Promise<boolean> {
    this.#isSaveWaiting = true;
    // Then the hand need not be as free.
    this.parts.handNotice.tellSoon();
    const hasReturned = await life.until(isSettled, PATIENCE);
    this.#isSaveWaiting = false;
    return hasReturned;
  }

  /** A save is wanted, but the room cannot take what was written here, nor anything after it. */
  async onRefused(session: SharingSession): Promise<void> {
    const { controller, frontEnd, saved, sharing } = this.parts;
    if (!(await frontEnd.askYesOrNo(REFUSED))) return;
    sharing.leave();
    controller.identity.mapKey = CREATION_ID;
    controller.noteUnsavedWork();
    await saved.webSaveMap(false);
    if (controller.identity.isStored) session.giveUp();
  }
}
