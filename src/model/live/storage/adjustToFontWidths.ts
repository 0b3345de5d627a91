/**
 * Letters may be wider on this computer than on the one that stored the map. Moves topics so that columns stay aligned, and keep
 * their distances.
 */
import { Point } from '../../../foundation/geometry/point.ts';
import { messageOfOthers, storedWidth } from '../../records/storedWidth.ts';
import { isMapItem, isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { contentHash, drawnWidth } from '../measures/drawnWidth.ts';
import { dependenciesOf } from '../walks.ts';

/** Where a topic's edges were stored, and how much further to the right each of them belongs here. */
interface Edges {
  readonly left: number;
  readonly right: number;
  readonly leftOffset: number;
  readonly rightOffset: number;
  /** Its parent is on its right, so it grows to the left. */
  readonly growsLeft: boolean;
}

export function adjustToFontWidths({ topics }: MindMap): void {
  const placed = new Map<unknown, Edges>();
  // No widths were stored: the map comes from another program, or from an earlier version.
  if (topics.every(({ message }) => messageOfOthers(message.getValue()) !== undefined)) return;
  // Topics come after those that they hang on.
  for (const topic of topics) {
    const { box, parent, isCallout, message } = topic;
    const { x: left, y } = box.position;
    const storedMessage = message.getUserValue();
    const stored = storedWidth(storedMessage, contentHash(topic));
    // The stored width is not needed any more. Saving the map writes a new one.
    message.setUserValue(messageOfOthers(storedMessage));
    const width = Math.round(drawnWidth(topic) ?? stored ?? box.size.width);
    const right = left + (stored ?? width);
    const grown = width - (stored ?? width);
    const parentEdges = placed.get(parent);
    const isOnLeft = parentEdges !== undefined && left + right <= parentEdges.left + parentEdges.right;
    const growsLeft = isCallout ? parentEdges?.growsLeft === true : isOnLeft;
    const offset = parentEdges ? offsetBeside(parentEdges, left, right) : offsetOfLine(topic, placed);
    const leftOffset = growsLeft ? offset - grown : offset;
    placed.set(topic, {
      left,
      right,
      growsLeft,
      leftOffset: leftOffset,
      rightOffset: leftOffset + grown,
    });
    if (leftOffset !== 0) box.setPosition(new Point(left + leftOffset, y));
  }
}

/** A topic beside its parent moves along with the edge on that side; above or below it, with the edge where the parent begins. */
function offsetBeside(parent: Edges, left: number, right: number): number {
  const isBeside = left >= parent.right || right <= parent.left;
  const isAtRight = isBeside ? left >= parent.right : parent.growsLeft;
  return isAtRight ? parent.rightOffset : parent.leftOffset;
}

/** What hangs on a line or boundary goes along with the topics there. */
function offsetOfLine({ parent }: Topic, placed: ReadonlyMap<unknown, Edges>): number {
  const ends = isMapItem(parent) ? dependenciesOf(parent).filter(isTopic) : [];
  const offsets = ends.map((end) => placed.get(end)?.leftOffset ?? 0);
  return Math.round(offsets.reduce((sum, offset) => sum + offset / offsets.length, 0));
}
