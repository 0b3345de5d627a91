import { EditKind } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { completeAddress } from '../pictures/addresses.ts';

/** The note of the topic that was selected last, or of another one. */
export function writeNote(
  map: MindMap,
  html: string,
  topic: Topic | null | undefined = map.lastSelectedTopic,
): void {
  if (topic) edit(map, EditKind.property_Change_Topic_note_html, () => topic.note.html.editValue(html));
}

/** Sets the whole list of links of the selected topics, or of others. Called without links, it takes theirs away. */
export function changeLinks(map: MindMap, links = '', topics: readonly Topic[] = map.selectedTopics): void {
  edit(map, EditKind.property_Change_Topic_link, () => {
    for (const { link } of topics) link.editValue(links, links === '');
  });
}

/** Replaces all links of the selected topics by one: to the web, to a file or to a mail address. */
export function changeLink(map: MindMap, link = ''): void {
  changeLinks(map, link && completeAddress(link));
}
