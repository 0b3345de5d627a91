/** Attaches topics to parents. A topic's type and its level, by which the map's style chooses the look, follow from that. */
import { TopicType } from '../../properties/enums.ts';
import { isTopic, type TopicParent } from '../item.ts';
import { branchOf } from '../walks.ts';
import { removeFrom } from './lists.ts';
import type { Topic } from './topic.ts';

const { topicElement, calloutElement, floatingElement } = TopicType;

/**
 * Moves a topic to another parent, or to none. A subtopic or callout without a parent becomes a floating topic; below a
 * topic, all but callouts become subtopics. `type` restores the type that the topic had at that parent before.
 */
export function setParent(topic: Topic, parent: TopicParent | null, type = 0): void {
  leaveParent(topic);
  attach(topic, parent, type);
  for (const below of branchOf(topic)) below.followStyle();
}

/** For a topic that has no parent yet. */
export function attach(topic: Topic, parent: TopicParent | null, type = 0): void {
  const { map, topicType, changeNotes } = topic;
  noteParent(topic);
  if (type > 0) topicType.setValue(type);
  topic.parent = parent;
  if (!parent) {
    if (topic.isCentral) map.central = topic;
    else {
      topicType.setValue(floatingElement);
      changeNotes?.list(map.floats);
      map.floats.push(topic);
    }
  } else if (isTopic(parent) && !topic.isCallout) {
    topicType.setValue(topicElement);
    changeNotes?.list(parent.children);
    parent.children.push(topic);
  } else {
    // Relationships and boundaries can only have callouts.
    topicType.setValue(calloutElement);
    changeNotes?.list(parent.callouts);
    parent.callouts.push(topic);
  }
  updateRootTypeAndDepth(topic);
  topic.box.invalidateMeasures();
}

function listWith({ map, parent, isCallout }: Topic): Topic[] {
  if (!parent) return map.floats;
  return isTopic(parent) && !isCallout ? parent.children : parent.callouts;
}

/** Notes the state of a topic before its parent changes. */
function noteParent(topic: Topic): void {
  const { changeNotes, map, parent } = topic;
  if (!changeNotes) return;
  if (!changeNotes.parents.has(topic)) changeNotes.parents.set(topic, parent);
  topic.noteFields();
  if (topic.isCentral) map.noteFields();
}

/** Takes the topic out of the list that holds it; its kind tells which one. */
export function leaveParent(topic: Topic): void {
  const { map, parent } = topic;
  noteParent(topic);
  topic.box.invalidateMeasures();
  const siblings = listWith(topic);
  topic.changeNotes?.list(siblings);
  removeFrom(siblings, topic);
  if (!parent && map.central === topic) map.central = null;
  topic.parent = null;
}

/** Updates the topic and all subtopics below it. Callouts on the way are not affected: each is the root of its own tree. */
export function updateRootTypeAndDepth(topic: Topic): void {
  for (const below of branchOf(topic)) {
    const parent = below.isSubtopic ? below.parentTopic : null;
    const rootType = parent ? parent.rootType : below.topicType.getValue();
    const depth = parent ? parent.depth + 1 : 0;
    if (below.rootType === rootType && below.depth === depth) continue;
    below.noteFields();
    below.rootType = rootType;
    below.depth = depth;
  }
}
