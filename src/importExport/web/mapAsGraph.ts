/*
 * Turns the live map into the nodes and edges of a request. What earlier answers brought is read
 * from a `KnownGraph` built anew for each call, so undone answers drop out. The walk over the
 * branches collects the nodes, the ties and the set of sent topics, and the relationships come
 * last because they need that set complete.
 */
import { roundToEven } from '../../foundation/geometry/numbers.ts';
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { branchOf, rootsOf } from '../../model/live/walks.ts';
import { idOfTie, KnownGraph } from './known.ts';
import type { SpiderGraph, SpiderNode, SpiderPoint, SpiderSize } from './records.ts';

/** The topic has no text that the service could look up. */
export const hasNoText = ({ text }: Topic): boolean => text.isAutomatic() || !text.getValue();

export const pointOf = ({ x, y }: MapPoint): SpiderPoint => ({ x: roundToEven(x), y: roundToEven(y) });
export const sizeOf = ({ width, height }: Rect): SpiderSize => ({
  w: roundToEven(width),
  h: roundToEven(height),
});

/** The map as the graph service gets it: every topic with a text, and all nodes and edges from earlier answers. */
export function prepareSpiderGraph(map: MindMap): SpiderGraph {
  const known = new KnownGraph(map);
  const sent = new Set<Topic>();
  const nodes: object[] = [];
  const edges: object[] = [];
  for (const topic of rootsOf(map).flatMap(branchOf)) {
    const node = known.nodeOf(topic.id);
    if (!node && hasNoText(topic)) continue;
    sent.add(topic);
    // `own` must come last, so that its id, position and size win over the record's. Its `pos`
    // stays null until `readLayout` sets it.
    nodes.push(node ? { ...node.record, ...node.own } : newNode(topic));
    // The key holds the present parent, so a tie is left out once its child has moved elsewhere.
    const tie = topic.parentTopic && known.edgeOf(idOfTie(topic.parentTopic.id, topic.id));
    if (tie) edges.push(tie.record);
  }
  for (const { id, ref1, ref2 } of map.relationships) {
    const edge = known.edgeOf(id);
    if (edge && [ref1, ref2].every((end) => sent.has(end as Topic))) edges.push(edge.record);
  }
  return { nodes, edges, size: null };
}

const newNode = ({ id, text, box }: Topic): SpiderNode => ({
  id,
  ssid: null,
  label: text.getValue(),
  summary: null,
  category: null,
  group: null,
  flags: null,
  pos: pointOf(box.position),
  size: sizeOf(box.rect),
  image_mime: null,
  image_data: null,
  _ov_image: null,
  uris: null,
});
