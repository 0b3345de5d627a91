/** New relationships and boundaries at a user's request. */
import { EditKind, MethodId } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import { isAlive, type MapItem } from '../item.ts';
import { Boundary, canCreateBoundary } from '../items/boundary.ts';
import { Relationship } from '../items/relationship.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { selectOnly } from '../selection.ts';
import { NextRelationshipStyle } from '../styles/nextRelationshipStyle.ts';
import { initVisibility } from '../visibility.ts';

/** The new relationship looks like the one that was formatted last. Null unless both ends exist. */
export function createRelationship(
  map: MindMap,
  ref1: MapItem | null | undefined,
  ref2: MapItem | null | undefined,
): Relationship | null {
  if (!ref1 || !ref2 || !isAlive(ref1) || !isAlive(ref2)) return null;
  return edit(map, EditKind.method_Create_Relation, (step) => {
    const relationship = new Relationship(map, ref1, ref2);
    map.nextRelationshipStyle.applyTo(relationship);
    relationship.refreshAutomaticControlPoints();
    initVisibility(relationship);
    step.addMethod(relationship, NextRelationshipStyle.toTexts(relationship));
    return relationship;
  });
}

/** A boundary around one topic or around siblings; null for other topics. */
export function createBoundary(map: MindMap, topics: readonly Topic[]): Boundary | null {
  if (!topics.every(isAlive) || !canCreateBoundary(topics)) return null;
  return edit(map, EditKind.method_Create_Boundary, (step) => {
    const boundary = new Boundary(map, topics);
    initVisibility(boundary);
    step.addMethod(boundary, [idsOf(topics)]);
    return boundary;
  });
}

/** Creates a boundary around the selected topics and selects it. Clears the selection when none is possible. */
export const addBoundary = (map: MindMap) => selectOnly(map, createBoundary(map, map.selectedTopics));

const idsOf = (topics: readonly Topic[]) => topics.map(({ id }) => id).join(',');

/**
 * Takes a topic that is about to leave out of every boundary that it shares with siblings. A boundary of its own stays
 * with it.
 */
export function leaveSharedBoundaries(step: OpenStep, topic: Topic): void {
  for (const boundary of [...topic.boundaries]) {
    if (boundary.enclosed.length > 1) leaveBoundary(step, boundary, topic);
  }
}

/** The topic has to be one of several in the boundary. */
function leaveBoundary(step: OpenStep, boundary: Boundary, topic: Topic): void {
  const { enclosed } = boundary;
  const others = enclosed.filter((parent) => parent !== topic);
  boundary.enclose(others);
  step.addMethod(boundary, [idsOf(enclosed), idsOf(others)], MethodId.method_Switch_Boundary_Parents);
}
