/**
 * The open map cannot be shared any more as it was: its room has ended while the page was away, somebody has deleted the
 * map, or the service refuses what was written here. Whatever it is, the work goes on.
 */
import { TimeStuff } from '../../foundation/timers.ts';
import type { PageHooks } from '../../page/hooks.ts';
import type { Handover } from './handover.ts';
import type { MainController } from './mainController.ts';
import { CREATION_ID } from './route.ts';
import type { SavedMaps } from './savedMaps.ts';
import type { Done, Reply, ReplyRecord } from './service/client.ts';
import type { Unsent } from './sharing/leftBehind.ts';
import type { Ending } from './sharing/session.ts';
import type { Sharing } from './sharing/sharing.ts';

const NOT_THERE = 2;
/** So often it is asked whether the hand is free, in milliseconds. */
const GLANCE = 60;

const KEPT_AS_NEW = 'This map is not on the server any more. Your work goes on in a new map.';
const REFUSED =
  'The server does not take some of your changes, so this map cannot be saved. Keep all your work in a new map?';

interface ReturningParts {
  readonly controller: MainController;
  readonly handover: Handover;
  readonly saved: SavedMaps;
  readonly sharing: Sharing;
  readonly frontEnd: Pick<PageHooks, 'askYesOrNo' | 'onBackendEvent'>;
  /** Asks for the stored map; when there is work for it here, also for one that somebody has deleted. */
  load(hasWork: boolean): Promise<Reply>;
  /** Puts the map of the answer in the place of the open one, with these values on top. */
  show(record: ReplyRecord, unsent: Unsent): Promise<unknown>;
  takeUpWork(): Promise<void>;
  /** The map does not open, and nothing would be lost. */
  giveUp(reply: Exclude<Reply, Done>): Promise<void>;
}

export class Returning implements Ending {
  constructor(private readonly parts: ReturningParts) {}

  /** Opens the map anew, under the user's hands. */
  async onGone(unsent: Unsent): Promise<void> {
    const { controller, handover, load, show, takeUpWork, giveUp } = this.parts;
    const hasWork = controller.hasChanges || unsent.size > 0 || handover.isTyping;
    const reply = await load(hasWork);
    // The line asks again.
    if (reply.kind === 'failed') return;
    await this.#handIsFree();
    if (reply.kind === 'done') {
      // All in one turn: no letter can fall between the two maps.
      const goOn = handover.putDown();
      await show(reply.record, unsent);
      goOn();
      await takeUpWork();
    } else if (hasWork && reply.kind === 'error' && reply.error === NOT_THERE) {
      this.#keepAsNew();
      this.parts.frontEnd.onBackendEvent('onMapNews', KEPT_AS_NEW);
    } else await giveUp(reply);
  }

  async #handIsFree(): Promise<void> {
    while (!this.parts.handover.isFree) await TimeStuff.delay(GLANCE);
  }

  async onRefused(): Promise<void> {
    if (await this.parts.frontEnd.askYesOrNo(REFUSED)) this.#keepAsNew();
  }

  /** A save that is under way waits for this, so the new one must not be waited for here. */
  #keepAsNew(): void {
    const { controller, saved, sharing } = this.parts;
    const { activeMap, identity } = controller;
    const session = sharing.sessionOf(activeMap);
    identity.mapKey = CREATION_ID;
    controller.noteUnsavedWork();
    void saved.webSaveMap(false).then(() => {
      if (identity.isStored) session?.forget();
    });
  }
}
