/** New topics at a user's request. The caller selects what it gets back. */
import type { MapPoint } from '../../../foundation/geometry/point.ts';
import type { Guid } from '../../../foundation/guid.ts';
import { EditKind, MethodId } from '../../properties/edits.ts';
import { TopicType } from '../../properties/enums.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { Change } from '../clearance/footprint.ts';
import type { Past } from '../clearance/past.ts';
import { edit } from '../edit.ts';
import { updateRainbowColor } from '../formats/rainbow.ts';
import { isMapItem, isTopic, type MapItem, type TopicParent } from '../item.ts';
import { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { hasNextSibling, placeBelow, placeFloatingBelow } from '../placement/placeBelow.ts';
import { placeFloating, placeInMiddle, placeNewTopic, placeRoughly } from '../placement/placement.ts';
import type { OpenStep } from '../ports.ts';
import { initVisibility } from '../visibility.ts';
import { unfold } from './fold.ts';
import { idOfParent } from './reparent.ts';

const { centralElement, topicElement, calloutElement, floatingElement } = TopicType;

const TYPES: { readonly [K in NewTopicKind]?: TopicType } = {
  [NewTopicKind.floating]: floatingElement,
  [NewTopicKind.callout]: calloutElement,
};

/** The type of the topic that the user asks for, unless its parent only takes another type. */
export const topicTypeOf = (kind: NewTopicKind): TopicType => TYPES[kind] ?? topicElement;

/**
 * Creates a topic beside or on the last selected item. Of several selected items each gets its own, and the last new topic is
 * returned. Null when nothing is selected.
 */
export function createTopicForUser(map: MindMap, kind: NewTopicKind, point?: MapPoint | null): Topic | null {
  const { lastSelectedItem: lastSelected, selectedItems, selectedTopics } = map;
  if (kind === NewTopicKind.callout && selectedItems.length > 1)
    return createMultiTopics(map, selectedItems.filter(isMapItem), kind);
  if (kind === NewTopicKind.child && selectedTopics.length > 1)
    return createMultiTopics(map, selectedTopics, kind);
  if (!lastSelected) return null;
  if (kind === NewTopicKind.sibling && isTopic(lastSelected) && lastSelected.isFloating)
    return create(map, NewTopicKind.floating, { type: floatingElement, parent: null }, (topic, past) => {
      placeFloatingBelow(topic, lastSelected);
      past.note(topic, Change.changed);
    });
  const effectiveKind = kind === NewTopicKind.sibling && lastSelected.isCentral ? NewTopicKind.child : kind;
  const above =
    kind === NewTopicKind.sibling && isTopic(lastSelected) && hasNextSibling(lastSelected)
      ? lastSelected
      : null;
  return create(map, kind, { ...typeAndParentFor(effectiveKind, lastSelected), point }, (topic) => {
    if (above) placeBelow(topic, above);
    else placeNewTopic(topic);
    if (point) topic.box.setCenter(point);
  });
}

/** A floating topic at the point, or without one somewhere on the screen. */
export function createFloatingTopic(map: MindMap, point?: MapPoint | null): Topic {
  return create(map, NewTopicKind.floating, { type: floatingElement, parent: null, point }, (topic) =>
    placeFloating(topic, point),
  );
}

/** For when the user has not chosen a place. With `guid`, a deleted topic is created again under its old identifier. */
export function createFloatingInMiddle(map: MindMap, guid?: Guid): Topic {
  return create(map, NewTopicKind.floating, { type: floatingElement, parent: null, guid }, placeInMiddle);
}

/** A floating topic at the point. Others that it would cover make room. */
export function createFloatingNear(map: MindMap, point: MapPoint): Topic {
  return create(map, NewTopicKind.floating, { type: floatingElement, parent: null }, (topic, past) => {
    topic.box.setCenter(point);
    past.notePut(topic);
  });
}

/** For a map that has no central topic. */
export function createCentralTopic(map: MindMap, point?: MapPoint | null): Topic {
  return create(map, NewTopicKind.floating, { type: centralElement, parent: null, point }, (topic) =>
    placeFloating(topic, point),
  );
}

/** A subtopic of the given topic, whatever is selected. Callers that create many arrange them themselves. */
export function createSubtopic(parent: Topic): Topic {
  return create(parent.map, NewTopicKind.child, { type: topicElement, parent }, placeRoughly);
}

interface NewTopic {
  type: TopicType;
  parent: TopicParent | null;
  guid?: Guid | undefined;
  /** Where the user has pointed. The topic stays there, and moves nothing else. */
  point?: MapPoint | null | undefined;
}

/** Relationships and boundaries carry callouts only, whatever is asked for; the sibling of a callout is another one. */
function typeAndParentFor(kind: NewTopicKind, selected: MapItem): NewTopic {
  const parent = kind === NewTopicKind.sibling && isTopic(selected) ? selected.parent : selected;
  const isCallout =
    kind === NewTopicKind.callout ||
    parent?.hasOnlyCallouts ||
    (kind === NewTopicKind.sibling && selected.isCallout);
  return { type: isCallout ? calloutElement : topicElement, parent };
}

function create(
  map: MindMap,
  kind: NewTopicKind,
  { type, parent, guid, point }: NewTopic,
  place: (topic: Topic, past: Past) => void,
): Topic {
  return edit(map, EditKind.method_Create_Topic, (step, past) => {
    const topic = new Topic(map, { guid, topicType: type }, parent);
    place(topic, past);
    if (point) past.pin(topic);
    initVisibility(topic);
    recordCreation(step, topic, kind);
    unfoldParent(step, topic, kind);
    updateRainbowColor(topic);
    return topic;
  });
}

function createMultiTopics(map: MindMap, parents: readonly MapItem[], kind: NewTopicKind): Topic | null {
  return edit(map, EditKind.method_Create_MultiTopics, (step) => {
    const topicType = topicTypeOf(kind);
    const topics = parents.map((parent) => {
      const topic = new Topic(map, { topicType }, parent);
      placeNewTopic(topic);
      initVisibility(topic);
      return topic;
    });
    for (const topic of topics) unfoldParent(step, topic, kind);
    for (const topic of topics) {
      recordCreation(step, topic, kind);
      updateRainbowColor(topic);
    }
    return topics.at(-1) ?? null;
  });
}

function recordCreation(step: OpenStep, topic: Topic, kind: NewTopicKind): void {
  const values = [idOfParent(topic), String(topic.topicType.getValue()), String(kind)];
  step.addMethod(topic, [...values, topic.box.position], MethodId.method_Create_Topic);
}

/** Unfolds the parent of a new subtopic, so that the user sees it. */
function unfoldParent(step: OpenStep, topic: Topic, kind: NewTopicKind): void {
  if (kind === NewTopicKind.child && !topic.isCallout) unfold(step, topic.parentTopic);
}
