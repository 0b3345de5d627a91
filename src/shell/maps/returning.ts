/**
 * The open map cannot be shared any more as it was: its room has ended while the page was away, somebody has deleted the
 * map, or the service refuses what was written here. Whatever it is, the work goes on.
 */
import { isForReading, type Settings } from '../../foundation/settings.ts';
import { TimeStuff } from '../../foundation/timers.ts';
import type { PageHooks } from '../../page/hooks.ts';
import type { Handover } from './handover.ts';
import type { MainController } from './mainController.ts';
import { CREATION_ID } from './route.ts';
import type { SavedMaps } from './savedMaps.ts';
import type { Done, Reply, ServiceClient } from './service/client.ts';
import type { SharingSession } from './sharing/session.ts';
import type { Ending, Sharing } from './sharing/sharing.ts';

const NOT_THERE = 2;
/** So often it is asked whether the hand is free, in milliseconds. */
const GLANCE = 60;
/** Before the service is asked once more, in milliseconds. */
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 15_000;

const BROUGHT_BACK = 'The server had lost some of the work on this map. It is back now.';
const REFUSED =
  'The server does not take some of your changes, so this map cannot be saved. Keep all your work in a new map?';

interface ReturningParts {
  readonly controller: MainController;
  readonly handover: Handover;
  readonly saved: SavedMaps;
  readonly service: ServiceClient;
  readonly settings: Settings;
  readonly sharing: Sharing;
  readonly frontEnd: Pick<PageHooks, 'askYesOrNo' | 'onBackendEvent'>;
  /** Asks for the stored map; when there is work for it here, also for one that somebody has deleted. */
  load(hasWork: boolean): Promise<Reply>;
  /** Puts the map of the answer in the place of the open one, with the work of this session on top. */
  show(reply: Done, before: SharingSession): Promise<unknown>;
  takeUpWork(): Promise<void>;
  /** The map does not open, and nothing would be lost. */
  giveUp(reply: Exclude<Reply, Done>): Promise<void>;
}

export class Returning implements Ending {
  constructor(private readonly parts: ReturningParts) {}

  /** Asks until it is known what has become of the map. */
  async onGone(session: SharingSession): Promise<void> {
    const { controller, handover, load } = this.parts;
    for (let pause = FIRST_PAUSE; session.life.state === 'gone'; pause = Math.min(2 * pause, LONGEST_PAUSE)) {
      const hasWork = controller.hasChanges || session.unsent.size > 0 || handover.isTyping;
      const reply = await load(hasWork);
      if (session.life.state !== 'gone') return;
      if (reply.kind === 'done') await this.#comeBack(session, reply);
      else if (reply.kind !== 'failed' && !(await this.#putBack(session, reply, hasWork))) {
        return this.parts.giveUp(reply);
      }
      await TimeStuff.delay(pause);
    }
  }

  /** Whoever has the only copy of a map brings it back. One that somebody has deleted goes, unless there is work on it here. */
  async #putBack(session: SharingSession, reply: Exclude<Reply, Done>, hasWork: boolean): Promise<boolean> {
    const isLost = reply.kind === 'error' && reply.error === NOT_THERE;
    const isWanted = hasWork || (isLost && reply.record.isDeleted !== true);
    if (!isLost || !isWanted || isForReading(this.parts.settings)) return false;
    await this.#beginAgain(session, reply);
    return true;
  }

  async #comeBack(session: SharingSession, reply: Done): Promise<void> {
    const { controller, frontEnd } = this.parts;
    const { way, isWorkLost } = session.prepareWayBack(reply.record._room_);
    const tell = () => isWorkLost && frontEnd.onBackendEvent('onMapNews', BROUGHT_BACK);
    if (way === 'openAnew') await this.#openAnew(session, reply, tell);
    else if (way === 'stay' || (await this.#beginAgain(session, reply))) {
      session.life.meet('enter');
      if (session.hasOwnWork) controller.noteUnsavedWork();
      tell();
    }
  }

  /** Not when somebody was faster, or the service cannot do it yet. */
  async #beginAgain(session: SharingSession, { record }: Pick<Done, 'record'>): Promise<boolean> {
    const { controller, service } = this.parts;
    const { mapKey } = controller.identity;
    const reply = await service.call('beginAgain', { mapKey }, await session.comeback(record._room_));
    return reply.kind === 'done' && !reply.record.again;
  }

  /** `tell` comes first: texts that have given way to those of others are more urgent. */
  async #openAnew(session: SharingSession, reply: Done, tell: () => void): Promise<void> {
    const { handover, show, takeUpWork } = this.parts;
    await this.#handIsFree();
    if (session.life.state !== 'gone') return;
    tell();
    // All in one turn: no letter can fall between the two maps.
    const goOn = handover.putDown();
    await show(reply, session);
    goOn();
    await takeUpWork();
  }

  async #handIsFree(): Promise<void> {
    const { handover, sharing } = this.parts;
    while (!handover.isFree(sharing.isSaveWaiting)) await TimeStuff.delay(GLANCE);
  }

  async onRefused(): Promise<void> {
    if (await this.parts.frontEnd.askYesOrNo(REFUSED)) this.#keepAsNew();
  }

  /** A save that is under way may wait for this, and goes on with the new map. So the next one must not be waited for here. */
  #keepAsNew(): void {
    const { controller, saved, sharing } = this.parts;
    const { activeMap, identity } = controller;
    const session = sharing.sessionOf(activeMap);
    identity.mapKey = CREATION_ID;
    controller.noteUnsavedWork();
    session?.life.meet('leave');
    void saved.webSaveMap(false).then(() => {
      if (identity.isStored) session?.life.meet('giveUp');
    });
  }
}
