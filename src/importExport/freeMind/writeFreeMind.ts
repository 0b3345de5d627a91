import { getAlpha, RGBColor, toWebColor } from '../../foundation/colors/colors.ts';
import { blendOver, contrast, type Rgb, rgbOf } from '../../foundation/colors/contrast.ts';
import { type Connectable, isTopic } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { growsLeft } from '../../model/live/measures/growsLeft.ts';
import { branchOf, rootsOf } from '../../model/live/walks.ts';
import type { Cell } from '../../model/properties/cell.ts';
import { LinkTarget } from '../../model/records/links.ts';
import { noteAsXml } from '../formattedText.ts';
import { type FileElement, serializeXml } from '../xmlFile.ts';
import { arrowOf, styleOf, widthOf } from './freeMindValues.ts';

/** FreeMind's curves bend more than those of this editor. */
const INCLINATION = 0.65;

/** The file has a single root node: the central topic, or else the first floating one. All other trees become its children. */
export function writeFreeMind(map: MindMap): string {
  const [root, ...others] = rootsOf(map);
  const topics = root ? [root, ...others].flatMap(branchOf) : [];
  const written = new Set<unknown>(topics);
  const now = String(Date.now());
  const nodes = new Map<Topic, FileElement>();
  // From last to first, so that the nodes of a topic's children exist before its own.
  for (const topic of topics.toReversed()) {
    const below = topic === root ? [...topic.children, ...others] : topic.children;
    const children = [
      ...partsOf(topic),
      ...arrowsFrom(topic)
        .filter(({ ref2 }) => written.has(ref2))
        .map(arrowLink),
      ...below.flatMap((other) => nodes.get(other) ?? []),
    ];
    nodes.set(topic, { name: 'node', attributes: attributesOf(topic, now), children });
  }
  const node = root && nodes.get(root);
  return asciiOf(
    serializeXml({ name: 'map', attributes: { version: '1.0.1' }, children: node ? [node] : [] }),
  );
}

/** Escapes everything but ASCII, since FreeMind files have no declaration that names their encoding. */
const asciiOf = (text: string): string =>
  text.replace(/[^\0-\x7F]/gu, (char) => `&#x${char.codePointAt(0)?.toString(16)};`);

const whenTrue = (flag: boolean) => (flag ? 'true' : undefined);

/** The colour as it looks on the map's background, since files know no transparency. Undefined if it is invisible. */
function webColor(cell: Cell<string>, { bgColor }: MindMap): string | undefined {
  const color = cell.getValue();
  if (color === '' || getAlpha(color) === 0) return undefined;
  const [r, g, b] = blendOver(color, rgbOf(bgColor.getValue()));
  const seen = new RGBColor(Math.round(r), Math.round(g), Math.round(b));
  return toWebColor(seen.toHex());
}

const WHITE: Rgb = [255, 255, 255];
/** With less contrast a text can hardly be seen. */
const VISIBLE = 1.5;

/**
 * Files know no background of the map either, and texts of a dark map might not be readable on white. So their automatic colours
 * are left out, and a colour that the user has chosen gets the map's background with it if it would be invisible on white.
 */
function colorsOf({ map, fontColor, fillColor }: Topic): FileElement['attributes'] & {} {
  const [color, fill] = [webColor(fontColor, map), webColor(fillColor, map)];
  const text = rgbOf(fontColor.getValue());
  const onWhite = contrast(text, WHITE);
  const isForDarkMap = contrast(text, rgbOf(map.bgColor.getValue())) > onWhite;
  if (fill || !isForDarkMap) return { COLOR: color, BACKGROUND_COLOR: fill };
  if (fontColor.isAutomatic()) return {};
  return { COLOR: color, BACKGROUND_COLOR: onWhite < VISIBLE ? webColor(map.bgColor, map) : undefined };
}

function attributesOf(topic: Topic, now: string): FileElement['attributes'] & {} {
  const { id, text, collapsed, shape, link } = topic;
  return {
    ID: id,
    CREATED: now,
    MODIFIED: now,
    FOLDED: whenTrue(collapsed.getValue()),
    POSITION: sideName(topic),
    TEXT: text.getValue(),
    ...colorsOf(topic),
    STYLE: styleOf(shape.getValue()),
    LINK: linkOf(link.getValue()),
  };
}

/** The first link, since a node has room for only one. */
export function linkOf(links: string): string | undefined {
  const [first] = LinkTarget.parseUrls(links);
  if (first?.topic) return `#${first.topic}`;
  // Relative paths are written without a scheme.
  return LinkTarget.oneWithoutDescription(links)?.replace(/^file:(?!\/)/i, '') || undefined;
}

const partsOf = (topic: Topic): FileElement[] => [
  extraOf({ floating: String(topic.isFloating), position: String(topic.box.position) }),
  ...edgeOf(topic),
  fontOf(topic),
  ...noteOf(topic),
  ...cloudOf(topic),
  ...iconsOf(topic),
];

/** An element for this editor only, which FreeMind ignores. */
const extraOf = (attributes: FileElement['attributes'] & {}): FileElement => ({ name: '_extra', attributes });

/** On which side of the central topic a main or floating topic stands. */
function sideName(topic: Topic): string | undefined {
  const { central } = topic.map;
  const isBeside = central !== null && central !== topic && (topic.isFloating || topic.parent === central);
  if (!isBeside) return undefined;
  return topic.box.center.x > central.box.center.x ? 'right' : 'left';
}

function edgeOf({ map, lineColor, tieWidth }: Topic): FileElement[] {
  if (lineColor.isAutomatic() && tieWidth.isAutomatic()) return [];
  const attributes = { COLOR: webColor(lineColor, map), WIDTH: widthOf(tieWidth.getValue()) };
  return [{ name: 'edge', attributes }];
}

function fontOf({ shownFont: { name, size, bold, italic } }: Topic): FileElement {
  return {
    name: 'font',
    attributes: {
      NAME: name.getValue(),
      SIZE: String(size.getValue()),
      BOLD: whenTrue(bold.getValue()),
      ITALIC: whenTrue(italic.getValue()),
    },
  };
}

function noteOf(topic: Topic): FileElement[] {
  if (!topic.hasNote) return [];
  const markup = `<html><head></head><body>${noteAsXml(topic.note.html.getValue())}</body></html>`;
  return [{ name: 'richcontent', attributes: { TYPE: 'NOTE' }, markup }];
}

function cloudOf({ map, boundaries: [boundary] }: Topic): FileElement[] {
  return boundary ? [{ name: 'cloud', attributes: { COLOR: webColor(boundary.fillColor, map) } }] : [];
}

function iconsOf({ icons, map }: Topic): FileElement[] {
  return icons.flatMap(({ id }) => {
    const BUILTIN = map.ports.library.freeMindIconName(id);
    return BUILTIN ? [{ name: 'icon', attributes: { BUILTIN } }] : [];
  });
}

/** Without duplicates: a relationship from a topic to itself is twice in the topic's list. */
const arrowsFrom = (topic: Topic): Relationship[] => [
  ...new Set(topic.relationships.filter(({ ref1 }) => ref1 === topic)),
];

function arrowLink(line: Relationship): FileElement {
  // Its ends may have moved since the last frame.
  line.recalculate();
  // Control points are relative to their end of the line. On the left side of the map, x is positive to the left.
  const inclination = (cp: number, end: Connectable) => {
    const { x, y } = line.bezier.getControlPoint(cp).minus(line.bezier.getEnd(cp)).times(INCLINATION);
    const isLeft = isTopic(end) && growsLeft(end);
    return `${Math.trunc(isLeft ? -x : x)};${Math.trunc(y)};`;
  };
  const { control1, control2, control1polar, control2polar } = line;
  const stored = Object.entries({ control1, control2, control1polar, control2polar });
  return {
    name: 'arrowlink',
    attributes: {
      ID: line.id,
      DESTINATION: line.ref2.id,
      COLOR: webColor(line.lineColor, line.map),
      STARTARROW: arrowOf(line.ref1PointShape.getValue()),
      ENDARROW: arrowOf(line.ref2PointShape.getValue()),
      STARTINCLINATION: inclination(1, line.ref1),
      ENDINCLINATION: inclination(2, line.ref2),
      // FreeMind ignores this, but its successors show it.
      MIDDLE_LABEL: line.textNode.text.getValue() || undefined,
    },
    children: [extraOf(Object.fromEntries(stored.map(([name, cell]) => [name, cell.getUserValue()])))],
  };
}
