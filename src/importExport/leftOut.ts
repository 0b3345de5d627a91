/** Finds out what an exported file lacks, since its format has no place for it. The user is told at once. */
import { Guid } from '../foundation/guid.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { linkParts, publicLinks, publicNote } from '../model/records/links.ts';

/** What may be lost, in the words of the message. Lost formats are not mentioned. */
type Losses = Readonly<Record<string, (map: MindMap) => boolean>>;

export const someLinks =
  (isLost: (links: string) => boolean) =>
  ({ topics }: MindMap): boolean =>
    topics.some(({ link }) => isLost(link.getValue()));

/** For files with room for only one link of a topic, and not for every kind of link. */
export const linksBesides = (written: (links: string) => string | undefined) =>
  someLinks((links) => linkParts(links).length > (written(links) ? 1 : 0));

const hasPicture = (topic: Topic) =>
  !Guid.isEmpty(topic.imageId.getValue()) || (topic.hasNote && /<img\b/i.test(topic.note.html.getValue()));

/** What outlines have no place for. */
export const NOT_IN_OUTLINES = {
  callouts: ({ topics }) => topics.some(({ isCallout }) => isCallout),
  boundaries: (map) => map.boundaries.length > 0,
  relationships: (map) => map.relationships.length > 0,
  pictures: ({ topics }) => topics.some(hasPicture),
  icons: ({ topics }) => topics.some((topic) => topic.icons.length > 0),
} satisfies Losses;

/** Returns a function that makes the message for the user, or undefined if nothing is left out. */
export const leftOut =
  (losses: Losses) =>
  (map: MindMap): string | undefined => {
    const found = Object.entries(losses).flatMap(([words, isIn]) => (isIn(map) ? words : []));
    return found.length > 0
      ? `Left out of the copy: ${new Intl.ListFormat('en-GB').format(found)}.`
      : undefined;
  };

/** `lacksPictures`: whether pictures in notes could not be included. */
export const leftOutOfPage = (map: MindMap, lacksPictures = false): string | undefined =>
  leftOut({
    'some pictures from other websites': () => lacksPictures,
    'links to files and to other maps': ({ topics }) =>
      topics.some(({ link, note }) => {
        const [links, html] = [link.getValue(), note.html.getValue()];
        return publicLinks(links) !== links || publicNote(html) !== html;
      }),
  })(map);
