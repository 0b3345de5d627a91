/** Marks on items that aren't changes of the map: selected, under the pointer, being dragged, target of a drop. */
import type { MapObject } from '../../model/live/item.ts';
import { isRelationship } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Touched } from './touched.ts';

export interface Marks {
  readonly selected: readonly MapObject[];
  readonly hoveredTopic: Topic | null;
  readonly draggedTopics: ReadonlySet<Topic>;
  readonly dropTarget: Topic | null;
}

export const marksOn = ({
  selectedItems,
  overlays: { hoveredTopic, draggedTopics, dropTarget, isPresented },
}: MindMap): Marks => ({
  selected: isPresented ? [] : [...selectedItems],
  hoveredTopic: isPresented ? null : hoveredTopic,
  draggedTopics,
  dropTarget,
});

/** Adds the items that have got or lost a mark. */
export function addNewMarks(touched: Touched, before: Marks, now: Marks): void {
  addNewlySelected(touched, before.selected, now.selected);
  if (before.hoveredTopic !== now.hoveredTopic) {
    touched.add(before.hoveredTopic);
    touched.add(now.hoveredTopic);
  }
  const isOtherDrag =
    before.draggedTopics !== now.draggedTopics && before.draggedTopics.size + now.draggedTopics.size > 0;
  if (isOtherDrag || before.dropTarget !== now.dropTarget) {
    for (const topic of [...before.draggedTopics, ...now.draggedTopics, before.dropTarget, now.dropTarget])
      touched.add(topic);
  }
  // Dragged topics are drawn above all others.
  if (isOtherDrag) touched.isReordered = true;
}

function addNewlySelected(touched: Touched, before: readonly MapObject[], now: readonly MapObject[]): void {
  if (before.length === now.length && before.every((item, i) => item === now[i])) return;
  const gone = new Set(before);
  const come = now.filter((item) => !gone.delete(item));
  for (const item of [...gone, ...come]) {
    touched.add(item);
    // Selected relationships are drawn above the topics.
    if (isRelationship(item)) touched.isReordered = true;
  }
}
