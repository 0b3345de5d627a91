/** Lets a host app add topics below the selected one. */

import { Point } from '../foundation/geometry/point.ts';
import { asList, asNumber, asRecord, asText, parseRecord } from '../foundation/texts/json.ts';
import { group } from '../model/live/edit.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { growsLeft } from '../model/live/measures/growsLeft.ts';
import { EditKind } from '../model/properties/edits.ts';
import { ImportingContext, type TreeIdea } from './importingContext.ts';

/** The distance from the topic to its list, and from the top of one line of the list to the next, in map units. */
const GAP_X = 50;
const LINE = { step: 60, height: 40 };
/** On the left, the topics' left corners are further away by the width of a short text. */
const SHORT_TEXT = 60;
/** Larger distances are ignored, since nobody would find such topics. */
const WIDEST_GAP = 10_000;

/** What a host sends. Its nodes become children of the selected topic. */
export interface TopicsRequest {
  nodes: RequestedTopic[];
  /** Only the first level is added, as a list. */
  flat?: boolean;
  /** Added to the distance from the selected topic, in map units. */
  gapX?: number;
}

export interface RequestedTopic {
  /** Without one, the node is left out with all below it. */
  text: string;
  nodes?: RequestedTopic[];
}

/** A type's members with unknown types, since hosts may send anything. */
type Unchecked<T> = { readonly [Name in keyof T]?: unknown };

interface Node extends TreeIdea<Node> {}

/** Takes a `TopicsRequest` as JSON. */
export function addRequestedTopics(map: MindMap, json: string | undefined): void {
  const { flat, gapX, nodes }: Unchecked<TopicsRequest> = parseRecord(json) ?? {};
  const isFlat = flat === true;
  const ideas = readNodes(nodes, isFlat);
  const parent = map.lastSelectedTopic;
  if (!parent || ideas.length === 0) return;
  const gap = asNumber(gapX) ?? 0;
  const extraGapX = Math.abs(gap) < WIDEST_GAP ? gap : 0;
  const build = () => {
    const context = new ImportingContext(map);
    const topics = context.tree(ideas, parent);
    const first = ideas.flatMap((idea) => (idea.parent ? [] : (topics.get(idea) ?? [])));
    if (isFlat) context.positions(listPlaces(parent, first, GAP_X + Math.max(0, extraGapX)));
    else context.with(parent).arrangeColumn(extraGapX, first);
  };
  group(map, build, EditKind.method_Create_MultiTopics);
}

/** Each node after its parent. */
function readNodes(nodes: unknown, isFlat: boolean): Node[] {
  const waiting = asList(nodes)
    .map((value) => ({ value, parent: undefined as Node | undefined }))
    .reverse();
  const read: Node[] = [];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const record: Unchecked<RequestedTopic> = asRecord(next.value) ?? {};
    const text = asText(record.text);
    if (!text) continue;
    const node: Node = { text, parent: next.parent };
    read.push(node);
    if (isFlat) continue;
    for (const value of asList(record.nodes).toReversed()) waiting.push({ value, parent: node });
  }
  return read;
}

/** The left top corners of a list of topics beside `parent`, centred on its middle. */
function listPlaces(parent: Topic, list: readonly Topic[], distance: number): [Topic, Point][] {
  const { rect, center } = parent.box;
  const x = growsLeft(parent) ? rect.left - distance - SHORT_TEXT : rect.right + distance;
  const top = center.y - ((list.length - 1) * LINE.step + LINE.height) / 2;
  return list.map((topic, row) => [topic, new Point(x, top + row * LINE.step)]);
}
