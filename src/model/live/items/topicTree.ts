/** Where a topic hangs. Its kind follows from that, and so does the depth by which the map's style chooses its look. */
import { ETopicType } from '../../properties/enums.ts';
import { type IBalloonable, isTopic } from '../item.ts';
import { branchOf } from '../walks.ts';
import { removeFrom } from './lists.ts';
import type { PTopic } from './topic.ts';

const { topicElement, calloutElement, floatingElement } = ETopicType;

/**
 * Hangs a topic on another item, or on none. A subtopic or callout that is left without a parent floats, any topic but
 * a callout becomes a subtopic of its parent. `type` is given to restore the kind that the topic had there.
 */
export function setParent(topic: PTopic, parent: IBalloonable | null, type = 0): void {
  leaveParent(topic);
  attach(topic, parent, type);
  for (const below of branchOf(topic)) below.polish();
}

/** For a topic that hangs nowhere yet. */
export function attach(topic: PTopic, parent: IBalloonable | null, type = 0): void {
  const { map, topicType, changeNotes } = topic;
  noteNode(topic);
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
    // Relationships and boundaries carry nothing else.
    topicType.setValue(calloutElement);
    changeNotes?.list(parent.callouts);
    parent.callouts.push(topic);
  }
  refreshDescendantsGrandpaTypeAndLevel(topic);
  topic.box.forget();
}

function siblingsOf({ map, parent, isCallout }: PTopic): PTopic[] {
  if (!parent) return map.floats;
  return isTopic(parent) && !isCallout ? parent.children : parent.callouts;
}

/** Of a topic that is about to hang elsewhere. */
function noteNode(topic: PTopic): void {
  const { changeNotes, map, parent } = topic;
  if (!changeNotes) return;
  if (!changeNotes.parents.has(topic)) changeNotes.parents.set(topic, parent);
  topic.noteFields();
  if (topic.isCentral) map.noteFields();
}

/** Takes the topic out of the list that holds it; its kind tells which one. */
export function leaveParent(topic: PTopic): void {
  const { map, parent } = topic;
  noteNode(topic);
  topic.box.forget();
  const siblings = siblingsOf(topic);
  topic.changeNotes?.list(siblings);
  removeFrom(siblings, topic);
  if (!parent && map.central === topic) map.central = null;
  topic.parent = null;
}

/** Settles the topic and its subtopics at every depth. Callouts on the way keep theirs: a tree starts with each. */
export function refreshDescendantsGrandpaTypeAndLevel(topic: PTopic): void {
  for (const below of branchOf(topic)) {
    const parent = below.isNormalTopic ? below.pTarent : null;
    const grandpaType = parent ? parent.grandpaType : below.topicType.getValue();
    const level = parent ? parent.level + 1 : 0;
    if (below.grandpaType === grandpaType && below.level === level) continue;
    below.noteFields();
    below.grandpaType = grandpaType;
    below.level = level;
  }
}
