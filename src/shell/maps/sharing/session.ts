/**
 * The time that one page spends with a shared map. It is loaded with the first map that the page opens from the
 * service, or stores there.
 */
import { fromBase64, toBase64 } from 'lib0/buffer';
import { decodeStateVector } from 'yjs';
import { personColor } from '../../../foundation/personColor.ts';
import { TimeStuff } from '../../../foundation/timers.ts';
import { type LateChannel, notShared } from '../../../history/channel.ts';
import type { Replaced } from '../../../history/sharing/replaced.ts';
import { SharedDocument, writersOf } from '../../../history/sharing/sharedDocument.ts';
import { type Hand, SharedMap } from '../../../history/sharing/sharedMap.ts';
import type { PMapDocument } from '../../../model/live/map.ts';
import { mapSchema } from '../../../model/records/mapDocument.ts';
import { fromJsonText } from '../../../model/records/schema.ts';
import type { ServiceClient } from '../service/client.ts';
import { Company } from './company.ts';
import { Exchange } from './exchange.ts';
import { LeftBehind, type Unsent } from './leftBehind.ts';

export { isWorkLeft } from './leftBehind.ts';

/** What the service tells of a room. */
export interface RoomNews {
  readonly id: string;
  /** All values, and what of them the stored map holds; both in Base64. */
  readonly values: string;
  readonly saved: string;
  /** The service's clock, in milliseconds since 1970. */
  readonly now: number;
}

/** What has become of the sharing, when it cannot go on. */
export interface Ending {
  /** The room is no more; these values have not reached it. */
  onGone(unsent: Unsent): Promise<void>;
  /** A save is wanted, but the room cannot take what was written here, nor anything after it. */
  onRefused(): void;
}

interface SessionParts extends Pick<Ending, 'onGone'> {
  readonly map: PMapDocument;
  readonly channel: LateChannel;
  readonly hand: Hand;
  readonly service: ServiceClient;
  /** Signs what this page changes: the person, a space, and a word for the page. */
  readonly page: string;
  /** Whom the page belongs to. */
  name(): string;
  /** Follows the others, and tells them nothing. */
  readonly readOnly: boolean;
  /** Who is there, or whether others have changed the map, may be different now. */
  onCompany(): void;
  /** The line is broken, or back. */
  onAlone(isAlone: boolean): void;
  /** The room cannot take what was written here. */
  onRefused(): void;
  /** These texts were written here, and those of others stay. */
  onGivenWay(texts: readonly string[]): void;
}

/** By its answer to a call. */
const REFUSED = 2;

/** While something is dragged, the changes of others ask so often whether they may show; in milliseconds. */
const GLANCE = 60;

export class SharingSession {
  readonly #document = new SharedDocument(() => this.parts.map.longEdit.finish());
  readonly #company: Company;
  readonly #sharedMap: SharedMap;
  #exchange: Exchange | undefined;
  #leftBehind: LeftBehind | undefined;
  #room = '';
  /** How far the service's clock is ahead. By that one everybody signs: nobody takes values from the future. */
  #ahead = 0;
  #glance: ReturnType<typeof setTimeout> | undefined;
  /** Others have changed the map since it was saved. */
  #isChanged = false;
  /** How much of the values the stored map holds. */
  #saved: ReadonlyMap<number, number> = new Map();

  constructor(private readonly parts: SessionParts) {
    const { map, hand, channel, page } = parts;
    this.#company = new Company(
      this.#document.doc,
      { page, name: '' },
      {
        onMe: (states) => this.#exchange?.tellOfMe(states),
        onOthers: () => this.#meetOthers(),
      },
    );
    const session = this;
    const others = {
      page,
      readOnly: parts.readOnly,
      now: () => Date.now() + this.#ahead,
      /** Whoever is alone knows who changes what. */
      get isOngoing() {
        return session.#others.length > 0;
      },
      send: (values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>) =>
        this.#write(values, replaced),
      whoIs: (other: string) => this.#userOn(other),
      onGivenWay: parts.onGivenWay,
    };
    this.#sharedMap = new SharedMap(map, others, hand);
    channel.lead(this.#sharedMap);
    this.#document.onArrival((values, outdone) => {
      this.#isChanged = true;
      this.#shared.receive(values, outdone);
      this.#showWaiting();
      parts.onCompany();
    });
  }

  /** What is still being changed here belongs to it before others are heard or told. */
  get #shared(): SharedMap {
    this.parts.map.longEdit.finish();
    return this.#sharedMap;
  }

  /** Others are in the map, or have changed it since it was saved. */
  get isOngoing(): boolean {
    return this.#isChanged || this.#others.length > 0;
  }

  get #others() {
    return this.#exchange?.isOpen ? this.#company.others : [];
  }

  /** Everybody who is there, once and in order; none when one is alone. */
  get names(): string[] | null {
    const names = [this.parts.name(), ...this.#others.map(({ name }) => name)];
    return names.length > 1 ? [...new Set(names)].sort() : null;
  }

  #userOn(page: string) {
    const person = this.#others.find((other) => other.page === page);
    return person && { name: person.name, color: personColor(person.name) };
  }

  /** Enters a room, and takes over all that has been changed there. */
  enter(mapKey: string, { id, values, saved, now }: RoomNews): void {
    const { map, page, readOnly, service, onAlone, onCompany, onGone, onRefused } = this.parts;
    this.#room = id;
    this.#ahead = now - Date.now();
    this.#document.take(fromBase64(values));
    this.#knowSaved(saved);
    const query = new URLSearchParams({ page, ...(readOnly && { read: 'true' }) });
    const address = new URL(`/Editor/Share/${mapKey}/${id}?${query}`, location.href);
    address.protocol = address.protocol.replace('http', 'ws');
    const exchange = new Exchange({
      address: address.href,
      document: this.#document,
      readOnly,
      async call(messages) {
        const body = messages.map(toBase64).join(' ');
        const reply = await service.call('exchange', { mapKey, room: id, page }, body);
        if (reply.kind === 'error') return reply.error === REFUSED ? 'refused' : 'gone';
        const heard = reply.kind === 'done' ? reply.record.messages : undefined;
        return Array.isArray(heard) ? heard.map((message) => fromBase64(String(message))) : undefined;
      },
      onLine: (isOpen) => {
        if (isOpen) {
          this.#company.introduce({ name: this.parts.name() });
          // Another window of this browser may have closed meanwhile. Only locks tell which ones are still there.
          if (globalThis.navigator?.locks) void this.#takeUpMore(exchange);
        } else this.#company.forgetOthers();
        onAlone(!isOpen);
        onCompany();
      },
      isBusy: () => map.longEdit.isUnderWay || this.#document.isWriting,
      onAsk: () => this.#shared.ask(),
      onUnsent: () => this.#leftBehind?.change(),
      onPeople: (states) => this.#company.hear(states),
      onGone: () => void onGone(exchange.unsent),
      onRefused,
    });
    this.#exchange = exchange;
    if (!readOnly) this.#leftBehind = new LeftBehind(mapKey, page, exchange.unsent);
  }

  /** What was written there may be on topics that this page does not know yet. */
  async #takeUpMore(exchange: Exchange): Promise<void> {
    if (await exchange.catchUp()) await this.takeUpWork();
  }

  /** Brings along what earlier pages of this browser could not send. */
  async takeUpWork(): Promise<void> {
    while (this.parts.hand.isBusy()) await TimeStuff.delay(GLANCE);
    await this.#leftBehind?.takeUp((unsent) => this.#shared.takeUp(unsent));
  }

  /** Others start from what has just been stored for the first time. */
  takeOver(stored: string): void {
    this.#shared.takeOver(fromJsonText(mapSchema, stored));
  }

  /** Brings along what has not reached another room, from the map as it was there. */
  repeatFrom(earlier: PMapDocument, unsent: Unsent): void {
    this.#shared.repeatFrom(earlier, unsent);
  }

  #write(values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>): void {
    if (this.parts.readOnly) return;
    this.#document.write(values);
    this.#exchange?.note(values, replaced);
  }

  /** Changes of others wait for the end of a drag, and deletions for that of typing. */
  #showWaiting(): void {
    clearTimeout(this.#glance);
    this.#shared.showArrived();
    if (this.#shared.isWaiting) this.#glance = setTimeout(() => this.#showWaiting(), GLANCE);
  }

  #meetOthers(): void {
    for (const { saved } of this.#company.others) if (saved) this.#knowSaved(saved);
    this.parts.onCompany();
  }

  /** The stored map holds this much of the values. */
  #knowSaved(state: string): void {
    this.#saved = decodeStateVector(fromBase64(state));
    this.#isChanged = this.#unsavedWriters.some((writer) => !this.#isOwn(writer));
  }

  get #unsavedWriters(): string[] {
    return [...writersOf(this.#document.doc, this.#saved)];
  }

  /** On this page or another one of the same person. */
  #isOwn(writer: string): boolean {
    const [person = ''] = this.parts.page.split(' ');
    return writer.startsWith(person);
  }

  /** Whoever opens the map here has changed it earlier, and nobody has saved that. */
  get hasOwnWork(): boolean {
    return !this.parts.readOnly && this.#unsavedWriters.some((writer) => this.#isOwn(writer));
  }

  /** Brings the map to what everybody has, so that it can be stored. False when the service cannot be reached. */
  async prepareSave(): Promise<boolean> {
    const isReached = (await this.#exchange?.catchUp()) ?? false;
    // The service is told that the stored map has all that has come here.
    while (this.#shared.isHeldUp) await TimeStuff.delay(GLANCE);
    if (isReached) this.#shared.settle();
    return isReached;
  }

  /** What the map holds now, as a save names it to the service. */
  get held(): { readonly room: string; readonly state: string } {
    return { room: this.#room, state: toBase64(this.#document.state) };
  }

  /** The map has been stored as it was then. */
  isSaved(state: string): void {
    this.#company.introduce({ saved: state });
    this.#knowSaved(state);
    this.parts.onCompany();
  }

  /** The map is about to be closed; what the service does with it then is no news for this page. */
  pause(): void {
    this.#exchange?.close();
  }

  comeBack(): void {
    this.#exchange?.comeBack();
  }

  /** The room has said that it cannot take what this page has written. */
  get isRefused(): boolean {
    return this.#exchange?.isRefused ?? false;
  }

  /** What has not arrived in the room is given up, or has found another place. */
  forget(): void {
    this.#leftBehind?.forget();
  }

  /** What has not arrived in the room waits in the browser. */
  leave(): void {
    clearTimeout(this.#glance);
    this.#shared.close();
    this.#exchange?.close();
    this.#leftBehind?.close();
    this.parts.channel.lead(notShared);
  }
}
