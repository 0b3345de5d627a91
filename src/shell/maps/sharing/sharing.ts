/** Shares the open map with everybody who has it open, as long as the service knows the map. */
import type { Notice } from '../../../foundation/notice.ts';
import type { Hand } from '../../../history/sharing/thisPage.ts';
import type { PMapDocument } from '../../../model/live/map.ts';
import type { PageHooks } from '../../../page/hooks.ts';
import type { MapIdentity } from '../identity.ts';
import type { Returning } from '../returning.ts';
import type { ServiceClient } from '../service/client.ts';
import { type Browser, startOfUnsent } from './browser.ts';
import type { SharingSession } from './session.ts';

export interface SharingParts {
  readonly browser: Browser;
  readonly identity: MapIdentity;
  readonly service: ServiceClient;
  readonly hand: Hand;
  /** What others do may have waited for the hand. */
  readonly handNotice: Notice;
  readonly frontEnd: Pick<PageHooks, 'onCollaborators' | 'onBackendEvent'>;
  /** The person of this browser, as the service's pages keep it. */
  readonly person: string;
  /** What the rest of the page reads of the sharing. */
  readonly flags: { global_CollaborationOngoing?: boolean };
  isReading(): boolean;
  /** Others have saved the map with everything that was written here. */
  onAllSaved(map: PMapDocument): void;
}

/** The person whom the service has given to this browser. */
export const personInCookie = (cookies: string): string =>
  /(?:^|; *)person=([^.;]+)/.exec(cookies)?.[1] ?? 'somebody';

export class Sharing {
  #engine: Promise<typeof import('./session.ts')> | undefined;
  #session: SharingSession | undefined;
  /** What follows when the sharing of the open map cannot go on. */
  returning: Returning | undefined;

  constructor(private readonly parts: SharingParts) {}

  /**
   * The engine is large, and many pages never need it. Once it is there, nothing else happens while one waits for it: a
   * browser's own import lets keys in between.
   */
  ready(): Promise<typeof import('./session.ts')> {
    this.#engine ??= import('./session.ts').catch((error: unknown) => {
      this.#engine = undefined;
      throw error;
    });
    return this.#engine;
  }

  /** Whether pages of this browser that are gone may have left something for a map. */
  async isWorkLeft(mapKey: string): Promise<boolean> {
    const { disk, storage = {} } = this.parts.browser;
    const start = startOfUnsent(mapKey);
    const onDisk = (await disk?.read(start)) ?? new Map();
    return onDisk.size > 0 || Object.keys(storage).some((name) => name.startsWith(start));
  }

  /** The one in which a map is shared, if it is. */
  sessionOf(map: PMapDocument | null): SharingSession | undefined {
    return map === this.#session?.map ? this.#session : undefined;
  }

  /**
   * From now on everything that is done to the map is noted for others, who may come later; `onUnknown` hears of it as long
   * as no room is known that could take it.
   */
  async begin(map: PMapDocument, onUnknown = () => {}): Promise<SharingSession> {
    const { SharingSession } = await this.ready();
    this.leave();
    const session: SharingSession = new SharingSession(map, {
      ...this.parts,
      onUnknown,
      onGone: () => void this.returning?.onGone(session),
    });
    this.#session = session;
    return session;
  }

  /** Another map takes the place of the shared one, or the page goes. */
  leave(): void {
    this.#session?.leave();
    this.#session = undefined;
  }
}
