/** Pastes text of other programs: each line becomes a topic, with parents by indentation. */
import { Point } from '../../foundation/geometry/point.ts';
import { group, groupAfter } from '../../model/live/edit.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { getPastePoint } from '../../model/live/overlays.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { ImportingContext } from '../importingContext.ts';
import { type OutlineItem, readOutline } from './outline.ts';
import { placeOutline } from './outlinePlaces.ts';

const IS_LINK = /^(https?|ftp|file):\/\//i;

/** The left top corner of a new topic, relative to the place that the user touched last. */
const CORNER = new Point(-50, -20);

/**
 * Adds the outline to the selected topic, or where the user touched the map last. An address alone becomes a link. `links` may have
 * one for each line with words.
 */
export function pasteText(map: MindMap, text: string, links: readonly (string | undefined)[] = []): void {
  const ideas = readOutline(text);
  const [first] = ideas;
  if (!first) return;
  if (ideas.length === 1 && IS_LINK.test(first.text)) pasteLink(map, first.text);
  else addLinks(map, addOutline(map, ideas), links);
}

function addLinks(map: MindMap, topics: readonly Topic[], links: readonly (string | undefined)[]): void {
  const named = topics.filter(({ text }) => text.getValue());
  if (!links.some(Boolean) || links.length !== named.length) return;
  groupAfter(map, map.stack.lastStep, () => {
    for (const [index, topic] of named.entries()) new ImportingContext(map).with(topic).addLink(links[index]);
  });
}

function pasteLink(map: MindMap, address: string): void {
  group(map, () => {
    const parent = map.lastSelectedTopic;
    const context = new ImportingContext(map).with(parent);
    if (!parent) context.floating();
    context.addLink(address);
    if (!parent) context.freePosition(getPastePoint(map).plus(CORNER));
  });
}

/** Creates topics for the ideas, which each come after their parent. Without a parent, they become trees of their own. */
export function addOutline(
  map: MindMap,
  ideas: readonly OutlineItem[],
  parent: Topic | null = map.lastSelectedTopic,
): Topic[] {
  const addAll = () => {
    const context = new ImportingContext(map);
    const topics = context.tree(ideas, parent);
    const first = ideas.flatMap((idea) => (idea.parent ? [] : (topics.get(idea) ?? [])));
    context.positions(placeOutline(map, first, parent));
    return [...topics.values()];
  };
  return group(map, addAll, EditKind.method_Create_CopyPaste);
}
