import { TRMainNameEnum } from '../../properties/edits.ts';
import { ELayoutType } from '../../properties/enums.ts';
import type { Property } from '../../properties/property.ts';
import { edit } from '../edit.ts';
import type { PTopic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { foldHere, setIsCollapsed } from '../visibility.ts';

/** Hides the subtopics, or shows them again. */
export function changeCollapseTopic(topic: PTopic): void {
  if (topic.map.openHere.has(topic)) foldHere(topic);
  else toggle(topic);
}

function toggle(topic: PTopic): void {
  edit(topic.map, TRMainNameEnum.property_Change_Topic_IsCollapsed, (step) =>
    changeCollapsed(step, topic, !topic.collapsed.getValue()),
  );
}

/** As a part of the open step. */
export function changeCollapsed(step: OpenStep, topic: PTopic, isCollapsed: boolean): void {
  recordChange(step, topic, topic.collapsed, isCollapsed);
  setIsCollapsed(topic, isCollapsed);
}

/** For hosts and other programs, which arrange a topic's branch by its layout. Here topics stand where they are put. */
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
