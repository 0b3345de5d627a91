/** Gives topics their places where the editor has to choose. */

import { randomUpTo } from '../../../foundation/geometry/numbers.ts';
import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { FROM_PARENT, isRoot, middleYBelow, SPACING, sideOffset } from '../clearance/column.ts';
import { overlapInX } from '../clearance/footprint.ts';
import { coversOthers } from '../clearance/offsetToFreePlace.ts';
import type { FormerBoxes } from '../clearance/past.ts';
import { isBoundary, isMapItem, isRelationship, isTopic, type TopicParent } from '../item.ts';
import type { Boundary } from '../items/boundary.ts';
import type { Relationship } from '../items/relationship.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { updateOutlines } from '../measures/boundaryOrder.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { growsLeft, isLeftOf } from '../measures/growsLeft.ts';
import { tieBox } from '../measures/tieBox.ts';
import { getPastePoint } from '../overlays.ts';
import { branchWithCallouts } from '../walks.ts';
import { centersOf, offsetWithLine } from './offsetWithLine.ts';
import { placeNextTo } from './placeBelow.ts';
import { sideOf } from './siblingOrder.ts';

/** From the edge of the parent to the middle of a new topic. */
const TO_MIDDLE = { main: 97, underFloating: 97 * 0.8, sub: 70 };
const CALLOUT = { aside: 5, besideLine: 40 };
const PASTED = { aside: 100, spacing: 80 };

/** Between the edges of topics that stand beside or below each other. */
const NEIGHBOUR_GAP = 12;
/** Left free beside a new subtopic of a floating topic for the text that the user will type. */
const TEXT_ROOM = 80;
/** How often a floating topic looks for a free place on the screen. */
const MAX_ATTEMPTS = 40;

/** Places a topic that has just been hung on its parent, as the last one there. Floating ones stay where they are. */
export function placeNewTopic(topic: Topic): void {
  placeRoughly(topic);
  if (!topic.isSubtopic) return;
  placeBelowSiblings(topic);
  if (topic.parentTopic?.isFloating) avoidOtherTrees(topic, topic.parentTopic);
}

/** A floating topic may stand among branches. It can stay there if its new subtopic goes where no text of theirs is in the way. */
function avoidOtherTrees(topic: Topic, parent: Topic): void {
  const { box, map } = topic;
  // Floating topics above and below the parent make room.
  const column = map.floats.filter((each) => overlapInX(each.box.rect, parent.box.rect));
  const givesWay = new Set(column.flatMap(branchWithCallouts));
  const others = map.topics.filter((other) => other.isVisible && !givesWay.has(other));
  const isFree = () => {
    const parentBox = parent.box.rect;
    const text = box.rect.getCopy();
    if (isLeftOf(text, parentBox)) text.x -= TEXT_ROOM;
    text.width += TEXT_ROOM;
    const areas = [text, tieBox(parent, parentBox, box.rect)].map((area) => area.grownBy(NEIGHBOUR_GAP / 2));
    return !others.some((other) => areas.some((area) => area.isIntersecting(other.box.rect)));
  };
  const { position } = box;
  if (isFree()) return;
  for (const row of [0, -1, 1])
    for (const isRight of [true, false]) {
      box.setCenter(beside(parent, isRight, TO_MIDDLE.underFloating, row * SPACING.main));
      placeBelowSiblings(topic);
      if (isFree()) return;
    }
  box.setPosition(position);
}

/**
 * Places a topic that comes with all that hangs on it. The branch keeps its shape, and grows away from the parent. It comes last, or
 * above or below the sibling `row`, whichever is nearer to where it is.
 */
export function placeBranch(root: Topic, formerBoxes: FormerBoxes, row: Topic | null = null): void {
  const { box, parentTopic, isSubtopic } = root;
  const { position, center } = box;
  placeRoughly(root);
  if (row) placeNextTo(root, row, center.y < row.box.center.y);
  else if (isSubtopic && parentTopic) {
    const { rect } = parentTopic.box;
    const isLeft = isLeftOf(box.rect, rect);
    const x = isLeft ? rect.left - FROM_PARENT - boxWithImage(root).width : rect.right + FROM_PARENT;
    box.setPosition(new Point(x, box.position.y));
    placeBelowSiblings(root);
  }
  const below = branchWithCallouts(root).slice(1);
  moveBy(below, box.position.minus(position));
  if (mirrorAwayFromParent(root)) stackSubtopics(root);
  keepEdges(root, formerBoxes);
}

/** Topics may have another size at another depth. Each keeps the edge that faces its parent, so that columns stay aligned. */
function keepEdges(root: Topic, formerBoxes: FormerBoxes): void {
  const shiftToKeepEdge = (each: Topic) => {
    const { width } = boxWithImage(each);
    const grown = width - (formerBoxes.get(each)?.width ?? width);
    return (growsLeft(each) ? -grown : grown) / 2;
  };
  const ownShift = shiftToKeepEdge(root);
  const below = branchWithCallouts(root).slice(1);
  const offsets = below.map((each) => [each, new Point(shiftToKeepEdge(each) - ownShift, 0)] as const);
  for (const [each, offset] of offsets) moveBy([each], offset);
}

export function moveBy(topics: readonly Topic[], offset: Point): void {
  for (const { box } of topics) box.setPosition(box.position.plus(offset));
}

/**
 * Mirrors those subtopics that are on the side facing the topic's parent, and then also the topic's callouts. Without subtopics, long
 * callouts on that side count. Returns whether there are other subtopics, between which the mirrored ones may stand now.
 */
export function mirrorAwayFromParent(root: Topic): boolean {
  // Pictures may still be on their way.
  const middleX = (topic: Topic) => boxWithImage(topic).getCenter().x;
  const middle = middleX(root);
  const isLeft = growsLeft(root);
  const isWrong = (topic: Topic) => middleX(topic) < middle !== isLeft;
  const wrong = root.children.filter(isWrong);
  const isLong = ({ box }: Topic) => box.rect.width > root.box.rect.width;
  const mirrors =
    root.children.length > 0 ? wrong.length > 0 : root.callouts.some((each) => isWrong(each) && isLong(each));
  if (!mirrors || !root.parentTopic) return false;
  for (const topic of [...wrong, ...root.callouts].flatMap(branchWithCallouts))
    moveBy([topic], new Point(2 * (middle - middleX(topic)), 0));
  return wrong.length < root.children.length;
}

/** Puts the subtopics below each other in their order. What overlaps moves apart after the step. */
function stackSubtopics({ box, children }: Topic): void {
  let y = box.center.y - (SPACING.sub * (children.length - 1)) / 2;
  for (const child of children) {
    moveBy(branchWithCallouts(child), new Point(0, y - child.box.center.y));
    y += SPACING.sub;
  }
}

/** Gives a topic a first place, without checking its siblings. Fast enough for thousands of topics that are arranged later. */
export function placeRoughly(topic: Topic): void {
  const { parent, parentTopic, box } = topic;
  if (topic.isCentral) box.setCenter(new Point());
  else if (topic.isCallout && parent) placeCallout(topic, parent);
  else if (parentTopic)
    box.setCenter(isRoot(parentTopic) ? mainTopicPlace(parentTopic) : subtopicPlace(parentTopic));
}

/** Main topics stand three to the right and three to the left of their parent, then three further down, and so on. */
const ROWS = 3;
export const isMainTopicOnRight = (index: number): boolean => index % (2 * ROWS) < ROWS;

function mainTopicPlace(parent: Topic): MapPoint {
  const index = parent.children.length - 1;
  const row = Math.floor(index / (2 * ROWS)) * ROWS + (index % ROWS) - 1;
  const toMiddle = parent.isFloating ? TO_MIDDLE.underFloating : TO_MIDDLE.main;
  return beside(parent, isMainTopicOnRight(index), toMiddle, row * SPACING.main);
}

function subtopicPlace(parent: Topic): MapPoint {
  return beside(parent, !growsLeft(parent), TO_MIDDLE.sub, SPACING.sub * (parent.children.length - 1));
}

function beside(
  { box: { rect, center } }: Topic,
  isRight: boolean,
  toMiddle: number,
  down: number,
): MapPoint {
  return new Point(isRight ? rect.right + toMiddle : rect.left - toMiddle, center.y + down);
}

/** Aligns the topic with the sibling before it, and puts it below all siblings in that column. */
function placeBelowSiblings(topic: Topic): void {
  const { box, parentTopic: parent } = topic;
  const siblings = sideOf(topic, (other) => other !== topic).map(boxWithImage);
  const before = siblings.at(-1);
  if (!parent) return;
  if (!before) {
    const down = isRoot(parent) ? 0 : -sideOffset(parent, [topic], boxWithImage);
    moveBy([topic], new Point(0, down));
    return;
  }
  const { width, height } = boxWithImage(topic);
  const x = isLeftOf(box.rect, parent.box.rect) ? before.right - width : before.left;
  const lowest = Math.max(...siblings.map((rect) => middleYBelow(parent, rect, height)));
  // Main topics are never above their row beside the parent.
  const middle = isRoot(parent) ? Math.max(lowest, box.center.y) : lowest;
  box.setPosition(new Point(x, middle - height / 2));
}

/** The first stands above its parent and the second below, each further one beside the last but one. */
function placeCallout(topic: Topic, parent: TopicParent): void {
  const { box } = topic;
  const { x, y } = parent.getAnchor();
  const { rect } = box;
  const index = parent.callouts.length - 1;
  const beside = parent.callouts[index - 2]?.box;
  const isLeft = isTopic(parent) && growsLeft(parent);
  if (beside) {
    const { left, right, top } = beside.rect;
    box.setPosition(new Point(isLeft ? left - NEIGHBOUR_GAP - rect.width : right + NEIGHBOUR_GAP, top));
    return;
  }
  box.setCenter(new Point(x + CALLOUT.aside, index === 0 ? y - SPACING.callout : y + SPACING.callout));
  if (isRelationship(parent)) placeBesideLine(box, parent);
  if (isBoundary(parent) && coversOthers(topic)) placeOutsideBoundary(topic, parent);
  if (!isTopic(parent)) return;
  // The callout must not reach further in than its parent, where the lines to the parent's siblings run.
  const { left, right } = parent.box.rect;
  const outwards = isLeft ? Math.min(0, right - rect.right) : Math.max(0, left - rect.left);
  box.setPosition(box.position.plus(new Point(outwards, 0)));
}

/** An upright line runs above and below its own middle, so the callout goes to the outer side of its bend. */
function placeBesideLine(box: Topic['box'], line: Relationship): void {
  const { x, y } = line.getPoint50();
  const [before, after] = [line.getPoint25(), line.getPoint75()];
  if (Math.abs(before.x - after.x) > Math.abs(before.y - after.y)) return;
  const aside = CALLOUT.besideLine + box.size.width / 2;
  box.setCenter(new Point(2 * x < before.x + after.x ? x - aside : x + aside, y));
}

/** The rest of the column may stand above and below the boundary, so the callout goes beside it. */
function placeOutsideBoundary(callout: Topic, boundary: Boundary): void {
  const { box } = callout;
  const before = box.position;
  updateOutlines(callout.map);
  const edge = Rect.around(...boundary.outline.outer);
  const aside = CALLOUT.besideLine + box.size.width / 2;
  const x = growsLeft(callout) ? edge.left - aside : edge.right + aside;
  box.setCenter(new Point(x, edge.getCenter().y));
  if (coversOthers(callout)) box.setPosition(before);
}

/** Without a point the topic goes to some place on the screen, a free one if that is soon found. */
export function placeFloating(topic: Topic, point?: MapPoint | null): void {
  const { map, box } = topic;
  if (point) box.setCenter(point);
  for (let attempt = 0; !point && attempt < MAX_ATTEMPTS; attempt++) {
    box.setCenter(map.viewport.randomVisiblePoint());
    if (!coversOthers(topic)) return;
  }
}

/** To the middle of the map; it goes aside when something stands there. */
export const placeInMiddle = ({ box }: Topic): void => box.setCenter(new Point());

/** Topics that are pasted together, in the order in which they come. */
export interface PastedGroup {
  /** Pasted onto a selected item. */
  hasTarget: boolean;
  /** Hangs on a copied topic, not on a copied relationship or boundary. */
  isBranch: boolean;
  /** The place of the group among `count` such ones. */
  index?: number;
  count?: number;
}

/** Places the topics of a group. They stand as they did where they were copied, the root first. */
export function placePasted(
  map: MindMap,
  topics: readonly Topic[],
  { hasTarget, isBranch, index = 0, count = 1 }: PastedGroup,
  formerBoxes: FormerBoxes,
): void {
  const [root] = topics;
  if (!root) return;
  if (isBranch && hasTarget) placePastedBranch(root, topics, formerBoxes);
  else if (isBranch) {
    const down = PASTED.spacing * (index - Math.floor(count / 2));
    moveBy(topics, getPastePoint(map).plus(new Point(0, down)).minus(root.box.center));
    keepEdges(root, formerBoxes);
  } else if (hasTarget) {
    // These hang on a pasted line, and follow it. A random distance aside keeps them from covering the originals.
    moveBy(topics, new Point(randomUpTo(PASTED.aside), 0));
  }
}

function placePastedBranch(root: Topic, topics: readonly Topic[], formerBoxes: FormerBoxes): void {
  const { position } = root.box;
  const before = centersOf(topics);
  placeBranch(root, formerBoxes);
  const offset = root.box.position.minus(position);
  // Callouts of the branch's lines still have to follow. Where a line was not pasted, they move as far as the root.
  for (const topic of topics) {
    const { parent, map } = topic;
    if (topic === root || isTopic(parent)) continue;
    const home = map.homes.of(topic);
    const own = isMapItem(parent) ? offsetWithLine(parent, topic, before) : offset;
    moveBy(branchWithCallouts(topic), own);
    if (home) map.homes.set(topic, { place: home.place.plus(own) });
  }
}
