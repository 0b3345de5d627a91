/** On a rainbow map every branch that starts at a main topic has a line colour of its own. */
import { nextRainbowColor, RAINBOW } from '../../../foundation/colors/colors.ts';
import { TopicType } from '../../properties/enums.ts';
import { isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { branchOf } from '../walks.ts';

const { centralElement, floatingElement } = TopicType;

/** Whether a topic starts a branch: main topics do, subtopics of callouts don't. Other programs also ask about former places. */
export function startsRainbow({ depth, rootType }: Pick<Topic, 'depth' | 'rootType'>): boolean {
  return depth === 1 && (rootType === centralElement || rootType === floatingElement);
}

/** The next colour that no branch beside this one has: the map may have been coloured by another page. */
function freshColor(topic: Topic): string {
  const { parent } = topic;
  const others = parent && isTopic(parent) ? parent.children.filter((other) => other !== topic) : [];
  for (let tries = 0; tries < RAINBOW.length; tries++) {
    const color = nextRainbowColor();
    if (!others.some(({ lineColor }) => lineColor.getValue() === color)) return color;
  }
  return nextRainbowColor();
}

/** Recorded in the open step. */
export function applyRainbowColor(topic: Topic): void {
  changeLineColor(topic, startsRainbow(topic) && freshColor(topic));
}

/** Without a colour the topic goes back to that of its style. */
function changeLineColor(topic: Topic, color: string | false): void {
  if (color) topic.lineColor.editValue(color);
  else topic.lineColor.editToAutomatic();
  for (const below of branchOf(topic)) below.lineColor.recompute();
}

/** For a topic that is new in its place; `startedRainbow` tells whether it started a branch in its old one. */
export function updateRainbowColor(topic: Topic, startedRainbow = false): void {
  if (topic.map.hasRainbowStyle.getValue() && (startedRainbow || startsRainbow(topic))) {
    applyRainbowColor(topic);
  }
}

/** The former colours of branches, to restore them when the user comes back from trying another style. */
const formerColors = new WeakMap<Topic, string>();

/** Gives every branch a colour or takes it away, as the new style of the map says. */
export function applyRainbowColors(map: MindMap): void {
  const hasRainbow = map.hasRainbowStyle.getValue();
  for (const topic of map.topics.filter(startsRainbow)) {
    if (!topic.lineColor.isAutomatic()) formerColors.set(topic, topic.lineColor.getValue());
    changeLineColor(topic, hasRainbow && (formerColors.get(topic) ?? freshColor(topic)));
  }
}
