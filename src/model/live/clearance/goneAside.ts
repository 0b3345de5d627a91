/**
 * When a subtopic goes aside for a long text, only the page where that was written knows its former place. The functions here note
 * it on the other pages, so that the subtopic comes back whoever shortens the text.
 */
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import type { MapChange } from '../mapJournal.ts';
import { boxOf, haveSameSize } from '../measures/boxOf.ts';
import { isSideCentered } from './column.ts';
import { Footprint, isSamePlace } from './footprint.ts';
import type { SpotsByTree } from './separateTrees.ts';
import { type Aside, isStillAside, relativePlace, singleSubtopicOf, topLeftAt } from './singleSubtopic.ts';

type BoxAt = (topic: Topic) => Rect;

/** To be called after a change by others. Topics that somebody has placed by hand have not gone aside. */
export function noteGoneAside(
  { floats }: MindMap,
  { boxes, parents }: MapChange,
  spotsByTree: SpotsByTree,
  isPlacedByHand: (topic: Topic) => boolean,
): void {
  const boxBefore: BoxAt = (topic) => boxes.get(topic) ?? boxOf(topic);
  const hasSameSize = (topic: Topic) => haveSameSize(boxBefore(topic), boxOf(topic));
  for (const root of floats) {
    const topic = singleSubtopicOf(root);
    if (!topic || !boxes.has(topic) || parents.has(topic) || isPlacedByHand(topic)) continue;
    // Topics only go aside when a text has changed.
    if (hasSameSize(root) && hasSameSize(topic)) continue;
    const known = spotsByTree.get(root.id);
    const aside = asideSince(boxBefore, root, topic, known?.aside);
    if (aside) spotsByTree.set(root.id, { spots: [], isPlacedByUser: true, ...known, aside });
  }
}

/** `last` tells where the subtopic had gone before. Returns undefined if it is not aside now. */
function asideSince(boxBefore: BoxAt, root: Topic, topic: Topic, last: Aside | undefined): Aside | undefined {
  const [host, box] = [boxOf(root), boxOf(topic)];
  const before = { host: boxBefore(root), box: boxBefore(topic) };
  const wasAside = last !== undefined && isStillAside(last, before);
  const from = wasAside
    ? last.from
    : relativePlace(before.host, before.box, isSideCentered(root, [topic], boxBefore));
  const place = Rect.at(topLeftAt(from, host, box), box.getSize());
  if (isSamePlace(place.topLeft, box.topLeft)) return undefined;
  // If its place is still free, it has left that for another reason.
  if (!wasAside && !isTaken(place, [root, topic])) return undefined;
  return { from, to: box.topLeft.minus(host.topLeft) };
}

function isTaken(place: Rect, [root, topic]: readonly [Topic, Topic]): boolean {
  const footprint = new Footprint(place);
  const others = topic.map.topics.filter((other) => other.isVisible && other !== root && other !== topic);
  return others.some((other) => footprint.isNear(new Footprint(boxOf(other))));
}
