/** What `makeRoom` has to know before it moves anything: which branches a change affects, and how these stood before it. */
import { Rect } from '../../../foundation/geometry/rect.ts';
import { isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { growsLeft, isLeftOf } from '../measures/growsLeft.ts';
import { ancestorsOf, concat, preOrder, rootsOf } from '../walks.ts';
import { Branches, NOW, type TreeState } from './branches.ts';
import { calloutsAtDefault } from './callouts.ts';
import { isSideCentered, sidesOf } from './column.ts';
import { Change, Footprint } from './footprint.ts';
import { type ColumnSpacing, spacingsOf } from './keepSpacing.ts';
import type { Past } from './past.ts';
import type { RoomRules } from './roomRules.ts';
import { SubtopicsAcross } from './subtopicsAcross.ts';

export interface ChangedMap {
  readonly map: MindMap;
  readonly past: Past;
  readonly rules: RoomRules;
  /** Central and floating topics, and the callouts of relationships and boundaries. */
  readonly roots: readonly Topic[];
  /** The central and floating topics that are shown. */
  readonly shownTrees: readonly Topic[];
  /** The changed topics with all their present and former ancestors. */
  readonly affected: ReadonlyMap<Topic, Change>;
  /** Subtopics that stand among the branches on the opposite side. */
  readonly across: SubtopicsAcross;
  /** The map as it is now, with those subtopics as callouts of the topics beside which they stand. */
  readonly treeNow: TreeState;
  /** The present branches. They move while room is made. */
  readonly branches: Branches;
  readonly former: FormerLayout;
}

/** How subtopics and callouts stood before the change. */
interface FormerLayout {
  readonly spacings: ReadonlyMap<Topic, ColumnSpacing>;
  /** The subtopics on sides that were centred on their topic. */
  readonly inCenteredSides: ReadonlySet<Topic>;
  /** Callouts that were at their default places, with the small distance by which they were off. */
  readonly defaultCallouts: ReadonlyMap<Topic, number>;
}

export function compareWithPast(map: MindMap, past: Past, rules: RoomRules): ChangedMap {
  const onLines = [...map.relationships, ...map.boundaries].flatMap(({ callouts }) => callouts);
  const affected = new Map(past.changes);
  // The loop also reaches the topics that it adds, and so all ancestors.
  for (const topic of affected.keys())
    for (const parent of [topic.parent, past.parentOf(topic)])
      if (isTopic(parent)) affected.set(parent, past.changeOf(parent));
  // Reversed, so that the ancestors that were just added come first.
  const across = new SubtopicsAcross([...affected.keys()].reverse(), past.boxBeforeGrowth);
  for (const topic of across.topics)
    for (const parent of ancestorsOf(topic)) affected.set(parent, past.changeOf(parent));
  const treeBefore = across.asCallouts(past);
  const treeNow = across.asCallouts({ ...NOW, boxAt: (topic) => boxNow(topic, past) });
  const branches = new Branches(treeNow, affected);
  const branchesBefore = new Branches(treeBefore, affected, branches);
  const former = readFormerLayout({ past, affected, across }, treeBefore, branchesBefore);
  const roots = [...rootsOf(map), ...onLines];
  const shownTrees = roots.filter(({ isVisible, isCallout }) => isVisible && !isCallout);
  return { map, past, rules, roots, shownTrees, affected, across, treeNow, branches, former };
}

function boxNow(topic: Topic, past: Past): Rect {
  const box = boxWithImage(topic);
  if (past.changeOf(topic) !== Change.changed) return box;
  const before = past.boxBeforeGrowth(topic);
  // A topic grows away from its parent.
  if (growsLeft(topic, past.boxBeforeGrowth)) box.x += before.right - box.right;
  // What a folded one hides stays beside its middle, so it would come near the next branch if only its lower edge moved.
  if (topic.isSubtopic && topic.isFolded) box.y += (before.height - box.height) / 2;
  return box;
}

/** Whether it was deleted, hangs elsewhere, or was dragged to the other side of its parent. */
function hasLeftColumn(topic: Topic, past: Past): boolean {
  if (past.hasStayed(topic)) return false;
  const { parent } = topic;
  if (!isTopic(parent) || parent !== past.parentOf(topic)) return true;
  return (
    isLeftOf(boxWithImage(topic), boxWithImage(parent)) !==
    isLeftOf(past.formerBox(topic), past.formerBox(parent))
  );
}

/** A folded branch with the room of its hidden subtopics, as far as no siblings stand there. */
function withHiddenRoom(
  topic: Topic,
  side: readonly Topic[],
  tree: TreeState,
  branches: Branches,
): Footprint {
  const { mainBox, bounds: shown, change, margin } = branches.footprintOf(topic);
  const area = shown.getCopy();
  for (const child of tree.childrenOf(topic)) area.include(branches.boundsOf(child));
  let { top, bottom } = area;
  for (const other of side.map(branches.footprintOf)) {
    const gap = Math.max(other.margin, margin);
    if (other.bounds.bottom <= shown.top) top = Math.max(top, other.bounds.bottom + gap);
    if (other.bounds.top >= shown.bottom) bottom = Math.min(bottom, other.bounds.top - gap);
  }
  const branch = new Footprint(mainBox, change, margin);
  branch.add(Rect.ofEdges(area.left, Math.min(top, shown.top), area.right, Math.max(bottom, shown.bottom)));
  return branch;
}

/** Goes from the leaves up, since a branch includes those below it. */
function readFormerLayout(
  { past, affected, across }: Pick<ChangedMap, 'past' | 'affected' | 'across'>,
  tree: TreeState,
  branches: Branches,
): FormerLayout {
  const layout = {
    spacings: new Map<Topic, ColumnSpacing>(),
    inCenteredSides: new Set<Topic>(),
    defaultCallouts: new Map<Topic, number>(),
  };
  // A subtopic across is reached from the topic beside which it stands. That may have been below it before, so nothing begins there.
  const isTop = (topic: Topic) => !isTopic(past.parentOf(topic)) && !across.topics.has(topic);
  const roots = [...affected.keys()].filter(isTop);
  const below = (topic: Topic) => concat(tree.childrenOf(topic), tree.calloutsOf(topic));
  const downwards = preOrder(roots, below, (topic) => affected.has(topic));
  // Most topics have nothing below them.
  for (const topic of downwards.reverse().filter((each) => below(each).length > 0)) {
    const branch = branches.footprintOf(topic);
    for (const side of sidesOf(tree.childrenOf(topic), branch.mainBox, branches.movedBox)) {
      // When a folded branch leaves the column, the room of its hidden subtopics closes up, too.
      const footprintOf = (child: Topic) =>
        tree.isFolded(child) && hasLeftColumn(child, past)
          ? withHiddenRoom(child, side, tree, branches)
          : branches.footprintOf(child);
      // The side may have been centred before that branch was folded, or since.
      const areas = [branches.boundsOf, (child: Topic) => footprintOf(child).bounds];
      if (areas.some((areaOf) => isSideCentered(topic, side, branches.movedBox, areaOf)))
        for (const child of side) layout.inCenteredSides.add(child);
      for (const [child, spacing] of spacingsOf(topic, side, { ...branches, footprintOf }, past.hasStayed))
        layout.spacings.set(child, spacing);
    }
    const parts = branches.partsOf(topic, branch);
    const callouts = tree.calloutsOf(topic);
    const placed = [new Footprint(branch.mainBox), ...parts];
    for (const [callout, offset] of calloutsAtDefault(callouts, placed, branches))
      layout.defaultCallouts.set(callout, offset);
    branches.assemble(topic, branch, parts);
  }
  return layout;
}
