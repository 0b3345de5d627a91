/**
 * All ways of going over the map's items. Every walk keeps a stack of its own, since maps may be deeper than calls
 * can nest, and reads an item's lists only after the item was handed over.
 */
import { type IMapItem, isBoundary, isRelationship, isTopic, type MapItem } from './item.ts';
import type { PMapDocument } from './map.ts';
import type { PTopic } from './topic.ts';

const isMapItem = (item: IMapItem | null): item is MapItem =>
  isTopic(item) || isRelationship(item) || isBoundary(item);

/** What an item cannot be without: a topic's parent, the topics inside a boundary, the ends of a relationship. */
export function hangsOn(item: MapItem): readonly MapItem[] {
  if (isBoundary(item)) return item.parents;
  const hosts = isTopic(item) ? [item.parent] : [item.ref1, item.ref2];
  return hosts.filter(isMapItem);
}

/** What hangs on an item itself, in the order of most walks. */
export function hangingOn(item: MapItem): readonly MapItem[] {
  return isTopic(item)
    ? [...item.children, ...item.callouts, ...item.boundaries, ...item.relationships]
    : [...item.callouts, ...item.relationships];
}

/** Each item before what follows it. `enters` is asked when an item's turn has come; a refused one ends its branch. */
function* downwards<T extends MapItem>(
  starts: readonly T[],
  following: (item: T) => readonly T[],
  enters: (item: T) => boolean = () => true,
): Generator<T, void, undefined> {
  const waiting = starts.toReversed();
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    if (!enters(item)) continue;
    yield item;
    const next = following(item);
    for (let i = next.length - 1; i >= 0; i--) waiting.push(next[i] as T);
  }
}

/** Each item after what follows it. */
function* upwards<T extends MapItem>(
  starts: readonly T[],
  following: (item: T) => readonly T[],
  enters: (item: T) => boolean,
): Generator<T, void, undefined> {
  const waiting = starts.map((item) => ({ item, isDone: false })).reverse();
  for (let turn = waiting.pop(); turn; turn = waiting.pop()) {
    if (turn.isDone) {
      yield turn.item;
      continue;
    }
    if (!enters(turn.item)) continue;
    waiting.push({ item: turn.item, isDone: true });
    for (const item of following(turn.item).toReversed()) waiting.push({ item, isDone: false });
  }
}

/** A topic and its subtopics at every depth, without any callouts. */
export const branchOf = (topic: PTopic) => downwards([topic], ({ children }) => children);

/** A topic, its callouts, their callouts and so on, without any subtopics. */
export const calloutsBelow = (topic: PTopic) => downwards([topic], ({ callouts }) => callouts);

/** A topic with all subtopics and callouts below it, the subtopics of each first. */
export const branchWithCallouts = (topic: PTopic) =>
  downwards([topic], ({ children, callouts }) =>
    callouts.length > 0 ? [...children, ...callouts] : children,
  );

/** Lets visible items in, and each line or boundary once, although several topics lead to it. */
function visibleOnce(passed: Set<MapItem>): (item: MapItem) => boolean {
  return (item) => {
    if (!item.isVisible) return false;
    if (isTopic(item)) return true;
    const isNew = !passed.has(item);
    passed.add(item);
    return isNew;
  };
}

/**
 * The visible topics of a tree as they are drawn, also those that hang on its boundaries and relationships. Walks that
 * share `passed` meet what hangs between two trees only once.
 */
export function* visibleTopics(
  root: PTopic,
  passed = new Set<MapItem>(),
): Generator<PTopic, void, undefined> {
  for (const item of downwards<MapItem>([root], hangingOn, visibleOnce(passed))) {
    if (isTopic(item)) yield item;
  }
}

const topmostFirst = (item: MapItem): readonly MapItem[] =>
  isTopic(item)
    ? [
        ...item.children.toReversed(),
        ...item.callouts.toReversed(),
        ...item.boundaries,
        ...item.relationships,
      ]
    : hangingOn(item);

/**
 * The visible topics of the map from the topmost one down, for hits. The search can be narrowed to a set of items that
 * holds, with each topic that matters, everything that leads to it.
 */
export function* topicsFromTop(
  map: PMapDocument,
  within?: ReadonlySet<MapItem>,
): Generator<PTopic, void, undefined> {
  const roots = [...map.floats.toReversed(), ...(map.central ? [map.central] : [])];
  const isVisible = visibleOnce(new Set());
  const enters = (item: MapItem) => (!within || within.has(item)) && isVisible(item);
  for (const item of upwards<MapItem>(roots, topmostFirst, enters)) if (isTopic(item)) yield item;
}

/** Whether the walk goes to the subtopics of a collapsed topic; what else hangs on that topic is met either way. */
interface DeepWalk {
  entersCollapsed: boolean;
}

/** Everything that hangs on the starts, directly or not. */
function* everythingBelow(
  starts: readonly MapItem[],
  { entersCollapsed }: DeepWalk,
  isReady: (item: MapItem, passed: ReadonlySet<MapItem>) => boolean,
): Generator<MapItem, void, undefined> {
  const passed = new Set<MapItem>();
  const following = (item: MapItem) => {
    if (entersCollapsed || !isTopic(item) || !item.collapsed.getValue()) return hangingOn(item);
    return [...item.callouts, ...item.boundaries, ...item.relationships];
  };
  const enters = (item: MapItem) => {
    // Who is not ready yet is met again from each item that it waits for.
    if (passed.has(item) || !isReady(item, passed)) return false;
    passed.add(item);
    return true;
  };
  yield* downwards(starts, following, enters);
}

const enclosesOnly = ({ parents }: { parents: readonly MapItem[] }, items: ReadonlySet<MapItem>) =>
  parents.length < 2 || parents.every((parent) => items.has(parent));

/**
 * The items and everything that hangs on them, at any distance: topics, boundaries and relationships, visible or not.
 * Each comes after all that it hangs on, as far as the walk gets there. A boundary around topics outside is left out.
 */
export function* itemsBelow(
  starts: readonly MapItem[],
  walk: DeepWalk = { entersCollapsed: true },
): Generator<MapItem, void, undefined> {
  const isMet = (item: MapItem, passed: ReadonlySet<MapItem>) =>
    !isBoundary(item) || enclosesOnly(item, passed);
  const reached = new Set(everythingBelow(starts, walk, isMet));
  yield* everythingBelow(starts, walk, (item, passed) =>
    isRelationship(item)
      ? starts.includes(item) || hangsOn(item).every((end) => passed.has(end) || !reached.has(end))
      : isMet(item, passed),
  );
}

/** Every item of the map, after all that it hangs on. */
export const allItems = (map: PMapDocument) =>
  itemsBelow([...(map.central ? [map.central] : []), ...map.floats]);

/** The items and everything that goes when they go, each before what it hangs on. */
export function forDestruction(items: readonly MapItem[]): MapItem[] {
  const passed = new Set<MapItem>();
  const enters = (item: MapItem) => {
    const isNew = !passed.has(item);
    passed.add(item);
    return isNew;
  };
  return [...upwards(items, hangingOn, enters)];
}
