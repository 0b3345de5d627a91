import { pushReversed } from '../../model/live/walks.ts';
import { elementIn, elementsIn, type XmlElement } from '../../model/records/xml.ts';
import type { ForeignMap, ForeignTopic } from '../foreignMap.ts';
import { htmlOfPlainText, noteFromText, noteOfParts } from '../formattedText.ts';
import { positionOf, readRoot } from '../xmlFile.ts';
import { addressesIn, plainTextOfInline } from './inlineHtml.ts';

interface Outline {
  readonly element: XmlElement;
  readonly parent: ForeignTopic | undefined;
}

export function readOpml(text: string): ForeignMap {
  const root = readRoot(text, 'opml');
  const body = elementIn(root, 'body');
  if (!body) throw new Error('The OPML document has no body');
  const first = [...elementsIn(body, 'outline')];
  const isPlaced = first.some((outline) => outline.getAttribute('position') !== null);
  const holdsHtml = root.getAttribute('version')?.startsWith('2') ?? false;

  const title = first.length > 1 && !isPlaced ? titleOf(root) : titleOfMindjet(root);
  const central: ForeignTopic | undefined = title ? { text: title } : undefined;
  const topics = central ? [central] : [];
  const waiting: Outline[] = first.map((element) => ({ element, parent: central })).reverse();
  for (let outline = waiting.pop(); outline; outline = waiting.pop()) {
    const { element, parent } = outline;
    const shown = element.getAttribute('text') || element.getAttribute('title') || '';
    const topic: ForeignTopic = {
      parent,
      text: holdsHtml ? plainTextOfInline(shown) : shown,
      note: noteOf(element),
      ...linksOf(element, holdsHtml ? addressesIn(shown) : []),
      position: positionOf(element),
    };
    topics.push(topic);
    const below = Array.from(elementsIn(element, 'outline'), (child) => ({ element: child, parent: topic }));
    pushReversed(waiting, below);
  }
  return { topics, spreadsFloats: !isPlaced };
}

/** Attributes that are read elsewhere, or that are only for programs. */
const NOT_IN_NOTE =
  /^(text|title|_?note|(html|xml)?url|position|type|version|language|created|_status|isComment|isBreakpoint)$/i;

/** The note, followed by attributes that this editor has no other place for, such as a date or a category. */
function noteOf(element: XmlElement): string | undefined {
  const besides = Array.from(element.attributes)
    .filter(({ name, value }) => value.trim() !== '' && !NOT_IN_NOTE.test(name))
    .map(({ name, value }) => htmlOfPlainText(`${name}: ${value}`));
  const note = element.getAttribute('note') ?? element.getAttribute('_note') ?? '';
  return noteOfParts(noteFromText(note), besides.join('<br>'));
}

/** Lists of feeds have two addresses for each: the site and the feed itself. */
function linksOf(
  element: XmlElement,
  inText: readonly string[],
): Pick<ForeignTopic, 'link' | 'furtherLinks'> {
  const own = ['url', 'htmlUrl', 'xmlUrl'].flatMap((name) => element.getAttribute(name) || []);
  const [link, ...furtherLinks] = new Set([...own, ...inText]);
  return { link, furtherLinks };
}

function headText(root: XmlElement, name: string): string | undefined {
  const head = elementIn(root, 'head');
  return (head && elementIn(head, name)?.textContent?.trim()) || undefined;
}

const titleOf = (root: XmlElement) => headText(root, 'title');

/** Files with this owner contain only the main topics. The document's title is the central topic. */
const titleOfMindjet = (root: XmlElement) =>
  headText(root, 'ownerName') === 'Mindjet' ? titleOf(root) : undefined;
