/**
 * All ways of going over the map's items. No walk is recursive, since maps may be deeper than calls can nest. Each returns a
 * list, so that callers can move or delete the items while they go through it.
 *
 *   branchOf             a topic and its subtopics at every depth
 *   calloutsBelow        a topic, its callouts, their callouts and so on
 *   branchWithCallouts   both together; `branchesWithCallouts` for several topics
 *   topicsFromBottom     the visible topics as they are drawn; `branchFromBottom` for one branch
 *   topicsFromTop        the visible topics as a pointer meets them; `branchFromTop` for one branch
 *   itemsReached         all that hangs on some items, also lines and boundaries
 *   itemsBelow           the same, each after all that it hangs on; `allItems` for the whole map
 *   inDeletionOrder      the same, each before what it hangs on
 *   withDependencies     some items and all that they hang on
 */
import { isBoundary, isMapItem, isRelationship, isTopic, type MapItem } from './item.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';

/** What an item cannot be without: a topic's parent, the topics inside a boundary, the ends of a relationship. */
export function dependenciesOf(item: MapItem): readonly MapItem[] {
  if (isBoundary(item)) return item.enclosed;
  const dependencies = isTopic(item) ? [item.parent] : [item.ref1, item.ref2];
  return dependencies.filter(isMapItem);
}

/** The topics that this one hangs on, the nearest first. */
export function ancestorsOf(topic: Topic): Topic[] {
  const above: Topic[] = [];
  for (let parent = topic.parentTopic; parent; parent = parent.parentTopic) above.push(parent);
  return above;
}

/** The items and all that they hang on, up to the roots. */
export function withDependencies(items: Iterable<MapItem>): Set<MapItem> {
  const found = new Set(items);
  // The loop also reaches the items that it adds to the set.
  for (const item of found) for (const dependency of dependenciesOf(item)) found.add(dependency);
  return found;
}

/** The topics without those that hang on others of them, at any depth. */
export function withoutDescendants(topics: readonly Topic[]): Topic[] {
  const all = new Set<MapItem>(topics);
  return topics.filter(
    (topic) => ![...withDependencies([topic])].some((above) => above !== topic && all.has(above)),
  );
}

/** What hangs directly on an item, in the order of most walks. */
export function dependentsOf(item: MapItem): readonly MapItem[] {
  if (!isTopic(item)) return concat<MapItem>(item.callouts, item.relationships);
  return concat<MapItem>(item.children, otherDependents(item));
}

/** The topics that hang directly on this one. */
export const directlyBelow = ({ children, callouts }: Topic): readonly Topic[] => concat(children, callouts);

/** What hangs on a topic besides its subtopics. */
const otherDependents = ({ callouts, boundaries, relationships }: Topic): readonly MapItem[] =>
  concat<MapItem>(callouts, concat<MapItem>(boundaries, relationships));

/** Both lists as one. Copies nothing when one of them is empty, as few topics have anything but subtopics. */
export function concat<T>(first: readonly T[], second: readonly T[]): readonly T[] {
  if (second.length === 0) return first;
  return first.length === 0 ? second : [...first, ...second];
}

type Following<T> = (item: T) => readonly T[];
/** Called for each item when its turn has come. False skips the item with all that follows it. */
type Enters<T> = (item: T) => boolean;

/** Adds the items in reverse, so that `pop` takes the first one first. */
export function pushReversed<T>(waiting: T[], items: readonly T[]): void {
  for (let i = items.length - 1; i >= 0; i--) waiting.push(items[i] as T);
}

/** Visits each item before those that `following` returns for it. */
export function preOrder<T>(starts: readonly T[], following: Following<T>, enters?: Enters<T>): T[] {
  const visited: T[] = [];
  const waiting = starts.toReversed();
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    if (enters && !enters(item)) continue;
    visited.push(item);
    pushReversed(waiting, following(item));
  }
  return visited;
}

/** Visits each item after those that `following` returns for it. */
function postOrder<T>(starts: readonly T[], following: Following<T>, enters: Enters<T>): T[] {
  const visited: T[] = [];
  const waiting = starts.toReversed();
  /** The way down to the present item. These are still in `waiting`, as each is visited after all below it. */
  const entered: T[] = [];
  for (let item = waiting.at(-1); item; item = waiting.at(-1)) {
    if (item !== entered.at(-1) && enters(item)) {
      entered.push(item);
      pushReversed(waiting, following(item));
      continue;
    }
    waiting.pop();
    if (item === entered.at(-1)) {
      entered.pop();
      visited.push(item);
    }
  }
  return visited;
}

/** A topic and its subtopics at every depth, without any callouts. */
export const branchOf = (topic: Topic) => preOrder([topic], ({ children }) => children);

/** A topic, its callouts, their callouts and so on, without any subtopics. */
export const calloutsBelow = (topic: Topic) => preOrder([topic], ({ callouts }) => callouts);

/** A topic with all subtopics and callouts below it, the subtopics of each first. */
export const branchWithCallouts = (topic: Topic) => branchesWithCallouts([topic]);

/** These topics with all below them. `enters` is called for each before those below it; false skips its whole branch. */
export const branchesWithCallouts = (topics: readonly Topic[], enters?: Enters<Topic>) =>
  preOrder(topics, directlyBelow, enters);

/**
 * A topic and all below it, depth by depth, the callouts of each topic before its subtopics. Gone through from the end, it gives
 * each topic after all that hang on it.
 */
export function breadthFirstTraversal(root: Topic | null): Topic[] {
  const visited = root ? [root] : [];
  // The loop also reaches the topics that it adds to the list.
  for (const { callouts, children } of visited)
    for (const below of concat(callouts, children)) visited.push(below);
  return visited;
}

/** Lets visible items in, and each line or boundary once, although several topics lead to it. */
function visibleOnce(passed: Set<MapItem>): Enters<MapItem> {
  return (item) => {
    if (!item.isVisible) return false;
    if (isTopic(item)) return true;
    const isNew = !passed.has(item);
    passed.add(item);
    return isNew;
  };
}

/** The topics without parent, as they lie over each other: the central one at the bottom. */
export const rootsOf = ({ central, floats }: MindMap): Topic[] =>
  central ? [central, ...floats] : [...floats];

const drawnIn = (branch: Topic, enters: Enters<MapItem>): Topic[] =>
  preOrder<MapItem>([branch], dependentsOf, enters).filter(isTopic);

/** The visible topics in drawing order, from the bottom up. A callout of a line between two trees belongs to the upper one. */
export function topicsFromBottom(map: MindMap): Topic[] {
  const enters = visibleOnce(new Set());
  const trees = rootsOf(map)
    .reverse()
    .map((root) => drawnIn(root, enters));
  return trees.reverse().flat();
}

/** A branch in drawing order, with what hangs on its lines. */
export const branchFromBottom = (topic: Topic): Topic[] => drawnIn(topic, visibleOnce(new Set()));

function topmostFirst(item: MapItem): readonly MapItem[] {
  if (!isTopic(item)) return dependentsOf(item);
  const { children, callouts, boundaries, relationships } = item;
  const above = concat(children.toReversed(), callouts.toReversed());
  return concat<MapItem>(above, concat<MapItem>(boundaries, relationships));
}

const seenIn = (branches: readonly Topic[]): Topic[] =>
  postOrder<MapItem>(branches, topmostFirst, visibleOnce(new Set())).filter(isTopic);

/** The visible topics of a branch, from the topmost one down, as a pointer meets them. */
export const branchFromTop = (topic: Topic): Topic[] => seenIn([topic]);

/** The visible topics of the map from the topmost one down; with `among`, only those of them. */
export function topicsFromTop(map: MindMap, among?: ReadonlySet<MapItem>): Topic[] {
  const roots = rootsOf(map).reverse();
  if (!among) return seenIn(roots);
  // Enters only branches that contain one of them, to be fast also where thousands of topics hang on one.
  const onTheWay = withDependencies(among);
  const dependentsByItem = new Map<MapItem, MapItem[]>(Array.from(onTheWay, (item) => [item, []]));
  for (const item of onTheWay)
    for (const dependency of dependenciesOf(item)) dependentsByItem.get(dependency)?.push(item);
  const following = (item: MapItem) => {
    const dependents = dependentsByItem.get(item) ?? [];
    return dependents.length < 2
      ? dependents
      : topmostFirst(item).filter((dependent) => onTheWay.has(dependent));
  };
  const starts = roots.filter((root) => onTheWay.has(root));
  const visited = postOrder<MapItem>(starts, following, visibleOnce(new Set()));
  return visited.filter(isTopic).filter((topic) => among.has(topic));
}

interface DeepWalk {
  /** Whether it goes to the subtopics of a folded topic. What else hangs on that is met either way. Other programs use this name. */
  entersCollapsed: boolean;
}

/** All items below the starts. One that is not ready yet is skipped, and tried again from each other item that it hangs on. */
function everythingBelow(
  starts: readonly MapItem[],
  { entersCollapsed }: DeepWalk,
  isReady: (item: MapItem, passed: ReadonlySet<MapItem>) => boolean,
): Set<MapItem> {
  const passed = new Set<MapItem>();
  const following = (item: MapItem) =>
    entersCollapsed || !isTopic(item) || !item.collapsed.getValue()
      ? dependentsOf(item)
      : otherDependents(item);
  preOrder(starts, following, (item) => {
    if (passed.has(item) || !isReady(item, passed)) return false;
    passed.add(item);
    return true;
  });
  return passed;
}

/** A boundary around several topics belongs to a walk that meets them all. */
function isEnclosed(item: MapItem, passed: ReadonlySet<MapItem>): boolean {
  if (!isBoundary(item) || item.enclosed.length < 2) return true;
  // The last one is mostly met last. Looking for it first avoids checking thousands each time.
  const last = item.enclosed.at(-1);
  return last !== undefined && passed.has(last) && item.enclosed.every((parent) => passed.has(parent));
}

/**
 * The items and everything that hangs on them, at any distance: topics, boundaries and relationships, visible or not.
 * A relationship comes with the first of its ends that is met.
 */
export function itemsReached(
  starts: readonly MapItem[],
  walk: DeepWalk = { entersCollapsed: true },
): ReadonlySet<MapItem> {
  const firsts = new Set(starts);
  return everythingBelow(starts, walk, (item, passed) => firsts.has(item) || isEnclosed(item, passed));
}

/** The items and everything that hangs on them, each after all that it hangs on, as far as the walk gets there. */
export function itemsBelow(
  starts: readonly MapItem[],
  walk: DeepWalk = { entersCollapsed: true },
): MapItem[] {
  const firsts = new Set(starts);
  const reached = itemsReached(starts, walk);
  // Without relationships, which may have to wait for their second end, the order is right already.
  if (![...reached].some(isRelationship)) return [...reached];
  const isReady = (item: MapItem, passed: ReadonlySet<MapItem>) => {
    if (firsts.has(item)) return true;
    if (!isRelationship(item)) return isEnclosed(item, passed);
    return dependenciesOf(item).every((end) => passed.has(end) || !reached.has(end));
  };
  return [...everythingBelow(starts, walk, isReady)];
}

/** Every item of the map, after all that it hangs on. */
export function allItems(map: MindMap): MapItem[] {
  const isReady = (item: MapItem, passed: ReadonlySet<MapItem>) =>
    isRelationship(item) ? dependenciesOf(item).every((end) => passed.has(end)) : isEnclosed(item, passed);
  return [...everythingBelow(rootsOf(map), { entersCollapsed: true }, isReady)];
}

/** The items and everything that goes when they go, each before what it hangs on. */
export function inDeletionOrder(items: readonly MapItem[]): MapItem[] {
  const passed = new Set<MapItem>();
  return postOrder(items, dependentsOf, (item) => {
    const isNew = !passed.has(item);
    passed.add(item);
    return isNew;
  });
}
