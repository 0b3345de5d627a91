import type { Guid } from '../../../foundation/guid.ts';
import { EditKind } from '../../properties/edits.ts';
import { iconSchema } from '../../records/pictureRecords.ts';
import { toJsonText } from '../../records/schema.ts';
import { edit } from '../edit.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { type IconResource, noIcon } from '../pictures/resources.ts';
import { loadTopicIcon } from '../pictures/topicPictures.ts';
import type { OpenStep } from '../ports.ts';
import { type BuiltIn, chooseOnce, chosenPicture } from './chosenPicture.ts';

const {
  method_Add_Topic_Icon,
  method_Remove_Topic_Icon,
  method_Add_Selected_Icon,
  method_Remove_One_Icon,
  method_Remove_All_Icons,
} = EditKind;

type TopicIcon = readonly [topic: Topic, icon: IconResource];

const ICONS: BuiltIn<IconResource> = {
  none: noIcon,
  any: (map) => map.ports.library.randomIcon(map),
  byId: (id, map) => map.ports.library.icon(id, map),
};

/** Puts an icon on the selected topics. One that a topic has is taken off, unless it belongs to a marker. */
export function addIcon(map: MindMap, choice: Guid | IconResource): void {
  const icon = chosenPicture(map, choice, ICONS);
  const { selectedTopics } = map;
  if (!icon || selectedTopics.length === 0) return;
  const entry = map.mapIcons.addIcon(icon);
  chooseOnce(map, entry, selectedTopics, () =>
    edit(map, method_Add_Selected_Icon, (step) => {
      const changes = selectedTopics.map((topic) => changeOf(topic, entry));
      removeIcons(
        step,
        changes.flatMap(({ removing }) => removing),
      );
      addIcons(
        step,
        changes.flatMap(({ adding }) => adding),
      );
    }),
  );
}

/** What a click on this icon changes. A topic shows one icon of each marker, so a new one replaces the old one. */
function changeOf(topic: Topic, icon: IconResource): { removing: TopicIcon[]; adding: TopicIcon[] } {
  const belongsToMarker = !icon.markerOrder.isAutomatic();
  const same = topic.icons.find(({ id }) => id === icon.id);
  if (same) return { removing: belongsToMarker ? [] : [[topic, same]], adding: [] };
  const replaced = belongsToMarker && topic.icons.find(({ markerName }) => markerName === icon.markerName);
  return { removing: replaced ? [[topic, replaced]] : [], adding: [[topic, icon.clone()]] };
}

/** Adds icons as a part of the open step. */
export function addIcons(step: OpenStep, icons: readonly TopicIcon[]): void {
  for (const [topic, icon] of icons) {
    topic.addIcon(icon);
    step.addMethod(topic, [textOf(icon)], method_Add_Topic_Icon);
    void loadTopicIcon(topic, icon);
  }
}

/** Removes icons in the same way. */
function removeIcons(step: OpenStep, icons: readonly TopicIcon[]): void {
  for (const [topic, icon] of icons) {
    topic.removeIcon(icon);
    step.addMethod(topic, [textOf(icon)], method_Remove_Topic_Icon);
  }
}

/** Removes the last icon of the topic that was selected last. */
export function removeOneIcon(map: MindMap): void {
  const topic = map.lastSelectedTopic;
  const icon = topic?.icons.at(-1);
  if (topic && icon) edit(map, method_Remove_One_Icon, (step) => removeIcons(step, [[topic, icon]]));
}

export function removeAllIcons(map: MindMap): void {
  const { selectedTopics } = map;
  const icons = selectedTopics.flatMap((topic) => topic.icons.map((icon): TopicIcon => [topic, icon]));
  if (selectedTopics.length > 0) edit(map, method_Remove_All_Icons, (step) => removeIcons(step, icons));
}

const textOf = (icon: IconResource) => toJsonText(iconSchema, icon.toRecord());
