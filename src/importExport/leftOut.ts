/** Finds out what an exported file lacks, since its format has no place for it. The user is told at once. */
import { Guid } from '../foundation/guid.ts';
import { isTopic } from '../model/live/item.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { LinkTarget, linkParts, publicLinks } from '../model/records/links.ts';
import type { exporters } from './foreignFormats.ts';
import { linkOf } from './freeMind/writeFreeMind.ts';

type IsPresent = (map: MindMap) => boolean;

/** What may be lost, in the words of the message. */
type Losses = Readonly<Record<string, IsPresent>>;

const someLinks =
  (isLost: (links: string) => boolean): IsPresent =>
  ({ topics }) =>
    topics.some(({ link }) => isLost(link.getValue()));

/** The file has room for only one link of a topic, and not for every kind of link. */
const isMoreThan = (written: (links: string) => string | undefined) => (links: string) =>
  linkParts(links).length > (written(links) ? 1 : 0);

const callouts: IsPresent = ({ topics }) => topics.some(({ isCallout }) => isCallout);
const boundaries: IsPresent = (map) => map.boundaries.length > 0;
const relationships: IsPresent = (map) => map.relationships.length > 0;
const hasPicture = (topic: Topic) =>
  !Guid.isEmpty(topic.imageId.getValue()) || (topic.hasNote && /<img\b/i.test(topic.note.html.getValue()));
const pictures: IsPresent = ({ topics }) => topics.some(hasPicture);
const icons: IsPresent = ({ topics }) => topics.some((topic) => topic.icons.length > 0);
const notes: IsPresent = ({ topics }) => topics.some(({ hasNote }) => hasNote);

/** What each type of export leaves out. Lost formats are not mentioned. */
const LEFT_OUT: Readonly<Record<keyof typeof exporters | 'txt' | 'page', Losses>> = {
  txt: { callouts, boundaries, relationships, pictures, icons, notes, links: someLinks(Boolean) },
  opml: {
    callouts,
    boundaries,
    relationships,
    pictures,
    icons,
    'some links': someLinks(isMoreThan(LinkTarget.oneWithoutDescription)),
  },
  free: {
    callouts,
    // A node has room for only one.
    'some boundaries': ({ topics }) => topics.some((topic) => topic.boundaries.length > 1),
    'some relationships': (map) =>
      map.relationships.some(
        ({ ref1, ref2 }) => ![ref1, ref2].every((end) => isTopic(end) && !end.isCallout),
      ),
    pictures,
    'some icons': ({ topics, ports }) =>
      topics.some((topic) => topic.icons.some(({ id }) => !ports.library.freeMindIconName(id))),
    'some links': someLinks(isMoreThan(linkOf)),
  },
  page: {
    'links to files and to other maps': someLinks((links) => publicLinks(links) !== links),
  },
};

/** The message for the user, or undefined if nothing is left out. */
export function leftOut(map: MindMap, type: string): string | undefined {
  const rows: Readonly<Record<string, Losses | undefined>> = LEFT_OUT;
  const found = Object.entries(rows[type] ?? {}).flatMap(([words, isIn]) => (isIn(map) ? words : []));
  return found.length > 0
    ? `Left out of the copy: ${new Intl.ListFormat('en-GB').format(found)}.`
    : undefined;
}
