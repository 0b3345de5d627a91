/** Makes copied records ready for the map: under their identifiers there, and hung on the item that the user selected. */
import { Guid } from '../../../foundation/guid.ts';
import { TopicType } from '../../properties/enums.ts';
import type { BoundaryRecord } from '../../records/lineRecords.ts';
import { linksToCopies } from '../../records/links.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import { isBoundary, isTopic, type MapItem } from '../item.ts';
import type { Boundary } from '../items/boundary.ts';
import type { ClipboardData, DataItems } from './clipboard.ts';

const { topicElement, calloutElement, floatingElement } = TopicType;

type Ids = ReadonlyMap<Guid | undefined, Guid>;

/** Includes custom properties, since changes refer to them by their own identifiers. */
const idsIn = (items: readonly MapItemRecord[]): Guid[] =>
  items
    .flatMap(({ kind, record }) => (kind === 'topic' ? [record, ...record.customProperties] : [record]))
    .flatMap(({ guid }) => guid ?? []);

export const newIdsFor = (items: readonly MapItemRecord[]): Ids =>
  new Map(idsIn(items).map((id) => [id, Guid.create()]));

export const sameIdsFor = (items: readonly MapItemRecord[]): Ids =>
  new Map(idsIn(items).map((id) => [id, id]));

/** While `selfContained` is on, references that lead out of a copy are empty. */
export const PASTE_DEFAULTS = { selfContained: false };

/** Copies the records with other identifiers, also in their references to each other. Those to other items usually stay. */
export function withIds(items: readonly MapItemRecord[], ids: Ids): MapItemRecord[] {
  const renew = <I extends Guid | undefined>(id: I): Guid | I =>
    ids.get(id) ?? (PASTE_DEFAULTS.selfContained ? Guid.empty : id);
  return items.map((item) => {
    // Whether it is visible depends on what it will hang on.
    const fresh = { guid: ids.get(item.record.guid), visible: undefined, oGuid: undefined };
    if (item.kind === 'topic') {
      const { record } = item;
      const customProperties = record.customProperties.map((property) => ({
        ...property,
        guid: ids.get(property.guid) ?? Guid.create(),
      }));
      // The desired place of a callout may be relative to a line on which the copy does not hang.
      const { posReal: posDesired } = record;
      const refId = renew(record.refId);
      const link = record.link && linksToCopies(record.link, ids);
      return { ...item, record: { ...record, ...fresh, refId, customProperties, posDesired, link } };
    }
    if (item.kind === 'boundary') {
      const parents = item.record.parents.map((id) => renew(id));
      return { kind: 'boundary', record: { ...item.record, ...fresh, parents } };
    }
    const [ref1Id, ref2Id] = [renew(item.record.ref1Id), renew(item.record.ref2Id)];
    return { ...item, record: { ...item.record, ...fresh, ref1Id, ref2Id } };
  });
}

/** The groups that a paste creates, in this order, and the boundary whose place the first one takes. */
export interface Paste {
  replaced: Boundary | null;
  boundary: readonly MapItemRecord[];
  topics: readonly (readonly MapItemRecord[])[];
  relationships: readonly (readonly MapItemRecord[])[];
}

/**
 * Hangs the copied items on the target: topics below it, relationships from it to itself, and the last boundary around
 * it. Without a target topics float. What cannot hang there keeps the references that it was copied with. Null when nothing
 * can be pasted.
 */
export function prepareForPaste(
  data: ClipboardData,
  target: MapItem | null,
  { advancedRelationships, isMove = false }: { advancedRelationships: boolean; isMove?: boolean },
): Paste | null {
  const { boundaryStartingData, topicStartingData, relationStartingData } = data;
  const all = [...boundaryStartingData, ...topicStartingData, ...relationStartingData];
  // Items of one group may refer to those of another.
  const items = all.flatMap((group) => group.items);
  const ids = isMove ? sameIdsFor(items) : newIdsFor(items);
  const [boundaries, topics, relationships] = [
    groupsOfKind(boundaryStartingData, 'boundary', ids),
    groupsOfKind(topicStartingData, 'topic', ids),
    groupsOfKind(relationStartingData, 'relationship', ids),
  ];
  const { boundary, replaced, isHung } = placeBoundary(boundaries.at(-1), target);
  // What was to hang on a boundary hangs on the one that takes its place.
  const parent = target && replaced === target ? boundary[0]?.record.guid : target?.id;
  const takesLines = target !== null && (isTopic(target) || advancedRelationships);
  if (!isHung && topics.length === 0 && !(takesLines && relationships.length > 0)) return null;
  return {
    replaced,
    boundary,
    topics: topics.map(([root, ...rest]) => [hangTopic(root, parent, target), ...rest]),
    relationships: relationships.map(([line, ...rest]) => [
      takesLines ? { ...line, record: { ...line.record, ref1Id: parent, ref2Id: parent } } : line,
      ...rest,
    ]),
  };
}

type Of<K extends MapItemRecord['kind']> = Extract<MapItemRecord, { kind: K }>;
/** The selected item's own record stands first. */
type Group<K extends MapItemRecord['kind']> = readonly [Of<K>, ...MapItemRecord[]];

/** The groups under these identifiers, as far as they begin with an item of their kind. */
function groupsOfKind<K extends MapItemRecord['kind']>(
  groups: readonly DataItems[],
  kind: K,
  ids: Ids,
): Group<K>[] {
  return groups.map(({ items }) => withIds(items, ids)).filter((items) => beginsWith(items, kind));
}

function beginsWith<K extends MapItemRecord['kind']>(
  items: readonly MapItemRecord[],
  kind: K,
): items is Group<K> {
  return items[0]?.kind === kind;
}

interface PlacedBoundary {
  boundary: Paste['boundary'];
  replaced: Boundary | null;
  isHung: boolean;
}

function placeBoundary(group: Group<'boundary'> | undefined, target: MapItem | null): PlacedBoundary {
  const [first, ...rest] = group ?? [];
  if (!first) return { boundary: [], replaced: null, isHung: false };
  const around = (parents: BoundaryRecord['parents'], replaced: Boundary | null) => ({
    boundary: [{ ...first, record: { ...first.record, parents } }, ...rest],
    replaced,
    isHung: true,
  });
  if (isTopic(target)) return around([target.id], target.boundaries[0] ?? null);
  if (isBoundary(target)) {
    const parents = target.enclosed.map(({ id }) => id);
    return around(parents, target);
  }
  // A boundary around several topics would get an identical second one around the same topics.
  const boundary = first.record.parents.length > 1 ? [] : [first, ...rest];
  return { boundary, replaced: null, isHung: false };
}

function hangTopic(root: Of<'topic'>, parent: Guid | undefined, target: MapItem | null): MapItemRecord {
  const topicType = typeBelow(target, root.record.topicType);
  return { ...root, record: { ...root.record, refId: parent ?? Guid.empty, topicType } };
}

function typeBelow(target: MapItem | null, copied: TopicType | undefined): TopicType {
  if (!target) return floatingElement;
  return isTopic(target) && copied !== calloutElement ? topicElement : calloutElement;
}
