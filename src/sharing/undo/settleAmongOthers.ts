import type { MapPoint } from '../../foundation/geometry/point.ts';
import { Past } from '../../model/live/clearance/past.ts';
import { type RoomRules, USUAL_RULES } from '../../model/live/clearance/roomRules.ts';
import { noteChanges } from '../../model/live/clearance.ts';
import { isAlive, isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { boxWithImage } from '../../model/live/measures/boxWithImage.ts';
import { moveAside } from '../../model/live/placement/moveAside.ts';
import { mirrorAfterMove } from '../../model/live/placement/moveBranch.ts';
import { centersOf } from '../../model/live/placement/offsetWithLine.ts';
import type { OpenStep } from '../../model/live/ports.ts';
import { branchWithCallouts, withoutDescendants } from '../../model/live/walks.ts';
import { MoveType } from '../../model/properties/viewEnums.ts';
import type { UndoneStep, UndoParts } from './undoneStep.ts';

/** Callouts of relationships and boundaries stand in no column, but follow their lines. */
export const isOnLine = (topic: Topic | null) => topic?.isCallout === true && !isTopic(topic.parent);

/** For moves that are no part of an edit. */
export const NOT_RECORDED: OpenStep = { addMethod() {}, addProperty() {}, flush() {} };

/** Makes room for what the undo or redo has put back or changed. `moved` are the topics that the user had moved in the step. */
export function settleAmongOthers(
  { map, places }: Pick<UndoParts, 'map' | 'places'>,
  { changes, middlesBefore }: UndoneStep,
  moved: readonly Topic[],
  restoreOrder: (topic: Topic) => void,
): ReadonlySet<Topic> {
  // The callouts of these lines have not followed the undo yet.
  for (const [line, middle] of middlesBefore) line.rememberMiddle(middle);
  const made = new Set(changes.flatMap((each) => [...each.created]).filter(isTopic));
  const rehung = changes.flatMap(({ parents }) => [...parents.keys()]);
  const centers = new Map([...centersBefore(changes), ...centersOf([...made])]);
  const past = new Past();
  const returned = new Map<Topic, number>();
  for (const topic of withoutDescendants([...new Set([...made, ...rehung, ...moved])].filter(isAlive))) {
    const { top } = boxWithImage(topic);
    restoreOrder(topic);
    const oldCenter = centers.get(topic);
    // Its subtopics stand as they did beside it, which may be on the wrong side now.
    if (oldCenter)
      mirrorAfterMove(NOT_RECORDED, { root: topic, oldCenter, moveType: MoveType.branchWithCallouts });
    if (made.has(topic))
      past.notePasted(new Map(branchWithCallouts(topic).map((each) => [each, boxWithImage(each)])));
    else if (topic.parentTopic) past.noteMoved(topic, centers);
    returned.set(topic, top);
  }
  for (const each of changes) noteChanges(past, each);
  const formerCenters = new Map([...centers].filter(([topic]) => !isOnLine(topic)));
  const rules: RoomRules = {
    ...USUAL_RULES,
    returned,
    // The map has them at their shared places already, which are measured from that edge.
    hasFollowedEdge: (topic) => places.followsEdge(topic),
  };
  moveAside(NOT_RECORDED, map, past, formerCenters, rules);
  return new Set(map.journal.changesSoFar?.boxes.keys());
}

/** Where the topics stood before the undo or redo. */
export const centersBefore = (changes: readonly MapChange[]): Map<Topic, MapPoint> =>
  new Map(
    changes
      .toReversed()
      .flatMap(({ boxes }) => Array.from(boxes, ([topic, box]) => [topic, box.getCenter()] as const)),
  );
