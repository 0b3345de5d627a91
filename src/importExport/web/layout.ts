/** Moves topics to the places that the graph service has found for them. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import { edit, groupAfter } from '../../model/live/edit.ts';
import { isAlive } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { mirrorSubtopics } from '../../model/live/placement/moveBranch.ts';
import { branchOf, rootsOf } from '../../model/live/walks.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { ImportingContext } from '../importingContext.ts';
import type { Answer } from './answer.ts';
import { isUndone, type MergedAnswer } from './known.ts';
import { hasNoText, pointOf } from './mapAsGraph.ts';

export interface Layout {
  readonly places: ReadonlyMap<Topic, MapPoint>;
  /** Where to move the view: an average of all places in which later ones count more. */
  readonly center: MapPoint | undefined;
}

/** If several nodes stand for one topic, the first place counts. */
export function readLayout(map: MindMap, { nodes }: MergedAnswer, answer: Answer): Layout {
  const places = new Map<Topic, MapPoint>();
  let center: MapPoint | undefined;
  for (const [ssid, { place }] of answer.nodes) {
    const node = nodes.get(ssid);
    const topic = node && map.getTopic(node.topic);
    if (!topic || !place || places.has(topic)) continue;
    node.own = { ...node.own, pos: pointOf(place) };
    places.set(topic, place);
    center = center ? center.plus(place).times(0.5) : place;
  }
  return { places, center };
}

/** Adds the moves to the undo step of the answer that added the topics. Makes none if all topics are in their places already. */
export function applyLayout(map: MindMap, brought: MergedAnswer, { places }: Layout): void {
  const moving = [...places].filter(([topic, place]) => {
    return isAlive(topic) && topic.box.position.distanceTo(place) >= 1;
  });
  if (moving.length === 0 || isUndone(map, brought)) return;
  groupAfter(map, brought.step, () => {
    const all = withCompany(moving);
    new ImportingContext(map).positions(all);
    // Some children may now be on the other side of their parent, since the service knows only its own ties and sizes.
    const parents = new Set([...all.keys()].map(({ parentTopic }) => parentTopic));
    edit(map, EditKind.method_Switch_Selected_Position, (step, past) => {
      for (const topic of rootsOf(map).flatMap(branchOf))
        if (parents.has(topic)) mirrorSubtopics(step, topic);
      // The service does not know the whole map either. The moved topics count as new, so that the map makes room for them.
      for (const topic of all.keys()) past.noteNew(topic);
    });
  });
}

/** Adds topics that the service does not know, and that move with their parents: callouts, and topics without a text. */
function withCompany(places: readonly (readonly [Topic, MapPoint])[]): Map<Topic, MapPoint> {
  const all = new Map(places);
  // The loop also visits the topics that it adds.
  for (const [{ box, children, callouts }, place] of all) {
    const offset = place.minus(box.position);
    for (const other of [...callouts, ...children.filter(hasNoText)]) {
      if (!all.has(other)) all.set(other, other.box.position.plus(offset));
    }
  }
  return all;
}
