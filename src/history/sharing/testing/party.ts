/** Several pages on one map, with lines between them that are slow and break. */

import type { IMapItem } from '../../../model/live/item.ts';
import type { PMapDocument } from '../../../model/live/map.ts';
import { calcBoundaries } from '../../../model/live/measures/boundaryOrder.ts';
import { getDB } from '../../../model/live/storage/saveMap.ts';
import { openTestMap } from '../../../model/live/testing/openTestMap.ts';
import { type DMapDocument, mapSchema } from '../../../model/records/mapDocument.ts';
import { fromJson, toJson } from '../../../model/records/schema.ts';
import { LateChannel } from '../../channel.ts';
import type { Draw } from '../../testing/draw.ts';
import { type MapWithHistory, openWithHistory } from '../../testing/openWithHistory.ts';
import { SharedDocument } from '../sharedDocument.ts';
import { SharedMap } from '../sharedMap.ts';

/** A map that nobody shares yet. */
export interface NewMap {
  readonly opened: MapWithHistory;
  readonly channel: LateChannel;
}

export function openNewMap(record: DMapDocument): NewMap {
  const channel = new LateChannel();
  return { opened: openWithHistory(record, channel), channel };
}

/** As the service keeps it when it was opened once: everything has its identifier and its layout. */
export const asStored = (record: DMapDocument): DMapDocument => storedRecord(openTestMap(record).map);

const storedRecord = (map: PMapDocument): DMapDocument => fromJson(mapSchema, toJson(mapSchema, getDB(map)));

export class Guest {
  readonly opened: MapWithHistory;
  readonly document = new SharedDocument();
  readonly shared: SharedMap;
  isOnline = true;
  isDragging = false;
  /** One writes on it. */
  inHand: IMapItem | undefined;
  /** On their way. */
  readonly #toRoom: Uint8Array[] = [];
  readonly #toMe: Uint8Array[] = [];

  constructor(
    { opened, channel }: NewMap,
    private readonly room: SharedDocument,
    readonly name: string,
    clock: () => number,
  ) {
    this.opened = opened;
    this.document.take(room.since());
    this.shared = new SharedMap(
      this.opened.map,
      {
        page: name,
        isOngoing: true,
        now: clock,
        send: (values) => this.document.write(values),
        whoIs: (page) => ({ name: page, color: '0x33aa55' }),
      },
      {
        isBusy: () => this.isDragging,
        holds: (item) => item === this.inHand,
      },
    );
    channel.lead(this.shared);
    this.shared.receive(this.document.values);
    this.document.onArrival((values) => this.shared.receive(values));
    this.document.onWritten((update) => this.isOnline && this.#toRoom.push(update));
  }

  hear(update: Uint8Array): void {
    if (this.isOnline) this.#toMe.push(update);
  }

  /** Lets the next messages arrive, some of them twice. Answers what the room has to hand on. */
  deliver(draw: Draw): Uint8Array[] {
    const taken = this.#toRoom.splice(0, draw.below(4));
    for (const update of taken) this.room.take(update);
    const heard = this.#toMe.splice(0, draw.below(4));
    for (const update of heard) for (let i = draw.below(5) ? 1 : 2; i > 0; i--) this.document.take(update);
    return taken;
  }

  /** What is on its way is lost. */
  breakLine(): void {
    this.isOnline = false;
    this.#toRoom.length = 0;
    this.#toMe.length = 0;
  }

  /** Both sides get what they lack. */
  comeBack(): Uint8Array {
    this.isOnline = true;
    const mine = this.document.since(this.room.state);
    this.room.take(mine);
    this.document.take(this.room.since(this.document.state));
    return mine;
  }

  /** What a save would store, each value under its path. */
  record(): ReadonlyMap<string, unknown> {
    const { map } = this.opened;
    this.shared.settle();
    // Before each frame, but for the hidden ones.
    calcBoundaries(map);
    for (const relationship of map.relationships) relationship.reCalc();
    const record = getDB(map);
    // A map without a central topic gets another one for each file.
    const topics = record.topics.filter(({ message }) => message !== 'hasCentral = false');
    const { hasCentral = true } = record;
    return new Map(valuesIn(toJson(mapSchema, { ...record, hasCentral, topics })));
  }
}

/**
 * Fonts, notes and labels get new identifiers whenever they are made; nothing refers to them. And places that are also told
 * from a line or boundary depend on when a hidden one was calculated last.
 */
const MAY_DIFFER = /\b(font|note|textNode)\.guid$|\.(posDesired|control1|control2)$/;

function* valuesIn(json: unknown, path = 'map'): Iterable<[string, unknown]> {
  if (typeof json !== 'object' || json === null) {
    if (!MAY_DIFFER.test(path)) yield [path, json];
    return;
  }
  if (Array.isArray(json)) yield [`order of ${path}`, json.map(idOf).join(' ')];
  for (const [name, value] of Object.entries(json)) {
    yield* valuesIn(value, `${path}.${Array.isArray(json) ? idOf(value, Number(name)) : name}`);
  }
}

const idOf = (item: unknown, place: number): string =>
  typeof item === 'object' && item !== null && 'guid' in item ? String(item.guid) : String(place);

export class Party {
  readonly room = new SharedDocument();
  readonly guests: Guest[] = [];
  #now = 1_000_000;

  private readonly stored: DMapDocument;

  /** The map is stored first, by a page that goes on with it when an author is given. */
  constructor(stored: DMapDocument, author?: NewMap) {
    const host = author && this.#let(author);
    this.stored = author ? storedRecord(author.opened.map) : asStored(stored);
    host?.shared.takeOver(this.stored);
  }

  join(): Guest {
    return this.#let(openNewMap(this.stored));
  }

  #let(map: NewMap): Guest {
    const guest = new Guest(map, this.room, `guest ${this.guests.length}`, () => {
      this.#now += 1;
      return this.#now;
    });
    this.guests.push(guest);
    return guest;
  }

  handOn(updates: readonly Uint8Array[], from: Guest): void {
    for (const update of updates) for (const guest of this.guests) if (guest !== from) guest.hear(update);
  }

  /** Everybody gets everything. */
  settle(): void {
    for (const guest of this.guests) {
      guest.isDragging = false;
      guest.breakLine();
    }
    for (const guest of [...this.guests, ...this.guests]) guest.comeBack();
    for (const { shared } of this.guests) shared.showArrived();
  }
}
