/**
 * Brings the map to what the shared values say. It runs in the same way on every page, after each own step and whenever values
 * arrive, and looks only at what has changed. It never makes room for topics: such moves are values, too, from a step or
 * `separateTopics`.
 */

import { Point } from '../../foundation/geometry/point.ts';
import type { Guid } from '../../foundation/guid.ts';
import { isBoundary, isMapItem, isRelationship, isTopic, type MapObject } from '../../model/live/item.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import { CustomProperty } from '../../model/live/items/customProperties.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { initVisibility } from '../../model/live/visibility.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import { LayoutType } from '../../model/properties/enums.ts';
import { loadOrder } from '../../model/records/loadOrder.ts';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import { determineMapLayout } from '../../model/records/mapRules.ts';
import { iconSchema, imageSchema } from '../../model/records/pictureRecords.ts';
import { readStored } from '../../model/records/schema.ts';
import { customPropertySchema } from '../../model/records/smallRecords.ts';
import { Beginning } from '../beginning.ts';
import { unknownWorkOn } from '../conflicts/workOnItems.ts';
import { neededFor } from '../deletedInUse/needed.ts';
import { placedBy } from '../overlaps/placed.ts';
import { ParentLinks } from '../parents/parentLinks.ts';
import { SiblingSorter } from '../parents/siblingSorter.ts';
import { TopicPlaces } from '../places/topicPlaces.ts';
import type { ValueDraft } from '../readStep.ts';
import type { IsInHand } from '../sharingPorts.ts';
import { ASPECT, isPlace, MAP_ID, type SharedValue, type SharedValues, type ValueKey } from '../values.ts';
import { ItemLifecycle } from './itemLifecycle.ts';
import { KeptSelection } from './keptSelection.ts';
import { PropertyWriter, roundHandles } from './propertyWriter.ts';
import { SharedSlides } from './sharedSlides.ts';
import { showIcons } from './showIcons.ts';

interface ChangedValue extends ValueKey {
  readonly value: SharedValue;
}

/** The values that have changed, the oldest first. */
class ChangedValues {
  readonly #byValue = new Map<SharedValue, ChangedValue>();

  constructor(private readonly values: SharedValues) {}

  add(valueKeys: Iterable<ValueKey>): void {
    for (const { id, aspect } of valueKeys) {
      const value = this.values.get({ id, aspect });
      if (value) this.#byValue.set(value, { id, aspect, value });
    }
  }

  of(...aspects: readonly string[]): ChangedValue[] {
    return this.#sorted((aspect) => aspects.includes(aspect));
  }

  /** Includes places that pages of an earlier version have written. */
  get places(): ChangedValue[] {
    return this.#sorted((aspect) => isPlace({ aspect }) || aspect === ASPECT.placeOnMap);
  }

  get properties(): ChangedValue[] {
    return this.#sorted((aspect) => Number(aspect) > 0);
  }

  #sorted(isWanted: (aspect: string) => boolean): ChangedValue[] {
    const changed = [...this.#byValue.values()].filter(({ aspect }) => isWanted(aspect));
    return changed.sort((a, b) => a.value.time - b.value.time || (a.id < b.id ? -1 : 1));
  }
}

/** What else a step of this page has changed in the map, so that it may differ from what the values say. */
interface LocalChanges {
  /** Topics that have another parent, or none because an undo has deleted it. */
  readonly reparented?: Iterable<Topic>;
  /** Lists of siblings in which the order may have changed: an undo restores the old one. */
  readonly lists?: ReadonlySet<unknown>;
  /** Topics that may have moved. */
  readonly moved?: Iterable<Topic>;
}

export class MapUpdater {
  readonly #beginning: Beginning;
  readonly slides: SharedSlides;
  readonly places: TopicPlaces;
  readonly selection: KeptSelection;
  readonly #parentLinks: ParentLinks;
  readonly #lifecycle: ItemLifecycle;
  readonly #siblings: SiblingSorter;
  /** Deletions that wait, as somebody works on the item here, or another page is to bring it back. */
  readonly #pendingDeletions = new Set<ValueKey>();

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly isInHand: IsInHand = () => false,
  ) {
    this.#beginning = new Beginning(map);
    this.slides = new SharedSlides(map, values);
    this.#parentLinks = new ParentLinks(map, values, this.#beginning);
    this.places = new TopicPlaces(map, values, this.#parentLinks);
    this.selection = new KeptSelection(map, isInHand);
    this.#lifecycle = new ItemLifecycle(map, values, this.#beginning, this.#parentLinks, this.selection);
    this.#siblings = new SiblingSorter(map, values, this.#beginning);
  }

  /** The items that others have deleted, and that are still here. */
  get pendingDeletions(): Guid[] {
    return Array.from(this.#pendingDeletions, ({ id }) => id);
  }

  /** The item under an identifier, if it is there. */
  find(id: Guid): MapObject | null {
    if (id === MAP_ID) return this.map;
    return this.map.getItem(id) ?? this.map.getCustomProperty(id);
  }

  /** The identifier of what a topic belongs on, also when that is deleted. */
  parentOf(topic: Guid): Guid {
    return this.#parentLinks.intendedLinkOf(topic).parent;
  }

  /** Topics that float because what they belong on is gone. */
  get orphans(): Iterable<Topic> {
    return this.#parentLinks.orphans;
  }

  /** Whether everybody has this picture. */
  isKnown(picture: Guid): boolean {
    const isShared = (aspect: string) => this.values.get({ id: picture, aspect }) !== undefined;
    return this.#beginning.rankOf(picture) !== undefined || isShared(ASPECT.icon) || isShared(ASPECT.image);
  }

  /** Returns the topics that have moved, grown or become visible. */
  update(kind: number, changed: Iterable<ValueKey>, besides: LocalChanges = {}): ReadonlySet<Guid> {
    const { journal } = this.map;
    return journal.record(kind, 'sync', () => {
      this.#update(changed, besides);
      // `changesSoFar` is computed at each access.
      const { changesSoFar } = journal;
      return changesSoFar ? placedBy(changesSoFar) : new Set();
    });
  }

  #update(
    changed: Iterable<ValueKey>,
    { reparented = [], lists = new Set(), moved = [] }: LocalChanges,
  ): void {
    this.#parentLinks.recheck(reparented);
    const changes = new ChangedValues(this.values);
    changes.add(changed);
    changes.add(this.#pendingDeletions);
    this.#pendingDeletions.clear();

    const pictures = changes.of(ASPECT.icon, ASPECT.image);
    this.#takePictures(pictures);
    if (changes.of(ASPECT.view, ASPECT.views).length > 0) this.slides.showSlides();
    const made = this.#updateItems(changes);
    if (pictures.length > 0) this.#siblings.sortPictures();
    for (const id of made) changes.add(this.values.aspectsOf(id));
    this.#writeValues(changes);
    const placed = changes.places.map(({ id }) => this.map.getTopic(id)).filter(isTopic);
    // Includes topics whose size has changed because of others.
    const others = new Set([...(this.map.changeNotes?.boxes.keys() ?? []), ...moved]);
    this.places.place([...placed, ...this.#parentLinks.orphans], others);
    // Placing a branch may have changed the sides on which its subtopics stand.
    const below = this.map.changeNotes?.boxes.keys() ?? [];
    const columns = [placed, others, below].flatMap((topics) => [...childListsOf(topics)]);
    this.#sortSiblings(changes, new Set([...lists, ...columns]));
    this.selection.selectReturned();
  }

  /** Sorts subtopics in the order that people have given them, wherever they stand now. */
  inSharedOrder(column: readonly Topic[]): Topic[] {
    return this.#siblings.inSharedOrder(column);
  }

  /** Of these lists, the orders of subtopics that others don't know yet. */
  unsentOrders(changed: ReadonlySet<unknown>): ValueDraft[] {
    return this.#siblings.unsentOrders(changed);
  }

  /** Places all topics again, as some may have grown when their pictures were loaded. */
  placeTopics(): void {
    const { topics } = this.map;
    this.places.place(topics);
    this.#siblings.sortLists(childListsOf(topics));
  }

  /** Places a branch again after its topic has got another size, as the picture was loaded. */
  placeGrown(branch: readonly Topic[]): void {
    this.places.place([], branch);
    this.#siblings.sortLists(childListsOf(branch));
  }

  /**
   * The map has just been stored for the first time, and others start from its record: the map takes over the order of
   * items there, its whole numbers, and the layout that opening gives to all topics.
   */
  adoptStored(stored: MapRecord): void {
    const isUntouched = (id: Guid, aspect: string) => !this.values.get({ id, aspect });
    const { items } = loadOrder(stored);
    this.#beginning.reorder(items.map(({ record }) => record.guid ?? MAP_ID));
    const firstTopic = items.find((item) => item.kind === 'topic')?.record;
    this.map.layout.setUserValue(determineMapLayout(stored, firstTopic));
    for (const { id, box, layout } of this.map.topics) {
      box.setPosition(Point.parse(String(box.position)));
      if (isUntouched(id, String(layout.field.id))) layout.setValue(LayoutType.freeLayoutType);
    }
    this.places.takeAsOpened();
    this.placeTopics();
    for (const line of this.map.relationships) {
      roundHandles(line, (property) => isUntouched(line.id, String(property)));
    }
    this.#siblings.sortAll();
  }

  /** Adds pictures to the map's libraries, where topics find them. */
  #takePictures(pictures: readonly ChangedValue[]): void {
    const { mapIcons, mapImages } = this.map;
    for (const { aspect, value } of pictures) {
      const icon = aspect === ASPECT.icon ? readStored(iconSchema, value.text) : undefined;
      const image = aspect === ASPECT.image ? readStored(imageSchema, value.text) : undefined;
      if (icon) mapIcons.addRecord(icon);
      if (image) mapImages.addRecord(image);
    }
  }

  /** Sorts siblings. The order of subtopics follows from where they stand, so this comes after `places.place`. */
  #sortSiblings(changes: ChangedValues, lists: ReadonlySet<unknown>): void {
    const { map } = this;
    const reordered = changes.of(ASPECT.subtopics).map(({ id }) => map.getTopic(id)?.children);
    for (const { id } of changes.of(ASPECT.siblingsAbove))
      reordered.push(map.getTopic(id)?.parentTopic?.children);
    // The value may give another age to an item that was here already.
    const aged = new Set(changes.of(ASPECT.record).map(({ id }) => this.find(id)));
    const listed = [...aged].flatMap(listsWith);
    this.#siblings.sortLists(
      new Set([...lists, ...reordered, ...listed, ...(map.changeNotes?.lists.keys() ?? [])]),
      aged,
    );
  }

  /**
   * Removes deleted items, makes new ones, and hangs topics on their parents. Returns the new ones. Relationships and boundaries
   * are made after the topics at which they end.
   */
  #updateItems(changes: ChangedValues): Guid[] {
    const { map } = this;
    const items = changes.of(ASPECT.record);
    const made: Guid[] = [];
    const isToBeRemoved = ({ id, value }: ChangedValue) =>
      value.text === undefined || this.values.itemsToRemake.has(id);
    const staying = map.relationships.filter((line) => this.isInHand(line) || this.#isWaitedFor(line.id));
    const needed = neededFor(staying, this.values);
    for (const change of items) if (isToBeRemoved(change)) this.#remove(change, needed);
    const topics: Topic[] = [];
    const byAge = items.toSorted((a, b) => (a.value.made ?? 0) - (b.value.made ?? 0));
    for (const { id, value } of this.#parentsFirst(byAge)) {
      if (value.text === undefined || this.find(id)) continue;
      if (value.itemType === ItemType.topic) {
        const topic = this.#lifecycle.makeTopic(id, value);
        if (topic) topics.push(topic);
      } else if (value.itemType !== ItemType.customProperty) this.#lifecycle.expectLine(id, value);
    }
    for (const topic of topics) initVisibility(topic);
    // The record of a topic that was deleted may include its custom properties, as they were then.
    made.push(...topics.flatMap((topic) => [topic, ...topic.customProperties]).map(({ id }) => id));

    const rehung = changes
      .of(ASPECT.parent)
      .map(({ id }) => map.getTopic(id))
      .filter(isTopic);
    const reparented = this.#parentLinks.hangTopics([...topics, ...rehung]);
    const regrouped = changes.of(ASPECT.enclosed).map(({ id }) => map.getBoundary(id));
    // Includes topics that a redo here has hung elsewhere already: their siblings in a boundary may be others by now.
    const boundaries: Boundary[] = [
      ...regrouped.filter(isBoundary),
      ...[...reparented, ...rehung].flatMap((topic) => topic.boundaries),
    ];
    const lines = this.#lifecycle.makeWaitingLines(boundaries);
    // Callouts can hang on lines, so they come after them. A boundary may also enclose by now what hangs on it.
    const callouts = this.#parentLinks.hangTopics();
    // Boundaries enclose siblings only, and these callouts have got their parents just now.
    lines.push(...this.#lifecycle.makeWaitingLines(callouts.flatMap((topic) => topic.boundaries)));
    made.push(...lines.map(({ id }) => id));

    for (const topic of new Set(this.#ownersOf(changes))) made.push(...this.#updateCustomProperties(topic));
    return made;
  }

  /** Sorts parents before children: to hang a topic on its parent later moves its whole branch, maybe thousands of topics. */
  #parentsFirst(items: readonly ChangedValue[]): Iterable<ChangedValue> {
    const changeById = new Map(items.map((item) => [item.id, item]));
    const ordered = new Set<ChangedValue>();
    for (const item of items) {
      const path = new Set<ChangedValue>();
      for (let next: ChangedValue | undefined = item; next && !ordered.has(next) && !path.has(next); ) {
        path.add(next);
        next = changeById.get(this.parentOf(next.id));
      }
      for (const above of [...path].reverse()) ordered.add(above);
    }
    return ordered;
  }

  /** `needed` are lines that stay for now, and the items at their ends. */
  #remove(change: ChangedValue, needed: ReadonlySet<unknown>): void {
    const item = this.find(change.id);
    this.#lifecycle.forgetLine(change.id);
    if (item && (this.#isWaitedFor(change.id) || this.isInHand(item) || needed.has(item))) {
      this.#pendingDeletions.add(change);
      return;
    }
    this.values.itemsToRemake.delete(change.id);
    if (item instanceof CustomProperty) item.delete();
    else if (isMapItem(item)) this.#lifecycle.remove(item);
  }

  /** Whether some page is to bring a deleted item back, since the deletion was made without knowing all words on it. */
  #isWaitedFor(id: Guid): boolean {
    const value = this.values.get({ id, aspect: ASPECT.record });
    return value !== undefined && unknownWorkOn(this.values, id, value).length > 0;
  }

  /** The topics whose custom properties come, go or change places, and those that have come back with old ones. */
  #ownersOf(changes: ChangedValues): Topic[] {
    const items = changes.of(ASPECT.record).map(({ id, value }) => value.owner ?? id);
    const reordered = changes.of(ASPECT.properties).map(({ id }) => id);
    return [...items, ...reordered].map((id) => this.map.getTopic(id)).filter(isTopic);
  }

  #updateCustomProperties(topic: Topic): Guid[] {
    const made: Guid[] = [];
    const present = topic.customProperties.map(({ id }) => id);
    const known = new Set([...present, ...this.values.propertiesOf(topic.id)]);
    if (known.size === 0) return made;
    for (const id of known) {
      const value = this.values.get({ id, aspect: ASPECT.record });
      const item = this.find(id);
      if (value && value.text === undefined) item?.delete();
      else if (value && !item) {
        const record = readStored(customPropertySchema, value.text);
        if (record && topic.propertyList.restore({ ...record, guid: id })) made.push(id);
      }
    }
    this.#siblings.sortProperties(topic);
    return made;
  }

  #writeValues(changes: ChangedValues): void {
    const writer = new PropertyWriter(this.map);
    for (const { id, aspect, value } of changes.properties) {
      const item = this.find(id);
      if (item) writer.write(item, Number(aspect), value);
    }
    writer.updateDependents();
    for (const { id, value } of changes.of(ASPECT.icons)) {
      const topic = this.map.getTopic(id);
      if (topic) showIcons(topic, value.text);
    }
  }
}

const childListsOf = (topics: Iterable<Topic>): Set<unknown> =>
  new Set(Array.from(topics, ({ parentTopic }) => parentTopic?.children));

/** The lists in which an item stands among others of its kind. */
function listsWith(item: MapObject | null): unknown[] {
  if (isTopic(item)) {
    const { map, parent } = item;
    return [map.topics, map.floats, parent?.callouts, isTopic(parent) && parent.children];
  }
  if (isBoundary(item)) return [item.map.boundaries, ...item.enclosed.map(({ boundaries }) => boundaries)];
  if (!isRelationship(item)) return [];
  return [item.map, item.ref1, item.ref2].map((owner) => owner?.relationships);
}
