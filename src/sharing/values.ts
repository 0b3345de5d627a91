/**
 * The shared values of a map: one flat table with a value for each thing that can change. People who edit a map
 * together exchange nothing else, and whoever has the same values has the same map.
 */
import { Guid } from '../foundation/guid.ts';
import type { Topic } from '../model/live/items/topic.ts';
import { ItemType } from '../model/properties/editEnums.ts';
import { PropertyId } from '../model/properties/edits.ts';
import { relationshipSchema } from '../model/records/lineRecords.ts';
import { flag, guid, text, wholeNumber, withDefault } from '../model/records/members.ts';
import { readStored, schemaOf } from '../model/records/schema.ts';

/** Rooms and browsers store values as JSON, so these members keep their names, also where a plainer one is known by now. */
export interface SharedValue {
  /** Milliseconds since 1970 by the service's clock, but always later than all values that the writer had seen. */
  time: number;
  /** Who wrote it: one page that has the map open. */
  page: string;
  /** The kind of edit. */
  kind: number;
  /** The value, written as in change records. Of an item: its record, or undefined once it is deleted. */
  text?: string | undefined;
  isAuto?: boolean | undefined;
  /** Of an item: when it was first made. Siblings are sorted by that where nothing else decides. */
  made?: number | undefined;
  /**
   * Of an item that is gone, or a line that waits for a deleted end: the times of all work on it that the writer knew, joined by
   * commas. That is more than words.
   */
  knownWords?: string | undefined;
  /** The item was deleted by an undo or redo, which must not delete work of others with it. Earlier versions don't tell that. */
  isCareful?: boolean | undefined;
  /** Of a deleted item: what it hung on, if that was deleted with it. Of a line with several such ends, what is above all of them. */
  goneWith?: Guid | undefined;
  /** Of a text: its writer had not seen the text that it replaces, which arrived while the text box was open. */
  isBlind?: boolean | undefined;
  /** Written by an undo or redo: it gives way to what somebody else has chosen without knowing of this value. */
  isBack?: boolean | undefined;
  /** Of a list: when its entries were added or removed. Of a note: the identifiers of its lines, also of removed ones. */
  changed?: string | undefined;
  /** Of a topic that has gone aside to make room: the place where it belongs. */
  home?: string | undefined;
  /** Of the place of a callout on a relationship or boundary: where its line was when the callout was put there, see `textOfLine`. */
  lineAt?: string | undefined;
  itemType?: number | undefined;
  /** The topic that a custom property belongs to: of the property itself, and of what is written there. */
  owner?: Guid | undefined;
}

/** The longest value that is accepted: enough for a note as long as a book, or for one with a dozen pictures. */
const MAX_CHARACTERS = 8 * 1024 * 1024;

/** The kind of a value that nobody has chosen: a topic was moved aside, two notes were joined, or an item was brought back. */
export const NOT_BY_USER = 0;

/** Values with a later time are refused: each new value needs a time after all earlier ones. */
const LAST_TIME = Number.MAX_SAFE_INTEGER / 2;

const valueSchema = schemaOf<SharedValue>('', {
  time: withDefault(wholeNumber, 0),
  page: withDefault(text, ''),
  kind: withDefault(wholeNumber, 0),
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
  lineAt: text,
  itemType: wholeNumber,
  owner: guid,
});

/** All members, in the order in which they are written. */
const ORDER = Object.fromEntries(valueSchema.members.map(([name]) => [name, undefined]));

export const textOfValue = (value: SharedValue): string => JSON.stringify({ ...ORDER, ...value });

export function readValue(written: unknown): SharedValue | undefined {
  if (typeof written !== 'string' || written.length > MAX_CHARACTERS) return undefined;
  const value = readStored(valueSchema, written);
  return value && value.time > 0 && value.time < LAST_TIME ? value : undefined;
}

/** Whether the writer of a deletion knew the work on the item that has this time. */
export const deletionKnew = ({ knownWords = '' }: Partial<SharedValue>, time: number): boolean =>
  knownWords.split(',').includes(String(time));

/** When it was written. What cannot be read is older than everything. */
export const timeOf = (written: unknown): number => readValue(written)?.time ?? 0;

/** Which part of an item a value is about. Values of properties have the property's number instead. */
export const ASPECT = {
  /** The item's record when it came, or nothing once it is gone. */
  record: 'is',
  /** A topic's parent, and the topic's type there. */
  parent: 'parent',
  /** A topic's place on the map: only pages of an earlier version write this. */
  placeOnMap: 'at',
  /** Where on the map a topic stood when it was last hung elsewhere, or deleted. */
  formerPlace: 'stood',
  // The next four are whole lists, as identifiers joined by commas.
  icons: 'icons',
  enclosed: 'parents',
  properties: 'properties',
  /** The order of a topic's subtopics, where it is not the one in which they were made. */
  subtopics: 'subtopics',
  /** Of a topic that was made or put back between others: its parent, and the nearest siblings above it, from the top. */
  siblingsAbove: 'above',
  /** Entries of the map's libraries. */
  icon: 'icon',
  image: 'image',
  /** A recorded slide or camera view, or nothing once it is removed. */
  view: 'view',
  /** All recorded views at once: only pages of an earlier version write this. */
  views: 'views',
} as const;

const BESIDE = 'beside ';

/**
 * The aspect that tells where a topic stands, measured from what it hangs on. There is one for each parent: parent and place may
 * be changed by different people, and a topic that is hung back on its old parent finds its old place there.
 */
export const placeAspect = (parent: Guid): string => `${BESIDE}${parent}`;

/** The value that tells where a topic stands now. */
export const placeKeyOf = ({ id, parentTopic }: Topic): ValueKey => ({
  id,
  aspect: placeAspect(parentTopic?.id ?? MAP_ID),
});

export const isPlace = ({ aspect }: Pick<ValueKey, 'aspect'>): boolean =>
  aspect.startsWith(BESIDE) || aspect === ASPECT.formerPlace;

/** The properties that are control points of a relationship: the first or the second one. */
export const CONTROL_POINTS: Readonly<Record<number, 1 | 2>> = {
  [PropertyId.property_Change_Relation_ControlPoint1]: 1,
  [PropertyId.property_Change_Relation_ControlPoint2]: 2,
};

export const isHandle = (property: number): boolean => property in CONTROL_POINTS;

/** A whole list of items as the text of a value. */
export const idsText = (items: readonly { readonly id: Guid }[]): string =>
  items.map(({ id }) => id).join(',');

/** The map itself goes by the empty identifier. */
export const MAP_ID = Guid.empty;

/** Names one value: the item, and what about it can change. */
export interface ValueKey {
  readonly id: Guid;
  readonly aspect: string;
}

export interface ArrivedValue extends ValueKey {
  /** The value that it has replaced. */
  readonly before: SharedValue | undefined;
}

export const textOfKey = ({ id, aspect }: ValueKey): string => `${id} ${aspect}`;

const LENGTH_OF_ID = MAP_ID.length;

export function readKey(key: string): ValueKey | undefined {
  const valueKey = { id: Guid.from(key.slice(0, LENGTH_OF_ID)), aspect: key.slice(LENGTH_OF_ID + 1) };
  return textOfKey(valueKey) === key ? valueKey : undefined;
}

/** The items at the two ends of a relationship, by its record; empty for other items. */
export function endsOf({ itemType, text }: Pick<SharedValue, 'itemType' | 'text'>): Guid[] {
  const line = itemType === ItemType.relation ? readStored(relationshipSchema, text) : undefined;
  return [line?.ref1Id, line?.ref2Id].filter((end) => end !== undefined);
}

/** What an item hangs on, ends at or encloses, as far as this value of it tells that. */
export function dependenciesIn(
  { aspect }: ValueKey,
  value: Pick<SharedValue, 'itemType' | 'owner' | 'text'>,
): Guid[] {
  if (value.owner) return [value.owner];
  if (aspect === ASPECT.parent) return Guid.parseNGuids(value.text?.split(';', 1).join());
  return aspect === ASPECT.enclosed ? Guid.parseNGuids(value.text) : endsOf(value);
}

export class SharedValues {
  readonly #items = new Map<Guid, Map<string, SharedValue>>();
  readonly #properties = new Map<Guid, Set<Guid>>();
  /** By item, the values that tell what hangs on it, or once did. */
  readonly #hanging = new Map<Guid, Map<string, ValueKey>>();
  /** Items that were made here from another record than their value has now: the map has to make them again. */
  readonly itemsToRemake = new Set<Guid>();
  #latest = 0;

  /** The time for a new value: `now`, or later if that is needed to come after all values seen so far. */
  nextTime(now: number): number {
    this.#latest = Math.max(now, this.#latest + 1);
    return this.#latest;
  }

  get({ id, aspect }: ValueKey): SharedValue | undefined {
    return this.#items.get(id)?.get(aspect);
  }

  /** Whether exactly this value is the current one. */
  isCurrent(key: string, written: string): boolean {
    const valueKey = readKey(key);
    const value = valueKey && this.get(valueKey);
    return value !== undefined && textOfValue(value) === written;
  }

  isDeleted(id: Guid): boolean {
    const value = this.get({ id, aspect: ASPECT.record });
    return value !== undefined && value.text === undefined;
  }

  /** Everything that is known of an item. */
  aspectsOf(id: Guid): ValueKey[] {
    return Array.from(this.#items.get(id)?.keys() ?? [], (aspect) => ({ id, aspect }));
  }

  /** The custom properties that a topic has, or once had. */
  propertiesOf(topic: Guid): Iterable<Guid> {
    return this.#properties.get(topic) ?? [];
  }

  /** The items that a value concerns: its own one, what that hangs on or ends at, and the topic of a custom property. */
  concernedBy(
    valueKey: ValueKey,
    value: Parameters<typeof dependenciesIn>[1] | undefined = this.get(valueKey),
  ): Guid[] {
    const { id, aspect } = valueKey;
    // An item that is brought back hangs on its parent again, or encloses its topics.
    const links =
      aspect === ASPECT.record ? [ASPECT.parent, ASPECT.enclosed].map((link) => ({ id, aspect: link })) : [];
    const linked = links.flatMap((link) => dependenciesIn(link, this.get(link) ?? {}));
    return [id, ...(value ? dependenciesIn(valueKey, value) : []), ...linked];
  }

  /** The values that hang other items on this one. Deleted items are left out. */
  hangingOn(item: Guid): ValueKey[] {
    return this.#allHangingOn(item).filter(({ id }) => !this.isDeleted(id));
  }

  /** The deleted items that would hang on this one. */
  deletedOn(item: Guid): Guid[] {
    const ids = this.#allHangingOn(item).map(({ id }) => id);
    return ids.filter((id) => this.isDeleted(id));
  }

  #allHangingOn(item: Guid): ValueKey[] {
    const isCurrent = (valueKey: ValueKey) => {
      const value = this.get(valueKey);
      return value !== undefined && dependenciesIn(valueKey, value).includes(item);
    };
    return [...(this.#hanging.get(item)?.values() ?? [])].filter(isCurrent);
  }

  /** All values of one kind, by item. */
  *all(aspect: string): Iterable<[Guid, SharedValue]> {
    for (const [id, values] of this.#items) {
      const value = values.get(aspect);
      if (value) yield [id, value];
    }
  }

  put({ id, aspect }: ValueKey, value: SharedValue): void {
    const values = this.#items.get(id) ?? new Map<string, SharedValue>();
    this.#items.set(id, values.set(aspect, value));
    if (aspect === ASPECT.record) this.itemsToRemake.delete(id);
    this.#latest = Math.max(this.#latest, value.time);
    for (const item of dependenciesIn({ id, aspect }, value)) {
      const hanging = this.#hanging.get(item) ?? new Map<string, ValueKey>();
      this.#hanging.set(item, hanging.set(textOfKey({ id, aspect }), { id, aspect }));
    }
    if (!value.owner) return;
    const siblings = this.#properties.get(value.owner) ?? new Set();
    this.#properties.set(value.owner, siblings.add(id));
  }

  /** Takes over a value that somebody else has written. Returns undefined when it cannot be read. */
  receive(key: string, written: unknown): ArrivedValue | undefined {
    const valueKey = readKey(key);
    const value = readValue(written);
    if (!value || !valueKey) return undefined;
    const before = this.get(valueKey);
    // The same value arrives again when it has won over one that was written at the same time.
    const isWaiting = this.itemsToRemake.has(valueKey.id);
    this.put(valueKey, value);
    const isOther = value.text !== undefined && (isWaiting || before?.text !== value.text);
    if (isOther && valueKey.aspect === ASPECT.record) this.itemsToRemake.add(valueKey.id);
    return { id: valueKey.id, aspect: valueKey.aspect, before };
  }
}
