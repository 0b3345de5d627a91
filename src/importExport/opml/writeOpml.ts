import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { branchOf, rootsOf } from '../../model/live/walks.ts';
import { LinkTarget } from '../../model/records/links.ts';
import { type FileElement, serializeXml } from '../xmlFile.ts';

const DECLARATION = '<?xml version="1.0" encoding="UTF-8"?>\r\n';

/** Leaves out callouts, relationships, boundaries and formats. */
export function writeOpml(map: MindMap): string {
  const roots = rootsOf(map);
  const outlines = new Map<Topic, FileElement>();
  // From last to first, so that the outlines of a topic's children exist before its own.
  for (const topic of roots.flatMap(branchOf).reverse()) outlines.set(topic, outlineOf(topic, outlines));
  const children = roots.flatMap((root) => outlines.get(root) ?? []);
  const title = { name: 'title', text: map.name.getValue() };
  const root: FileElement = {
    name: 'opml',
    attributes: { version: '1.0' },
    children: [
      { name: 'head', children: [title] },
      { name: 'body', children },
    ],
  };
  return DECLARATION + serializeXml(root);
}

function outlineOf(topic: Topic, written: ReadonlyMap<Topic, FileElement>): FileElement {
  const url = LinkTarget.oneWithoutDescription(topic.link.getValue()) || undefined;
  return {
    name: 'outline',
    attributes: {
      text: topic.text.getValue(),
      note: topic.hasNote ? topic.note.html.getValue() : undefined,
      type: url && 'link',
      url,
      position: String(topic.box.position),
    },
    children: topic.children.flatMap((child) => written.get(child) ?? []),
  };
}
