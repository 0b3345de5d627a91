import type { GuidD } from '../../../foundation/guid.ts';
import { TRMainNameEnum } from '../../properties/edits.ts';
import { iconSchema } from '../../records/pictureRecords.ts';
import { toJsonText } from '../../records/schema.ts';
import { editDuring, settle } from '../edit.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { pictureOf } from '../pictures/loadPicture.ts';
import { noIcon, type PIcon } from '../pictures/resources.ts';
import { loadTopicIcon } from '../pictures/topicPictures.ts';
import type { OpenStep } from '../ports.ts';
import {
  type BuiltIn,
  chosenPicture,
  exchangeInFade,
  type Fade,
  isStillChanging,
  vanishInFade,
} from './pictureChange.ts';

const {
  method_Add_Topic_Icon,
  method_Remove_Topic_Icon,
  method_Add_Selected_Icon,
  method_Remove_One_Icon,
  method_Remove_All_Icons,
} = TRMainNameEnum;

export type TopicIcon = readonly [topic: PTopic, icon: PIcon];

/** Between the icons that go and those that come, in milliseconds. */
const PAUSE = 50;

const ICONS: BuiltIn<PIcon> = {
  none: noIcon,
  any: (map) => map.ports.library.randomIcon(map),
  byId: (id, map) => map.ports.library.icon(id, map),
};

/** Puts an icon on the selected topics. One that a topic has is taken off, unless it belongs to a marker. */
export function addIcon(map: PMapDocument, choice: GuidD | PIcon): void {
  const icon = chosenPicture(map, choice, ICONS);
  if (!icon || isStillChanging(map)) return;
  const { selectedTopics } = map;
  if (selectedTopics.length === 0) return;
  const entry = map.mapIcons.addIcon(icon);
  editDuring(map, method_Add_Selected_Icon, (step, done) => {
    const changes = selectedTopics.map((topic) => changeOf(topic, entry));
    finishIcons(map, {
      removing: changes.flatMap(({ removing }) => removing),
      adding: changes.flatMap(({ adding }) => adding),
      animate: true,
      pause: PAUSE,
      step,
      done,
    });
  });
}

/** A topic shows one icon of each marker. */
function changeOf(topic: PTopic, icon: PIcon): { removing: TopicIcon[]; adding: TopicIcon[] } {
  const belongsToMarker = !icon.markerOrder.isAutomatic();
  const same = topic.icons.find(({ guID }) => guID === icon.guID);
  if (same) return { removing: belongsToMarker ? [] : [[topic, same]], adding: [] };
  const replaced = belongsToMarker && topic.icons.find(({ markerName }) => markerName === icon.markerName);
  return { removing: replaced ? [[topic, replaced]] : [], adding: [[topic, icon.clone()]] };
}

export interface IconChange {
  removing: readonly TopicIcon[];
  adding: readonly TopicIcon[];
  animate: boolean;
  /** In milliseconds. */
  pause?: number;
  /** Is told of every icon; a replay has none. */
  step?: OpenStep;
  /** Called when the topics have their new icons, before these fade in. */
  exchanged?(): void;
  done?(): void;
}

export function finishIcons(map: PMapDocument, change: IconChange): void {
  const { removing, adding, animate, pause, step, exchanged, done } = change;
  const exchange = () => {
    removeIcons(removing, step);
    for (const [topic, icon] of adding) {
      topic.addIcon(icon);
      step?.addMethod(topic, [textOf(icon)], method_Add_Topic_Icon);
      void loadTopicIcon(topic, icon);
    }
    exchanged?.();
    map.needsRender();
    return fadeOf(adding);
  };
  if (animate) {
    // They may arrive while the old ones fade.
    for (const [, icon] of adding) void pictureOf(icon, 'icon');
    exchangeInFade(map.ports.frames, { fade: fadeOf(removing), exchange, pause, done });
  } else {
    exchange();
    done?.();
  }
}

/** The last icon of the topic that was selected last. */
export function removeOneIcon(map: PMapDocument): void {
  // Icons that are just fading out don't count.
  settle(map);
  const topic = map.lastSelectedTopic;
  const icon = topic?.icons.at(-1);
  if (topic && icon) removeInFade(map, method_Remove_One_Icon, [[topic, icon]]);
}

export function removeAllIcons(map: PMapDocument): void {
  settle(map);
  const { selectedTopics } = map;
  // The last one first: undo goes backwards, and brings them back in their order.
  const icons = selectedTopics.flatMap((topic) =>
    topic.icons.toReversed().map((icon): TopicIcon => [topic, icon]),
  );
  if (selectedTopics.length > 0) removeInFade(map, method_Remove_All_Icons, icons);
}

function removeInFade(map: PMapDocument, kind: number, icons: readonly TopicIcon[]): void {
  const fade = fadeOf(icons);
  editDuring(map, kind, (step, done) => {
    const remove = () => {
      removeIcons(icons, step);
      done();
    };
    if (fade) vanishInFade(map.ports.frames, fade, remove);
    else remove();
  });
}

function removeIcons(icons: readonly TopicIcon[], step: OpenStep | undefined): void {
  for (const [topic, icon] of icons) {
    topic.removeIcon(icon);
    step?.addMethod(topic, [textOf(icon)], method_Remove_Topic_Icon);
  }
}

const textOf = (icon: PIcon) => toJsonText(iconSchema, icon.getDB());

const fadeOf = (icons: readonly TopicIcon[]): Fade | undefined =>
  icons.length === 0
    ? undefined
    : (alpha) => {
        for (const [, { gammas }] of icons) gammas[0] = alpha;
      };
