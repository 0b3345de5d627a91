/** The graph service has found places for the topics that it knows. */
import type { MapPoint } from '../../foundation/point.ts';
import { turnRound } from '../../model/live/commands/moveBranch.ts';
import { edit, groupAfter } from '../../model/live/edit.ts';
import { isAlive } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { branchOf, rootsOf } from '../../model/live/walks.ts';
import { TRMainNameEnum } from '../../model/properties/edits.ts';
import { ImportingContext } from '../importingContext.ts';
import type { Answer } from './answer.ts';
import { type Brought, isUndone } from './known.ts';
import { isSilent, pointOf } from './mapAsGraph.ts';

export interface Layout {
  readonly places: ReadonlyMap<PTopic, MapPoint>;
  /** Where to look: later places weigh more. */
  readonly center: MapPoint | undefined;
}

/** Each topic moves once, to the first place that it gets. */
export function readLayout(map: PMapDocument, { nodes }: Brought, answer: Answer): Layout {
  const places = new Map<PTopic, MapPoint>();
  let center: MapPoint | undefined;
  for (const [ssid, { place }] of answer.nodes) {
    const node = nodes.get(ssid);
    const topic = node && map.getTopicByUID(node.topic);
    if (!topic || !place || places.has(topic)) continue;
    node.own = { ...node.own, pos: pointOf(place) };
    places.set(topic, place);
    center = center ? center.plus(place).times(0.5) : place;
  }
  return { places, center };
}

/** Undone together with what the answer has brought. What stands there already leaves no step. */
export function applyLayout(map: PMapDocument, brought: Brought, { places }: Layout): void {
  const moving = [...places].filter(([topic, place]) => {
    return isAlive(topic) && topic.box.position.distanceTo(place) >= 1;
  });
  if (moving.length === 0 || isUndone(map, brought)) return;
  groupAfter(map, brought.step, () => {
    const all = withCompany(moving);
    new ImportingContext(map).positions(all);
    // The service does not know the user's own ties, nor how large the user's topics have grown.
    const hosts = new Set([...all.keys()].map(({ pTarent }) => pTarent));
    edit(map, TRMainNameEnum.method_Switch_Selected_Position, (step) => {
      for (const topic of rootsOf(map).flatMap(branchOf)) if (hosts.has(topic)) turnRound(step, topic);
    });
    // It does not know the whole map either: they count as new where they are.
    for (const topic of all.keys()) map.clearance.past.addNew(topic);
  });
}

/** What the service does not know goes along with its host: callouts, and topics without a text of their own. */
function withCompany(places: readonly (readonly [PTopic, MapPoint])[]): Map<PTopic, MapPoint> {
  const all = new Map(places);
  // Goes on to the topics that are added on the way.
  for (const [{ box, children, callouts }, place] of all) {
    const way = place.minus(box.position);
    for (const other of [...callouts, ...children.filter(isSilent)]) {
      if (!all.has(other)) all.set(other, other.box.position.plus(way));
    }
  }
  return all;
}
