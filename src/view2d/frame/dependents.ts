/** Finds what has to be redrawn together with the changed items, because its place or look depends on theirs. */
import { isRelationship, isTopic, type MapItem } from '../../model/live/item.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { boundariesAround, updateOutlines } from '../../model/live/measures/boundaryOrder.ts';
import { TieShape } from '../../model/properties/enums.ts';

interface Dependents {
  /** Topics, relationships and boundaries themselves. */
  readonly items: ReadonlySet<MapItem>;
  /** Topics whose tie to the parent may look different. */
  readonly ties: ReadonlySet<Topic>;
}

/** Compares items with how they were last drawn. */
export interface Drawn {
  /** Undefined if the tie hasn't been drawn. */
  isSameTie(topic: Topic): boolean | undefined;
  isSameOutline(boundary: Boundary): boolean;
}

/** Recalculates the boundaries and relationships that the changed items may have moved. Returns them with the items. */
export function recalculateDependents(
  map: MindMap,
  changed: ReadonlySet<MapItem>,
  isSameOutline: (boundary: Boundary) => boolean = () => false,
): Set<MapItem> {
  const items = new Set(changed);
  const enclosing = boundariesAround(changed);
  if (enclosing.size > 0) {
    updateOutlines(map, enclosing);
    for (const boundary of enclosing) if (!isSameOutline(boundary)) items.add(boundary);
  }
  // The loop also visits the lines that it adds, since other lines may end on these.
  for (const item of items) for (const line of item.relationships) items.add(line);
  if ([...items].some(isRelationship)) {
    for (const line of map.relationships) if (items.has(line) && line.isVisible) line.recalculate();
  }
  return items;
}

export function findDependents(map: MindMap, changed: ReadonlySet<MapItem>, drawn: Drawn): Dependents {
  const items = recalculateDependents(map, changed, drawn.isSameOutline);
  const ties = tiesAt(items, drawn);
  for (const topic of ties) {
    // The place of a fold sign depends on where the ties to the subtopics start.
    for (const each of [topic, topic.parentTopic]) if (each?.box.getFoldSignRect()) items.add(each);
  }
  return { items, ties };
}

function tiesAt(items: ReadonlySet<MapItem>, drawn: Drawn): Set<Topic> {
  const ties = new Set<Topic>();
  const passed = new Set<Topic>();
  const addNewOnes = (topics: readonly Topic[]) => {
    for (const topic of topics) if (!ties.has(topic) && drawn.isSameTie(topic) === false) ties.add(topic);
  };
  for (const item of items) {
    for (const callout of item.callouts) ties.add(callout);
    if (!isTopic(item)) continue;
    ties.add(item);
    for (const child of item.children) ties.add(child);
    const { parentTopic } = item;
    if (!parentTopic || passed.has(parentTopic)) continue;
    passed.add(parentTopic);
    // The elbows in the ties of callouts depend on the ties of subtopics.
    addNewOnes(parentTopic.callouts);
    // Only straight ties start at a place that depends on all subtopics of the parent.
    if (parentTopic.tieShapeOfChildren === TieShape.straightTieShape) addNewOnes(parentTopic.children);
  }
  // If a tie has changed the side on which it enters its topic, the ties to that topic's children may have changed theirs.
  for (const topic of ties) if (!drawn.isSameTie(topic)) addNewOnes(topic.children);
  return ties;
}
