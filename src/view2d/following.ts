/** What has to be drawn anew with the items that have changed, since its place or look hangs on theirs. */
import { isRelationship, isTopic, type MapItem } from '../model/live/item.ts';
import type { PBoundary } from '../model/live/items/boundary.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { boundariesAround, calcBoundaries } from '../model/live/measures/boundaryOrder.ts';
import { ETieShape } from '../model/properties/enums.ts';

export interface Following {
  /** Topics, relationships and boundaries themselves. */
  readonly items: ReadonlySet<MapItem>;
  /** Topics whose tie to the parent runs or looks otherwise. */
  readonly ties: ReadonlySet<PTopic>;
}

/** How things were when they were drawn last. */
export interface Drawn {
  /** Nothing when it has not been drawn. */
  isSameTie(topic: PTopic): boolean | undefined;
  isSameOutline(boundary: PBoundary): boolean;
}

/** Brings up to date the boundaries and relationships that the changed items can have moved. Answers them with the items. */
export function linesAround(
  map: PMapDocument,
  changed: ReadonlySet<MapItem>,
  isSameOutline: (boundary: PBoundary) => boolean = () => false,
): Set<MapItem> {
  const items = new Set(changed);
  const enclosing = boundariesAround(changed);
  if (enclosing.size > 0) {
    calcBoundaries(map, enclosing);
    for (const boundary of enclosing) if (!isSameOutline(boundary)) items.add(boundary);
  }
  // The set goes on to what is added while it is gone through: lines end on other lines.
  for (const item of items) for (const line of item.relationships) items.add(line);
  if ([...items].some(isRelationship)) {
    for (const line of map.relationships) if (items.has(line) && line.isVisible) line.reCalc();
  }
  return items;
}

export function whatFollows(map: PMapDocument, changed: ReadonlySet<MapItem>, drawn: Drawn): Following {
  const items = linesAround(map, changed, drawn.isSameOutline);
  const ties = tiesAt(items, drawn);
  for (const topic of ties) {
    // The sign that folds subtopics away stands where their ties leave, or would leave.
    for (const each of [topic, topic.pTarent]) if (each?.box.getCollapseRect()) items.add(each);
  }
  return { items, ties };
}

function tiesAt(items: ReadonlySet<MapItem>, drawn: Drawn): Set<PTopic> {
  const ties = new Set<PTopic>();
  const passed = new Set<PTopic>();
  const addNewOnes = (topics: readonly PTopic[]) => {
    for (const topic of topics) if (!ties.has(topic) && drawn.isSameTie(topic) === false) ties.add(topic);
  };
  for (const item of items) {
    for (const callout of item.callouts) ties.add(callout);
    if (!isTopic(item)) continue;
    ties.add(item);
    for (const child of item.children) ties.add(child);
    const { pTarent } = item;
    if (!pTarent || passed.has(pTarent)) continue;
    passed.add(pTarent);
    // The elbows of callouts turn with the ties of subtopics.
    addNewOnes(pTarent.callouts);
    // Only these leave their parent in a place that hangs on all its subtopics.
    if (pTarent.tieShapeOfChildren === ETieShape.straightTieShape) addNewOnes(pTarent.children);
  }
  // A topic that is entered from the other side sends its own ties to the other side, too.
  for (const topic of ties) if (!drawn.isSameTie(topic)) addNewOnes(topic.children);
  return ties;
}
