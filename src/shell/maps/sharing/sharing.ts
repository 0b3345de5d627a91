/** Shares the open map with everybody who has it open, as long as the service knows the map. */
import type { ChangeSignal } from '../../../foundation/changeSignal.ts';
import type { MindMap } from '../../../model/live/map.ts';
import type { UserActivity } from '../../../sharing/sharingPorts.ts';
import type { UiHooks } from '../../../ui/hooks.ts';
import type { MapIdentity } from '../identity.ts';
import type { ServiceClient } from '../service/client.ts';
import { type Browser, unsentPrefix } from './browser.ts';
import type { SharingSession } from './session.ts';

export interface SharingParts {
  readonly browser: Browser;
  readonly identity: MapIdentity;
  readonly service: ServiceClient;
  readonly activity: UserActivity;
  /** Told when the user may have finished something, for which changes of others may have waited. */
  readonly activitySignal: ChangeSignal;
  readonly ui: Pick<UiHooks, 'onCollaborators' | 'onBackendEvent'>;
  /** The person of this browser, as the service's pages keep it. */
  readonly person: string;
  /** What the rest of the page reads of the sharing. */
  readonly flags: { global_CollaborationOngoing?: boolean };
  isReading(): boolean;
  /** Others have saved the map with everything that was written here. */
  onAllSaved(map: MindMap): void;
  /** The room of the open map is no more. */
  onRoomGone(session: SharingSession): void;
}

/** The person whom the service has given to this browser. */
export const personInCookie = (cookies: string): string =>
  /(?:^|; *)person=([^.;]+)/.exec(cookies)?.[1] ?? 'somebody';

export class Sharing {
  #code: Promise<typeof import('./session.ts')> | undefined;
  #session: SharingSession | undefined;

  constructor(private readonly parts: SharingParts) {}

  /**
   * Loads the code for sharing, which is large and not needed by many pages. Once it has loaded, no event can come between this
   * call and its result, as it could with a new `import()`.
   */
  loadCode(): Promise<typeof import('./session.ts')> {
    this.#code ??= import('./session.ts').catch((error: unknown) => {
      this.#code = undefined;
      throw error;
    });
    return this.#code;
  }

  /** Whether closed pages of this browser may have left unsent changes of a map. */
  async hasUnsentChanges(mapKey: string): Promise<boolean> {
    const { disk, storage = {} } = this.parts.browser;
    const prefix = unsentPrefix(mapKey);
    const onDisk = (await disk?.read(prefix)) ?? new Map();
    return onDisk.size > 0 || Object.keys(storage).some((name) => name.startsWith(prefix));
  }

  /** The session of a map, or undefined if it is not shared. */
  sessionOf(map: MindMap | null): SharingSession | undefined {
    return map === this.#session?.map ? this.#session : undefined;
  }

  /**
   * Starts to record all changes of the map for others, who may open it later. `onChangeWithoutRoom` is called for each change as
   * long as there is no room.
   */
  async begin(map: MindMap, onChangeWithoutRoom = () => {}): Promise<SharingSession> {
    const { SharingSession } = await this.loadCode();
    this.leave();
    this.#session = new SharingSession(map, { ...this.parts, onChangeWithoutRoom });
    return this.#session;
  }

  /** Another map takes the place of the shared one, or the page goes. */
  leave(): void {
    this.#session?.leave();
    this.#session = undefined;
  }
}
