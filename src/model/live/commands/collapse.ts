import { animateAlphaIn, animateAlphaOutEnd } from '../../../presentation/liveliness/fades.ts';
import { TRMainNameEnum } from '../../properties/edits.ts';
import { ELayoutType } from '../../properties/enums.ts';
import type { Property } from '../../properties/property.ts';
import { edit } from '../edit.ts';
import type { MapItem } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { setIsCollapsed } from '../visibility.ts';
import { itemsBelow } from '../walks.ts';

/** Hides the subtopics, or shows them again. */
export function changeCollapseTopic(topic: PTopic): void {
  edit(topic.map, TRMainNameEnum.property_Change_Topic_IsCollapsed, (step) => {
    const isCollapsed = !topic.collapsed.getValue();
    recordChange(step, topic, topic.collapsed, isCollapsed);
    setIsCollapsedTopic(topic, isCollapsed);
  });
}

interface Glide {
  isAutomatic?: boolean;
  animate?: boolean;
}

/** Leaves no record. The subtopics are hidden when they have faded out, and shown before they fade in. */
export function setIsCollapsedTopic(
  topic: PTopic,
  isCollapsed: boolean,
  { isAutomatic = false, animate = true }: Glide = {},
): void {
  const { frames } = topic.map.ports;
  if (!animate) setIsCollapsed(topic, isCollapsed, isAutomatic);
  else if (isCollapsed) {
    const hiding = itemsBelow(topic.children).filter((item) => item.isVisible);
    animateAlphaOutEnd(frames, hiding, () => setIsCollapsed(topic, true, isAutomatic));
  } else animateAlphaIn(frames, reveal(topic, isAutomatic));
}

/** Expands a topic and gives what has come to light. */
function reveal(topic: PTopic, isAutomatic = false): MapItem[] {
  const hidden = itemsBelow(topic.children).filter((item) => !item.isVisible);
  setIsCollapsed(topic, false, isAutomatic);
  return hidden.filter((item) => item.isVisible);
}

/** Expands a topic as a part of the open step, and gives what has come to light: it is to fade in with the rest. */
export function expandAlong(step: OpenStep, topic: PTopic): MapItem[] {
  recordChange(step, topic, topic.collapsed, false);
  return reveal(topic);
}

/** The layout of a topic's branch. Nothing is arranged by it, but other programs are. */
export function changeTopicStructure(topic: PTopic, layout: ELayoutType): void {
  edit(topic.map, TRMainNameEnum.property_Change_Topic_LayoutStructure, (step) => {
    const isAutomatic = layout === ELayoutType.noMapLayout;
    const isChange = topic.layout.getValue() !== layout || topic.layout.isAutomatic() !== isAutomatic;
    if (isChange) recordChange(step, topic, topic.layout, layout, isAutomatic);
    topic.layout.setValue(layout, isAutomatic);
  });
}

/** For a value that is then written silently, by more than a change of its cell. */
function recordChange<T>(step: OpenStep, topic: PTopic, cell: Property<T>, value: T, isAuto = false): void {
  step.addProperty(topic, {
    propertyName: cell.field.id,
    propertyType: cell.field.code,
    oldValue: String(cell.getValue()),
    oldIsAuto: cell.isAutomatic(),
    value: String(value),
    isAuto,
  });
}
