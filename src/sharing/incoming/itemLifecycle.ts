/**
 * Makes and removes items as their values say. A line exists while both its ends do, and a boundary encloses those of its
 * topics that exist; either comes back with them.
 */

import { Guid } from '../../foundation/guid.ts';
import { type Connectable, isAlive, isTopic, type MapItem } from '../../model/live/item.ts';
import { Boundary, topicsToEnclose } from '../../model/live/items/boundary.ts';
import { Relationship } from '../../model/live/items/relationship.ts';
import { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { refreshVisibility } from '../../model/live/visibility.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import {
  type BoundaryRecord,
  boundarySchema,
  type RelationshipRecord,
  relationshipSchema,
} from '../../model/records/lineRecords.ts';
import { readStored } from '../../model/records/schema.ts';
import { type TopicRecord, topicSchema } from '../../model/records/topicRecord.ts';
import type { Beginning } from '../beginning.ts';
import type { ParentLinks } from '../parents/parentLinks.ts';
import { ASPECT, type SharedValue, type SharedValues } from '../values.ts';
import type { KeptSelection } from './keptSelection.ts';

type Line = Relationship | Boundary;
type LineRecord = RelationshipRecord | BoundaryRecord;

const isBoundaryRecord = (record: LineRecord): record is BoundaryRecord => 'parents' in record;

export class ItemLifecycle {
  /** Lines that wait for an end, as they were when they had to go. */
  readonly #waiting = new Map<Guid, LineRecord>();

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly beginning: Beginning,
    private readonly parentLinks: ParentLinks,
    private readonly selection: KeptSelection,
  ) {}

  /** Makes a topic that is not on the map yet. */
  makeTopic(id: Guid, { text }: SharedValue): Topic | undefined {
    const record = readStored(topicSchema, text);
    if (!record) return undefined;
    const { parent, type } = this.parentLinks.intendedLinkOf(id);
    // Whether it is visible depends on its parent, which may have been folded or unfolded since.
    const topic = this.#newTopic({ ...record, guid: id, topicType: type, visible: undefined }, parent);
    // New topics take no layout from a record, but this one had it.
    topic.layout.setUserValue(record.layout);
    this.map.userState.addedByOthers.add(topic);
    return topic;
  }

  /** Hangs the topic on its parent at once if that exists: to do so later might move thousands of topics. */
  #newTopic(record: TopicRecord, parentId: Guid): Topic {
    const parent = Guid.isEmpty(parentId) ? null : this.map.getItem(parentId);
    return new Topic(this.map, record, parent);
  }

  /** Takes an item out of the map. What others have hung on it stays: topics float, lines wait. */
  remove(item: MapItem): void {
    const carried = isTopic(item) ? [...item.children, ...item.callouts] : [...item.callouts];
    for (const topic of carried) this.parentLinks.makeOrphan(topic);
    for (const relationship of new Set(item.relationships)) this.#removeForNow(relationship);
    if (isTopic(item)) for (const boundary of [...item.boundaries]) this.#updateBoundary(boundary, item);
    this.selection.deselectDeleted(item);
    item.delete();
  }

  #removeForNow(line: Line): void {
    this.#waiting.set(line.id, line.toRecord());
    this.remove(line);
  }

  /** Lets `makeWaitingLines` make a relationship or boundary as soon as its ends exist. */
  expectLine(id: Guid, { itemType, text }: SharedValue): void {
    const record =
      itemType === ItemType.boundary
        ? readStored(boundarySchema, text)
        : readStored(relationshipSchema, text);
    if (record) this.#waiting.set(id, { ...record, guid: id });
  }

  forgetLine(id: Guid): void {
    this.#waiting.delete(id);
  }

  /** Makes the waiting lines whose ends exist, and returns them. `changed` are boundaries that enclose other topics now. */
  makeWaitingLines(changed: Iterable<Boundary>): Line[] {
    const incomplete = this.map.boundaries.filter(
      ({ id, enclosed }) => enclosed.length !== this.#intendedTopicsOf(id)?.length,
    );
    for (const boundary of new Set([...changed, ...incomplete])) this.#updateBoundary(boundary);
    const made: Line[] = [];
    // Repeated until nothing new is made, as lines may end at other lines.
    for (let before = -1; before < made.length; ) {
      before = made.length;
      for (const [id, record] of this.#waiting) {
        // An undo may have brought it back already.
        if (this.map.getItem(id)) this.#waiting.delete(id);
        const line = this.#waiting.has(id) && this.#makeLine(id, record);
        if (!line) continue;
        this.#waiting.delete(id);
        refreshVisibility(line);
        made.push(line);
      }
    }
    return made;
  }

  #makeLine(id: Guid, record: LineRecord): Line | undefined {
    const { map } = this;
    if (isBoundaryRecord(record)) {
      const topics = this.#topicsInside(id, record.parents);
      if (topics.length === 0) return undefined;
      return new Boundary(map, topics, record);
    }
    const [start, end] = [record.ref1Id, record.ref2Id].map((ref): Connectable | null =>
      map.getItem(ref ?? Guid.empty),
    );
    return start && end ? new Relationship(map, start, end, record) : undefined;
  }

  /** The topics that belong inside a boundary and exist. */
  #topicsInside(id: Guid, recorded: readonly Guid[] = []): readonly Topic[] {
    return topicsToEnclose(this.map.getTopics(this.#intendedTopicsOf(id) ?? recorded));
  }

  #intendedTopicsOf(id: Guid): readonly Guid[] | undefined {
    const value = this.values.get({ id, aspect: ASPECT.enclosed });
    return value ? Guid.parseNGuids(value.text) : this.beginning.enclosed.get(id);
  }

  #updateBoundary(boundary: Boundary, without?: Topic): void {
    if (!isAlive(boundary)) return;
    const topics = this.#topicsInside(boundary.id).filter((topic) => topic !== without);
    if (topics.length === 0) {
      this.#removeForNow(boundary);
      return;
    }
    const { enclosed } = boundary;
    if (topics.length !== enclosed.length || topics.some((topic, index) => topic !== enclosed[index]))
      boundary.enclose(topics);
  }
}
