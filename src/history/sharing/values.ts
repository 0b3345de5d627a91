/**
 * The shared values of a map: one flat table with a value for each thing that can change. People who edit a map
 * together exchange nothing else, and whoever has the same values has the same map.
 */
import { GuidD } from '../../foundation/guid.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { TRItemTypeEnum } from '../../model/properties/editEnums.ts';
import { relationshipSchema } from '../../model/records/lineRecords.ts';
import { always, flag, guid, text, wholeNumber } from '../../model/records/members.ts';
import { schemaOf } from '../../model/records/schema.ts';
import { readStored } from '../readStored.ts';

export interface SharedValue {
  /** Milliseconds since 1970 by the writer's clock, but always later than all that the writer had seen. */
  time: number;
  /** Who wrote it: one page that has the map open. */
  page: string;
  /** The kind of edit. */
  kind: number;
  /** As change records write it; an item without one is gone. */
  text?: string | undefined;
  isAuto?: boolean | undefined;
  /** Of an item: when it was first made, which gives its place among its siblings. */
  made?: number | undefined;
  /** Of an item that is gone: the times of the words and all other work on it that the writer knew, joined by commas. */
  knownWords?: string | undefined;
  /** An undo or redo has taken the item away, which is to take no work of others along. Earlier versions have not said so. */
  isCareful?: boolean | undefined;
  /** Of a topic that is gone: what it hung on, if that has gone with it. */
  goneWith?: GuidD | undefined;
  /** Of a text: its writer had not seen the one before it, which came while the text box was open. */
  isBlind?: boolean | undefined;
  /** An undo or redo has brought it back: it gives way to what somebody has chosen without knowing of that. */
  isBack?: boolean | undefined;
  /** Of a list: when its entries came or went. */
  changed?: string | undefined;
  /** Of a topic that has only gone aside where the work of several people came together: its place without that. */
  home?: string | undefined;
  itemType?: number | undefined;
  /** The topic that a custom property belongs to: of the property itself, and of what is written there. */
  owner?: GuidD | undefined;
}

/** As much as a note needs that is as long as a book, or that carries a dozen pictures. */
const MOST_CHARACTERS = 8 * 1024 * 1024;

/** The kind of a value that nobody has chosen: a topic has gone aside, two notes were joined, or something has come back. */
export const UNCHOSEN = 0;

/** Times must be able to grow. */
const LAST_TIME = Number.MAX_SAFE_INTEGER / 2;

const valueSchema = schemaOf<SharedValue>('', {
  time: always(wholeNumber, 0),
  page: always(text, ''),
  kind: always(wholeNumber, 0),
  text,
  isAuto: flag,
  made: wholeNumber,
  knownWords: text,
  isCareful: flag,
  goneWith: guid,
  isBlind: flag,
  isBack: flag,
  changed: text,
  home: text,
  itemType: wholeNumber,
  owner: guid,
});

/** All members, in the order in which they are written. */
const ORDER = Object.fromEntries(valueSchema.members.map(([name]) => [name, undefined]));

export const textOfValue = (value: SharedValue): string => JSON.stringify({ ...ORDER, ...value });

export function readValue(written: unknown): SharedValue | undefined {
  if (typeof written !== 'string' || written.length > MOST_CHARACTERS) return undefined;
  const value = readStored(valueSchema, written);
  return value && value.time > 0 && value.time < LAST_TIME ? value : undefined;
}

/** Whether somebody who has deleted an item knew the work on it of this time. */
export const wereKnown = ({ knownWords = '' }: Partial<SharedValue>, time: number): boolean =>
  knownWords.split(',').includes(String(time));

/** When it was written. What cannot be read is older than everything. */
export const timeOf = (written: unknown): number => readValue(written)?.time ?? 0;

/** What of an item a value tells, besides its properties: those go by their numbers. */
export const ASPECT = {
  /** The item's record when it came, or nothing once it is gone. */
  is: 'is',
  /** A topic's parent, and the topic's type there. */
  parent: 'parent',
  /** A topic's place on the map: only pages of an earlier version write this. */
  at: 'at',
  /** Where on the map a topic stood when it was last hung elsewhere, or deleted. */
  stood: 'stood',
  /** These four are whole lists, as identifiers joined by commas. */
  icons: 'icons',
  enclosed: 'parents',
  properties: 'properties',
  /** Only where they don't stand in the order in which they were made. */
  subtopics: 'subtopics',
  /** Of a topic that was made between others: its parent, and the nearest siblings above it, from the top. */
  above: 'above',
  /** Entries of the map's libraries. */
  icon: 'icon',
  image: 'image',
  /** A recorded slide or camera view, or nothing once it is removed. */
  view: 'view',
  /** All of them at once: only pages of an earlier version write this. */
  views: 'views',
} as const;

const BESIDE = 'beside ';

/**
 * A topic's way from what it hangs on. Each of these has a value of its own: where a topic hangs and where it stands may
 * be the work of different people, and whoever hangs it back finds its old place there.
 */
export const placeBeside = (host: GuidD): string => `${BESIDE}${host}`;

/** The one that tells where a topic stands now. */
export const placeOf = ({ guID: id, pTarent }: PTopic): Thing => ({
  id,
  aspect: placeBeside(pTarent?.guID ?? MAP_ID),
});

export const isPlace = ({ aspect }: Pick<Thing, 'aspect'>): boolean =>
  aspect.startsWith(BESIDE) || aspect === ASPECT.stood;

/** How the values tell a whole list. */
export const idsText = (items: readonly { readonly guID: GuidD }[]): string =>
  items.map(({ guID }) => guID).join(',');

/** The map itself goes by the empty identifier. */
export const MAP_ID = GuidD.empty;

/** One thing that can change. */
export interface Thing {
  readonly id: GuidD;
  readonly aspect: string;
}

export interface Arrived extends Thing {
  /** What held until it came. */
  readonly before: SharedValue | undefined;
}

export const keyOf = ({ id, aspect }: Thing): string => `${id} ${aspect}`;

const LENGTH_OF_ID = MAP_ID.length;

export function readKey(key: string): Thing | undefined {
  const thing = { id: GuidD.from(key.slice(0, LENGTH_OF_ID)), aspect: key.slice(LENGTH_OF_ID + 1) };
  return keyOf(thing) === key ? thing : undefined;
}

/** The ends of a line, as it was made; none of other items. */
export function endsOf({ itemType, text }: Pick<SharedValue, 'itemType' | 'text'>): GuidD[] {
  const line = itemType === TRItemTypeEnum.relation ? readStored(relationshipSchema, text) : undefined;
  return [line?.ref1Id, line?.ref2Id].filter((end) => end !== undefined);
}

/** What an item hangs on, ends at or stands around, as far as one of its values tells that. */
export function hostsIn({ aspect }: Thing, value: Pick<SharedValue, 'itemType' | 'owner' | 'text'>): GuidD[] {
  if (value.owner) return [value.owner];
  if (aspect === ASPECT.parent) return GuidD.parseNGuids(value.text?.split(';', 1).join());
  return aspect === ASPECT.enclosed ? GuidD.parseNGuids(value.text) : endsOf(value);
}

export class SharedValues {
  readonly #items = new Map<GuidD, Map<string, SharedValue>>();
  readonly #properties = new Map<GuidD, Set<GuidD>>();
  /** By item, the values that tell what hangs on it, or once did. */
  readonly #hanging = new Map<GuidD, Map<string, Thing>>();
  /** Items of which somebody else has told another record than the one that they were made of here. */
  readonly madeAnew = new Set<GuidD>();
  #latest = 0;

  /** The page's clock, but later than everything seen so far. */
  nextTime(now: number): number {
    this.#latest = Math.max(now, this.#latest + 1);
    return this.#latest;
  }

  get({ id, aspect }: Thing): SharedValue | undefined {
    return this.#items.get(id)?.get(aspect);
  }

  /** Whether this very value holds. */
  has(key: string, written: string): boolean {
    const thing = readKey(key);
    const value = thing && this.get(thing);
    return value !== undefined && textOfValue(value) === written;
  }

  isDeleted(id: GuidD): boolean {
    const value = this.get({ id, aspect: ASPECT.is });
    return value !== undefined && value.text === undefined;
  }

  /** Everything that is known of an item. */
  aspectsOf(id: GuidD): Thing[] {
    return Array.from(this.#items.get(id)?.keys() ?? [], (aspect) => ({ id, aspect }));
  }

  /** The custom properties that a topic has, or once had. */
  propertiesOf(topic: GuidD): Iterable<GuidD> {
    return this.#properties.get(topic) ?? [];
  }

  /** The items that a value is about, if it holds: also what it hangs something on, and the topic of a custom property. */
  concernedBy(thing: Thing, value: Parameters<typeof hostsIn>[1] | undefined = this.get(thing)): GuidD[] {
    const { id, aspect } = thing;
    // What comes back hangs on something again.
    const hanging = aspect === ASPECT.is ? this.get({ id, aspect: ASPECT.parent }) : undefined;
    const hosts = hanging ? hostsIn({ id, aspect: ASPECT.parent }, hanging) : [];
    return [id, ...(value ? hostsIn(thing, value) : []), ...hosts];
  }

  /** The values that have hung something on an item which is still there. */
  hangingOn(host: GuidD): Thing[] {
    const isThere = (thing: Thing) => {
      const value = this.get(thing);
      return value !== undefined && !this.isDeleted(thing.id) && hostsIn(thing, value).includes(host);
    };
    return [...(this.#hanging.get(host)?.values() ?? [])].filter(isThere);
  }

  /** All values of one kind, by item. */
  *all(aspect: string): Iterable<[GuidD, SharedValue]> {
    for (const [id, values] of this.#items) {
      const value = values.get(aspect);
      if (value) yield [id, value];
    }
  }

  put({ id, aspect }: Thing, value: SharedValue): void {
    const values = this.#items.get(id) ?? new Map<string, SharedValue>();
    this.#items.set(id, values.set(aspect, value));
    if (aspect === ASPECT.is) this.madeAnew.delete(id);
    this.#latest = Math.max(this.#latest, value.time);
    for (const host of hostsIn({ id, aspect }, value)) {
      const hanging = this.#hanging.get(host) ?? new Map<string, Thing>();
      this.#hanging.set(host, hanging.set(keyOf({ id, aspect }), { id, aspect }));
    }
    if (!value.owner) return;
    const siblings = this.#properties.get(value.owner) ?? new Set();
    this.#properties.set(value.owner, siblings.add(id));
  }

  /** Takes over what somebody else has written, and gives what held `before`; nothing when it cannot be read. */
  read(key: string, written: unknown): Arrived | undefined {
    const thing = readKey(key);
    const value = readValue(written);
    if (!value || !thing) return undefined;
    const before = this.get(thing);
    this.put(thing, value);
    const isOther = value.text !== undefined && before?.text !== value.text;
    if (isOther && thing.aspect === ASPECT.is) this.madeAnew.add(thing.id);
    return { id: thing.id, aspect: thing.aspect, before };
  }
}
