/** The order in which a stored map's items can be loaded one by one: each after all items that it depends on. */
import { Guid } from '../../foundation/guid.ts';
import { TopicType } from '../properties/enums.ts';
import { canBeTextNode, carriesMoreThanText, toTextNode } from './labels.ts';
import type { BoundaryRecord, RelationshipRecord } from './lineRecords.ts';
import type { MapRecord } from './mapDocument.ts';
import type { MapItemRecord } from './mapItems.ts';
import type { TopicRecord } from './topicRecord.ts';

interface LoadOrder {
  /**
   * All topics, and the relationships and boundaries between them. These records are complete: a boundary names its topics,
   * and a relationship has taken over the callout that is its label. Topics without a parent have become floating ones.
   */
  items: MapItemRecord[];
  /** False when the central topic has no stored position, so that the map has to be laid out. */
  centralHasPosReal: boolean;
}

/** Lists by identifier. */
class Lists<T> {
  readonly #lists = new Map<Guid, T[]>();

  of(id: Guid | undefined): readonly T[] {
    return (id && this.#lists.get(id)) || [];
  }

  add(id: Guid | undefined, value: T): void {
    if (!id) return;
    const list = this.#lists.get(id);
    if (list) list.push(value);
    else this.#lists.set(id, [value]);
  }
}

/**
 * Gives identifiers to records that lack one, since these would all count as the same item. They depend on the place in the
 * list only, so everybody who has the map open gets the same ones.
 */
function withIds<T extends TopicRecord | RelationshipRecord | BoundaryRecord>(
  kind: string,
  records: readonly T[],
): T[] {
  return records.map((record, row) =>
    Guid.isEmpty(record.guid ?? Guid.empty) ? { ...record, guid: Guid.from(`${kind} ${row}`) } : record,
  );
}

/** The stored items, by the items that they are attached to. */
class MapIndex {
  central: TopicRecord | undefined;
  readonly floating: TopicRecord[] = [];
  readonly topics = new Map<Guid | undefined, TopicRecord>();
  readonly children = new Lists<TopicRecord>();
  /** By topic, relationship or boundary. */
  readonly callouts = new Lists<TopicRecord>();
  /** The topics that name a boundary. Used only if it has no list of topics itself: not every program writes both. */
  readonly #naming = new Lists<Guid>();
  readonly topicsInside = new Map<BoundaryRecord, readonly Guid[]>();
  readonly boundaries = new Lists<BoundaryRecord>();
  readonly relationships = new Lists<RelationshipRecord>();

  constructor(map: MapRecord) {
    this.#addTopics(map);
    for (const boundary of withIds('boundary', map.boundaries)) {
      const { guid, parents } = boundary;
      const listed = parents.filter((topic) => this.topics.has(topic));
      const topics = [...new Set(listed.length > 0 ? listed : this.#naming.of(guid))];
      this.topicsInside.set(boundary, topics);
      for (const topic of topics) this.boundaries.add(topic, boundary);
    }
    for (const relationship of withIds('relationship', map.relationships)) {
      this.relationships.add(relationship.ref1Id, relationship);
      this.relationships.add(relationship.ref2Id, relationship);
    }
  }

  #addTopics({ topics, hasCentral }: MapRecord): void {
    const parents = new Set(topics.map(({ refId }) => refId));
    // A map without a central topic is stored with a hidden one, for programs that need it.
    let dropCentral = hasCentral === false;
    for (let topic of withIds('topic', topics)) {
      if (this.topics.has(topic.guid)) continue;
      if (topic.topicType === TopicType.centralElement && dropCentral) {
        dropCentral = false;
        const isHidden = topic.visible === false || !topic.text;
        if (isHidden && !parents.has(topic.guid)) continue;
        topic = asShown(topic);
      }
      this.topics.set(topic.guid, topic);
      this.#addTopic(topic);
      for (const boundary of topic.boundaryIds) if (topic.guid) this.#naming.add(boundary, topic.guid);
    }
  }

  #addTopic(topic: TopicRecord): void {
    if (topic.topicType === TopicType.centralElement) this.central ??= topic;
    else if (topic.topicType === TopicType.floatingElement) this.floating.push(topic);
    else if (topic.topicType === TopicType.calloutElement) this.callouts.add(topic.refId, topic);
    else if (topic.topicType === TopicType.topicElement) this.children.add(topic.refId, topic);
  }
}

const asTopic = (record: TopicRecord): MapItemRecord => ({ kind: 'topic', record });
const asBoundary = (record: BoundaryRecord): MapItemRecord => ({ kind: 'boundary', record });
const asRelationship = (record: RelationshipRecord): MapItemRecord => ({ kind: 'relationship', record });

/** The items that have got their place in the order so far. */
class Placed {
  readonly #ids = new Set<Guid | undefined>();
  /** How many of its topics are placed: counted, since a boundary may go round thousands. */
  readonly #topicsInside = new Map<BoundaryRecord, number>();

  constructor(private readonly index: MapIndex) {}

  add({ kind, record }: MapItemRecord): void {
    this.#ids.add(record.guid);
    if (kind !== 'topic') return;
    for (const boundary of this.index.boundaries.of(record.guid)) {
      this.#topicsInside.set(boundary, (this.#topicsInside.get(boundary) ?? 0) + 1);
    }
  }

  /** False for an item that depends on others which are not placed yet. It is tried again after each of them. */
  isReady({ kind, record }: MapItemRecord): boolean {
    if (this.#ids.has(record.guid)) return false;
    if (kind === 'topic') return true;
    if (kind === 'relationship') return this.has(record.ref1Id) && this.has(record.ref2Id);
    return this.#topicsInside.get(record) === this.index.topicsInside.get(record)?.length;
  }

  has(id: Guid | undefined): boolean {
    return id !== undefined && this.#ids.has(id);
  }

  /** Counts callouts as placed that have become the label of a relationship. */
  addLabels(labels: readonly TopicRecord[]): void {
    for (const { guid } of labels) this.#ids.add(guid);
  }
}

export function loadOrder(map: MapRecord): LoadOrder {
  const index = new MapIndex(map);
  const placed = new Placed(index);
  const items: MapItemRecord[] = [];
  const placeAll = (roots: readonly TopicRecord[]) => {
    // A stack of our own: maps may be deeper than calls can nest.
    const waiting = roots.map(asTopic).reverse();
    for (let item = waiting.pop(); item; item = waiting.pop()) {
      if (!placed.isReady(item)) continue;
      placed.add(item);
      const { complete, followers, labels = [] } = place(item, index);
      placed.addLabels(labels);
      items.push(complete);
      for (const follower of followers.reverse()) waiting.push(follower);
    }
  };
  placeAll([...(index.central ? [index.central] : []), ...index.floating]);
  // Topics that were not reached, as in damaged maps, become floating ones. Otherwise the next save would lose them.
  for (const topic of index.topics.values()) {
    if (!placed.has(topic.guid)) placeAll([asFloating(topLeftOver(topic, index, placed))]);
  }
  return { items, centralHasPosReal: !index.central || Boolean(index.central.posReal) };
}

/** A hidden topic without a parent could never be shown again, nor could anything below it. */
const asShown = (topic: TopicRecord): TopicRecord => ({ ...topic, visible: undefined });

const asFloating = (topic: TopicRecord): TopicRecord => ({
  ...asShown(topic),
  topicType: TopicType.floatingElement,
  refId: undefined,
});

/** The highest unplaced topic above this one. Where topics are each other's parents in a circle, any of them. */
function topLeftOver(topic: TopicRecord, { topics }: MapIndex, placed: Placed): TopicRecord {
  const passed = new Set([topic]);
  for (let top = topic; ; ) {
    const above = top.refId && topics.get(top.refId);
    if (!above || passed.has(above) || placed.has(above.guid)) return top;
    passed.add(above);
    top = above;
  }
}

/** Returns the complete record of an item, and the items that can be placed after it, in order. */
function place(
  item: MapItemRecord,
  index: MapIndex,
): { complete: MapItemRecord; followers: MapItemRecord[]; labels?: readonly TopicRecord[] } {
  const id = item.record.guid;
  const relationships = index.relationships.of(id).map(asRelationship);
  if (item.kind === 'topic') {
    const topics = [...index.children.of(id), ...index.callouts.of(id)].map(asTopic);
    const boundaries = index.boundaries.of(id).map(asBoundary);
    return { complete: item, followers: [...topics, ...boundaries, ...relationships] };
  }
  const callouts = index.callouts.of(id);
  if (item.kind === 'boundary') {
    const { record } = item;
    const parents = [...(index.topicsInside.get(record) ?? [])];
    return {
      complete: asBoundary({ ...record, parents }),
      followers: [...callouts.map(asTopic), ...relationships],
    };
  }
  const labels = labelsAmong(
    callouts.filter((callout) => isLabel(callout, index)),
    item.record.textNode?.text,
  );
  const others = callouts.filter((callout) => !labels.includes(callout));
  return {
    complete: asRelationship(withLabel(item.record, labels.at(-1))),
    followers: [...others.map(asTopic), ...relationships],
    labels,
  };
}

/** Whether a callout can become a label. If it had more than a text, that would be lost. */
function isLabel(callout: TopicRecord, { children, callouts, relationships }: MapIndex): boolean {
  return (
    canBeTextNode(callout) &&
    !carriesMoreThanText(callout) &&
    [children, callouts, relationships].every((hanging) => hanging.of(callout.guid).length === 0)
  );
}

/** The callouts that become the label. A relationship has one text: if it has its own, only callouts that repeat it count. */
const labelsAmong = (callouts: readonly TopicRecord[], own: string | undefined): readonly TopicRecord[] =>
  own === undefined ? callouts.slice(-1) : callouts.filter(({ text }) => text === own);

/** The relationship's own label wins when it has a text. */
function withLabel(relationship: RelationshipRecord, callout: TopicRecord | undefined): RelationshipRecord {
  if (!callout || relationship.textNode?.text !== undefined) return relationship;
  return { ...relationship, textNode: toTextNode(callout) };
}
