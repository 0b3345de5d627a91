import { fromWebColor } from '../../foundation/colors/colors.ts';
import { pushReversed } from '../../model/live/walks.ts';
import { BoundaryShape, PenPattern } from '../../model/properties/enums.ts';
import { elementIn, elementsIn, type XmlElement } from '../../model/records/xml.ts';
import type { ForeignMap, ForeignRelationship, ForeignTopic } from '../foreignMap.ts';
import {
  bodyIn,
  htmlOfPlainText,
  markupIn,
  noteOfParts,
  plainTextOf,
  plainTextOfHtml,
} from '../formattedText.ts';
import type { FormatValues } from '../itemFormats.ts';
import { positionOf, readRoot } from '../xmlFile.ts';
import { darker, endShapeOf, fontNameOf, fontSizeOf, penWidthOf, shapeOf } from './freeMindValues.ts';

/** Formats that a node inherits from its parent. */
interface Inherited {
  readonly style?: string | undefined;
  readonly edgeWidth?: string | undefined;
  readonly edgeColor?: string | undefined;
}

interface Node {
  readonly element: XmlElement;
  readonly parent?: ForeignTopic;
  readonly inherited: Inherited;
}

export function readFreeMind(text: string): ForeignMap {
  const root = elementIn(readRoot(text, 'map'), 'node');
  if (!root) throw new Error('The FreeMind map has no node');
  const topics = new Map<ForeignTopic, XmlElement>();
  // If two nodes have the same ID, the later one counts.
  const named = new Map<string, ForeignTopic>();
  const waiting: Node[] = [{ element: root, inherited: {} }];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const { element } = node;
    const topic = readNode(node);
    topics.set(topic, element);
    const id = attribute(element, 'ID');
    if (id !== undefined) named.set(id, topic);
    const inherited = handedDown(node);
    const below = [...elementsIn(element, 'node')];
    pushReversed(
      waiting,
      below.map((child) => ({ element: child, parent: topic, inherited })),
    );
  }
  for (const topic of topics.keys()) {
    const { link } = topic;
    if (typeof link === 'string' && link.startsWith('#')) topic.link = named.get(link.slice(1));
  }
  return {
    topics: [...topics.keys()],
    relationships: Array.from(topics, ([from, element]) => readArrows(from, element, named)).flat(),
    iconSet: 'freeMindIcon',
    spreadsFloats: positionOf(extraOf(root)) === undefined,
  };
}

/** Some programs write the names of attributes in another letter case. */
const attribute = (element: XmlElement | undefined, name: string) =>
  element?.getAttribute(name) ??
  Array.from(element?.attributes ?? []).find((other) => other.name.toUpperCase() === name.toUpperCase())
    ?.value;

function colorOf(element: XmlElement | undefined, name: string): string | undefined {
  const color = attribute(element, name);
  return color && /^#([\da-f]{2}){3,4}$/i.test(color) ? fromWebColor(color) : undefined;
}

const isTrue = (element: XmlElement | undefined, name: string) => attribute(element, name) === 'true';

/** This editor's own element, with what FreeMind has no place for. */
const extraOf = (element: XmlElement) => elementIn(element, '_extra');

function handedDown({ element, inherited }: Node): Inherited {
  const edge = elementIn(element, 'edge');
  return {
    style: attribute(element, 'STYLE') ?? inherited.style,
    edgeWidth: attribute(edge, 'WIDTH') ?? inherited.edgeWidth,
    edgeColor: colorOf(edge, 'COLOR') ?? inherited.edgeColor,
  };
}

function readNode(node: Node): ForeignTopic {
  const { element, parent } = node;
  const isFloating = isTrue(extraOf(element), 'floating');
  const { style, edgeWidth, edgeColor } = handedDown(node);
  return {
    parent: isFloating ? undefined : parent,
    text: textOf(element),
    note: noteOf(element),
    link: linkOf(element),
    icons: Array.from(elementsIn(element, 'icon'), (icon) => attribute(icon, 'BUILTIN') ?? ''),
    formats: {
      shape: shapeOf(style, !parent),
      lineColor: edgeColor,
      fillColor: colorOf(element, 'BACKGROUND_COLOR'),
      fontColor: colorOf(element, 'COLOR'),
      // Inherited as well, but only by nodes with an `edge` element of their own.
      tieWidth: elementIn(element, 'edge') && penWidthOf(edgeWidth),
    },
    font: fontOf(element),
    boundary: boundaryOf(element),
    isFolded: isTrue(element, 'FOLDED'),
    position: positionOf(extraOf(element)),
  };
}

const richContent = (element: XmlElement, type: string): XmlElement | undefined =>
  [...elementsIn(element, 'richcontent')].find(
    (content) => attribute(content, 'TYPE')?.toUpperCase() === type,
  );

/** Texts of several lines are stored as HTML: in an element of their own or, by older versions, in the attribute. */
function textOf(element: XmlElement): string {
  const rich = richContent(element, 'NODE');
  if (rich) return plainTextOf(bodyIn(rich) ?? rich);
  const text = attribute(element, 'TEXT') ?? '';
  return /^\s*<html>/i.test(text) ? plainTextOfHtml(text) : text;
}

/** The note, followed by what this editor has no other place for: the details and the attributes of a node. */
function noteOf(element: XmlElement): string | undefined {
  const attributes = Array.from(elementsIn(element, 'attribute'), (each) =>
    htmlOfPlainText(`${attribute(each, 'NAME') ?? ''}: ${attribute(each, 'VALUE') ?? ''}`),
  );
  return noteOfParts(ownNoteOf(element), htmlIn(richContent(element, 'DETAILS')), attributes.join('<br>'));
}

/** Notes of older versions are plain text in the element of a plug-in. */
function ownNoteOf(element: XmlElement): string | undefined {
  const rich = richContent(element, 'NOTE');
  const isNote = (hook: XmlElement) => attribute(hook, 'NAME') === 'accessories/plugins/NodeNote.properties';
  const hook = [...elementsIn(element, 'hook')].find(isNote);
  return htmlIn(rich ?? (hook && elementIn(hook, 'text')));
}

function htmlIn(element: XmlElement | undefined): string | undefined {
  const body = element && bodyIn(element);
  if (body) return markupIn(body).trim();
  const text = element?.textContent?.trim();
  return text && htmlOfPlainText(text);
}

/** Links to other nodes, and addresses with a scheme. A single letter before the colon is a disk, and so a path. */
const NO_PATH = /^(#|www\.|[a-z][\w+.-]+:)/i;

/** Java writes file links with a single slash. Links to files near the map are relative paths without a scheme. */
function linkOf(element: XmlElement): string | undefined {
  const link = attribute(element, 'LINK')?.replace(/^file:\/(?!\/)/i, 'file:///');
  return link && !NO_PATH.test(link) ? `file:${link}` : link;
}

function fontOf(element: XmlElement): FormatValues<'font'> | undefined {
  const font = elementIn(element, 'font');
  return (
    font && {
      name: fontNameOf(attribute(font, 'NAME')),
      size: fontSizeOf(attribute(font, 'SIZE')),
      bold: isTrue(font, 'BOLD'),
      italic: isTrue(font, 'ITALIC'),
    }
  );
}

function boundaryOf(element: XmlElement): FormatValues<'boundary'> | undefined {
  const cloud = elementIn(element, 'cloud');
  const fillColor = colorOf(cloud, 'COLOR') ?? '0xDDDDDD';
  return (
    cloud && {
      boundaryShape: BoundaryShape.scallopsBoundaryShape,
      linePattern: PenPattern.solidLinePenPattern,
      fillColor,
      lineColor: darker(fillColor),
    }
  );
}

function readArrows(
  from: ForeignTopic,
  element: XmlElement,
  named: ReadonlyMap<string, ForeignTopic>,
): ForeignRelationship[] {
  return [...elementsIn(element, 'arrowlink')].flatMap((arrow) => {
    const to = named.get(attribute(arrow, 'DESTINATION') ?? '');
    const formats = {
      lineColor: colorOf(arrow, 'COLOR'),
      ref1PointShape: endShapeOf(attribute(arrow, 'STARTARROW')),
      ref2PointShape: endShapeOf(attribute(arrow, 'ENDARROW')),
      linePattern: PenPattern.solidLinePenPattern,
    };
    return to ? [{ from, to, label: attribute(arrow, 'MIDDLE_LABEL'), formats }] : [];
  });
}
