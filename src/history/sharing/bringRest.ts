/** The way of what hangs on topics that have been taken elsewhere. */
import { type MapPoint, Point } from '../../foundation/point.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { growsLeft } from '../../model/live/room/growsLeft.ts';
import { makeRoom } from '../../model/live/room/makeRoom.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';

/** Topics that a hand has taken elsewhere, with their former middles. */
export type Taken = ReadonlyMap<PTopic, MapPoint>;

/**
 * Brings what was left behind to where it stood beside its parent, with its branch, of which some may be there already. Gives
 * all that have moved.
 */
export function bringRest(
  taken: Taken,
  isLeftBehind: (topic: PTopic, host: PTopic) => boolean,
  isThere: (topic: PTopic, host: PTopic) => boolean = () => false,
): ReadonlySet<PTopic> {
  const moved = new Set<PTopic>();
  for (const [host, start] of taken) {
    const left = [...host.children, ...host.callouts].filter((topic) => isLeftBehind(topic, host));
    const siblings =
      left.length > 0 ? host.children.filter((each) => taken.has(each) && !left.includes(each)) : [];
    for (const topic of left) {
      // Some have come along with their parent already.
      if (moved.has(topic)) continue;
      // A branch that comes to the other side of its parent turns round.
      const isTurned =
        topic.isNormalTopic && host.pTarent && topic.box.center.x < start.x !== growsLeft(host);
      const beside = (topic.isNormalTopic && nearest(topic, siblings, taken)) || host;
      const branch = branchWithCallouts(topic).filter((each) => !isThere(each, host));
      follow(branch, beside, taken.get(beside) ?? start, Boolean(isTurned));
      for (const each of branch) moved.add(each);
    }
  }
  const [topic] = moved;
  if (!topic) return moved;
  // As if they had been made here.
  for (const [each, way] of makeRoom(topic.map, new Map([...moved].map((one) => [one, undefined])))) {
    each.box.setPosition(each.box.position.plus(way));
    moved.add(each);
  }
  return moved;
}

/** The subtopic beside which it stood. That may stand otherwise to their parent than here, where there were more. */
function nearest(topic: PTopic, siblings: readonly PTopic[], taken: Taken): PTopic | undefined {
  const wayTo = (sibling: PTopic) =>
    taken.get(sibling)?.distanceTo(topic.box.center) ?? Number.POSITIVE_INFINITY;
  return siblings.toSorted((a, b) => wayTo(a) - wayTo(b))[0];
}

function follow(branch: readonly PTopic[], beside: PTopic, start: MapPoint, isTurned: boolean): void {
  for (const { box } of branch) {
    const { x, y } = box.center.minus(start);
    box.setCenter(beside.box.center.plus(new Point(isTurned ? -x : x, y)));
  }
}
