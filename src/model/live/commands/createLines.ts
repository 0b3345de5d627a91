/** New relationships and boundaries at a user's request. */
import { TRMainNameEnum, TRMethodAliasEnum } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import { isAlive, type MapItem } from '../item.ts';
import { canCreateBoundary, PBoundary } from '../items/boundary.ts';
import { PRelationship } from '../items/relationship.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { selectOnly } from '../selection.ts';
import { MRelationshipStyle } from '../styles/nextRelationshipStyle.ts';
import { initVisibility } from '../visibility.ts';

/** The new relationship looks like the one that was formatted last. Null unless both ends exist. */
export function createRelation(
  map: PMapDocument,
  ref1: MapItem | null | undefined,
  ref2: MapItem | null | undefined,
): PRelationship | null {
  if (!ref1 || !ref2 || !isAlive(ref1) || !isAlive(ref2)) return null;
  return edit(map, TRMainNameEnum.method_Create_Relation, (step) => {
    const relationship = new PRelationship(map, ref1, ref2);
    map.mementoRelationshipStyle.setValuesIn(relationship);
    relationship.refreshAutomaticControlPoints();
    initVisibility(relationship);
    step.addMethod(relationship, MRelationshipStyle.asValues(relationship));
    return relationship;
  });
}

/** A boundary around one topic or around siblings; null for other topics. */
export function createBoundary(map: PMapDocument, topics: readonly PTopic[]): PBoundary | null {
  if (!topics.every(isAlive) || !canCreateBoundary(topics)) return null;
  return edit(map, TRMainNameEnum.method_Create_Boundary, (step) => {
    const boundary = new PBoundary(map, topics);
    initVisibility(boundary);
    step.addMethod(boundary, [idsOf(topics)]);
    return boundary;
  });
}

/** Creates a boundary around the selected topics and selects it. Clears the selection when none is possible. */
export const addBoundary = (map: PMapDocument) => selectOnly(map, createBoundary(map, map.selectedTopics));

const idsOf = (topics: readonly PTopic[]) => topics.map(({ guID }) => guID).join(',');

/**
 * Takes a topic that is about to leave out of every boundary that it shares with siblings. A boundary of its own stays
 * with it.
 */
export function leaveSharedBoundaries(step: OpenStep, topic: PTopic): void {
  for (const boundary of [...topic.boundaries]) {
    if (boundary.parents.length > 1) leaveBoundary(step, boundary, topic);
  }
}

/** The topic has to be one of several in the boundary. */
export function leaveBoundary(step: OpenStep, boundary: PBoundary, topic: PTopic): void {
  const { parents } = boundary;
  const others = parents.filter((parent) => parent !== topic);
  boundary.setParentsP(others);
  step.addMethod(boundary, [idsOf(parents), idsOf(others)], TRMethodAliasEnum.method_Switch_Boundary_Parents);
}
