import type { Cell } from '../../properties/cell.ts';
import { EditKind } from '../../properties/edits.ts';
import { LayoutType } from '../../properties/enums.ts';
import { edit, group } from '../edit.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { foldHere, setFolded } from '../visibility.ts';
import { branchOf, withoutDescendants } from '../walks.ts';

/** Hides the subtopics, or shows them again. */
export function toggleFolded(topic: Topic): void {
  const { stack, clearance } = topic.map;
  // An import may fold thousands of branches one by one.
  if (!topic.isFolded && !stack.isInGroup) clearance.beforeFolding.note();
  if (topic.isUnfoldedHere) foldHere(topic);
  else edit(topic.map, EditKind.property_Change_Topic_IsCollapsed, (step) => toggle(step, topic));
}

/** Folds the selected branches, or unfolds them: all do what the last one does. */
export function toggleFoldedSelected(map: MindMap): void {
  const topics = withoutDescendants(map.selectedTopics).filter(({ children }) => children.length > 0);
  const isFolded = topics.at(-1)?.isFolded;
  const changed = topics.filter((topic) => topic.isFolded === isFolded);
  if (changed.length === 0) return;
  if (!isFolded) map.clearance.beforeFolding.note();
  group(map, () => changed.forEach(toggleFolded), EditKind.property_Change_Topic_IsCollapsed);
}

/** Shows the subtopics as a part of the open step, which has added some that the user wants to see. */
export function unfold(step: OpenStep, topic: Topic | null): void {
  if (topic?.isFolded) toggle(step, topic);
}

function toggle(step: OpenStep, topic: Topic): void {
  const before = stateOf(topic.collapsed);
  setFolded(topic, !topic.isFolded);
  recordChange(step, topic, topic.collapsed, before);
}

/** Sets the layout of a branch. It is stored, but moves no topic: here they stand where they are put. */
export function changeTopicStructure(topic: Topic, layout: LayoutType): void {
  edit(topic.map, EditKind.property_Change_Topic_LayoutStructure, (step) => {
    const before = layoutsOf(topic);
    topic.layout.setValue(layout, layout === LayoutType.noMapLayout);
    for (const [each, old] of changedLayouts(before, layoutsOf(topic)))
      recordChange(step, each, each.layout, old);
  });
}

type LayoutState = ReadonlyMap<Topic, State<LayoutType>>;

/** The layout of each topic in a branch. */
export const layoutsOf = (branch: Topic): LayoutState =>
  new Map(branchOf(branch).map((topic) => [topic, stateOf(topic.layout)]));

/** The former layouts of the topics whose layout has changed. */
export const changedLayouts = (before: LayoutState, now: LayoutState): LayoutState =>
  new Map(
    [...before].filter(([topic, { value, isAutomatic }]) => {
      const state = now.get(topic);
      return state?.value !== value || state.isAutomatic !== isAutomatic;
    }),
  );

interface State<T> {
  readonly value: T;
  readonly isAutomatic: boolean;
}

const stateOf = <T>(cell: Cell<T>): State<T> => ({
  value: cell.getValue(),
  isAutomatic: cell.isAutomatic(),
});

/** Records a change that was made without a record, since it took more than a new value of the cell. */
function recordChange<T>(step: OpenStep, topic: Topic, cell: Cell<T>, before: State<T>): void {
  const now = stateOf(cell);
  step.addProperty(topic, {
    kind: cell.field.id,
    propertyType: cell.field.code,
    oldValue: String(before.value),
    oldIsAuto: before.isAutomatic,
    value: String(now.value),
    isAuto: now.isAutomatic,
  });
}
