/** Shares the open map with everybody who has it open, as long as the service knows the map. */
import { personColors } from '../../../foundation/personColor.ts';
import { TimeStuff } from '../../../foundation/timers.ts';
import { LateChannel } from '../../../history/channel.ts';
import type { Hand } from '../../../history/sharing/sharedMap.ts';
import type { PMapDocument } from '../../../model/live/map.ts';
import type { PageHooks } from '../../../page/hooks.ts';
import type { MapIdentity } from '../identity.ts';
import type { ServiceClient } from '../service/client.ts';
import type { Ending, RoomNews, SharingSession } from './session.ts';

interface SharingParts {
  readonly identity: MapIdentity;
  readonly service: ServiceClient;
  readonly hand: Hand;
  readonly frontEnd: Pick<PageHooks, 'onCollaborators' | 'onBackendEvent'>;
  /** The person of this browser, as the service's pages keep it. */
  readonly person: string;
  /** What the rest of the page reads of the sharing. */
  readonly flags: { global_CollaborationOngoing?: boolean };
  isReading(): boolean;
}

/** How long a save waits for a map that is being opened anew, in milliseconds. */
const PATIENCE = 10_000;

const GIVEN_WAY = 'Somebody else has changed the same text as you, and theirs stays. You had written:';

/** The person whom the service has given to this browser. */
export const personInCookie = (cookies: string): string =>
  /(?:^|; *)person=([^.;]+)/.exec(cookies)?.[1] ?? 'somebody';

function readNews(news: unknown): RoomNews | undefined {
  if (typeof news !== 'object' || news === null) return undefined;
  const { id, values, saved, now } = news as Partial<Record<keyof RoomNews, unknown>>;
  if (typeof id !== 'string' || typeof values !== 'string' || typeof saved !== 'string') return undefined;
  return { id, values, saved, now: typeof now === 'number' ? now : Date.now() };
}

export class Sharing {
  /** A map's history knows its channel from the first moment. */
  readonly #channels = new WeakMap<PMapDocument, LateChannel>();
  #engine: Promise<typeof import('./session.ts')> | undefined;
  #session: SharingSession | undefined;
  #map: PMapDocument | undefined;
  /** What follows when the sharing of the open map cannot go on. */
  ending: Ending = { onGone: async () => {}, onRefused: () => {} };
  /** Under way while the map is being opened anew. A line tells of its end again and again until then. */
  #return: Promise<void> | undefined;

  constructor(private readonly parts: SharingParts) {}

  channelFor(map: PMapDocument): LateChannel {
    const channel = this.#channels.get(map) ?? new LateChannel();
    this.#channels.set(map, channel);
    return channel;
  }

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

  /** The one in which a map is shared, if it is. */
  sessionOf(map: PMapDocument | null): SharingSession | undefined {
    return map === this.#map ? this.#session : undefined;
  }

  get names(): string[] | null {
    return this.#session?.names ?? null;
  }

  /** From now on everything that is done to the map is noted for others, who may come later. */
  async begin(map: PMapDocument): Promise<SharingSession> {
    const { SharingSession } = await this.ready();
    this.leave();
    const { identity, service, hand, frontEnd, person, isReading } = this.parts;
    const session: SharingSession = new SharingSession({
      map,
      service,
      hand,
      channel: this.channelFor(map),
      page: `${person} ${Math.random().toString(36).slice(2, 10)}`,
      name: () => identity.user.name,
      readOnly: isReading(),
      onCompany: () => this.#tell(session),
      onAlone: (isAlone) => frontEnd.onBackendEvent('onWorkingAlone', isAlone),
      onGone: (unsent) => {
        this.#return ??= this.ending.onGone(unsent).finally(() => {
          this.#return = undefined;
        });
        return this.#return;
      },
      // A question would take the next letters for its answer: it waits for a save.
      onRefused: () => frontEnd.onBackendEvent('onWorkingAlone', 'refused'),
      onGivenWay: (texts) =>
        frontEnd.onBackendEvent('onMapNews', `${GIVEN_WAY} ${texts.map((text) => `“${text}”`).join(', ')}`),
    });
    this.#session = session;
    this.#map = map;
    return session;
  }

  /** Waits for a map that is being opened anew; false when none is, or it takes too long. */
  async returned(): Promise<boolean> {
    if (!this.#return) return false;
    await Promise.race([this.#return, TimeStuff.delay(PATIENCE)]);
    return this.#return === undefined;
  }

  /** Lets the map's session into the room that the service has named in an answer. */
  enter(session: SharingSession, news: unknown): void {
    const room = readNews(news);
    if (room) session.enter(this.parts.identity.mapKey, room);
    else this.leave();
  }

  #tell(session: SharingSession): void {
    if (session !== this.#session) return;
    const { flags, identity, frontEnd } = this.parts;
    flags.global_CollaborationOngoing = session.isOngoing;
    const { user } = identity;
    identity.user = {
      ...user,
      color: personColors(session.names ?? [user.name]).get(user.name) ?? user.color,
    };
    frontEnd.onCollaborators(session.names);
  }

  /** Another map takes the place of the shared one, or the page goes. Work that is given up is forgotten here, too. */
  leave(isGivenUp = false): void {
    if (!this.#session) return;
    this.#session.leave();
    if (isGivenUp) this.#session.forget();
    this.#session = undefined;
    this.#map = undefined;
    this.parts.flags.global_CollaborationOngoing = false;
    this.parts.frontEnd.onCollaborators(null);
    this.parts.frontEnd.onBackendEvent('onWorkingAlone', false);
  }
}
