import { Point } from '../../foundation/geometry/point.ts';
import { pushReversed } from '../../model/live/walks.ts';
import { PenPattern } from '../../model/properties/enums.ts';
import type { ForeignMap, ForeignRelationship, ForeignTopic } from '../foreignMap.ts';
import { validPlace } from '../importedPlaces.ts';
import { boundaryFormats, colorOf, fontFormats, topicFormats } from './mindMasterValues.ts';
import {
  type MMMap,
  type MMStyle,
  type MMTheme,
  type MMTopic,
  readConnection,
  readImageFile,
  readTopic,
} from './model.ts';

interface TopicToRead {
  readonly source: MMTopic;
  readonly parent?: ForeignTopic;
}

export function readMindMaster({ root, theme, images, connections }: MMMap): ForeignMap {
  if (!root) throw new Error('The MindMaster document has no root');
  const files = present(images, readImageFile);
  const topics: ForeignTopic[] = [];
  // If two topics have the same id, the later one counts.
  const named = new Map<string | undefined, ForeignTopic>();
  const waiting: TopicToRead[] = [{ source: root }];
  for (let place = waiting.pop(); place; place = waiting.pop()) {
    const { source, parent } = place;
    const style = theme && styleAt(place, theme, topics[0]);
    const { image, icon = [] } = source;
    const topic: ForeignTopic = {
      parent: source.floating ? undefined : parent,
      text: source.title,
      note: source.note,
      link: source.link,
      icons: icon.map((name) => String(name).replaceAll('/', '--')),
      image: image?.image_file_id && files.find(({ id }) => id === image.image_file_id)?.filename,
      formats: style && topicFormats(style, theme?.line_color),
      font: style && fontFormats(style),
      boundary: source.boundary && boundaryFormats(source.boundary),
      position: positionOf(source),
    };
    topics.push(topic);
    if (source.id) named.set(source.id, topic);
    const below = present(source.children, readTopic).map((child) => ({ source: child, parent: topic }));
    pushReversed(waiting, below);
  }
  const relationships = present(connections, readConnection).flatMap((connection): ForeignRelationship[] => {
    const [from, to] = [named.get(connection.from_id), named.get(connection.to_id)];
    const formats = { lineColor: colorOf(connection.color), linePattern: PenPattern.solidLinePenPattern };
    return from && to ? [{ from, to, label: connection.label, formats }] : [];
  });
  return { topics, relationships, iconSet: 'mindMasterIcon', spreadsFloats: false };
}

const present = <T>(items: readonly unknown[] = [], read: (json: unknown) => T | undefined): T[] =>
  items.flatMap((item) => read(item) ?? []);

function positionOf({ pos: [x, y] = [] }: MMTopic): Point | undefined {
  return typeof x === 'number' && typeof y === 'number' ? validPlace(new Point(x, y)) : undefined;
}

/** The topic's own style, with missing colours from the theme. A topic without a style gets the theme's one for its place. */
function styleAt(
  { source, parent }: TopicToRead,
  theme: MMTheme,
  central?: ForeignTopic,
): MMStyle | undefined {
  const { root_style, root_children_style, nodes_style } = theme;
  const isMain = source.floating || parent === central;
  const usual = isMain ? root_children_style : nodes_style;
  const placed = parent ? usual : root_style;
  const { style } = source;
  if (!style || !placed) return style ?? placed;
  return {
    ...style,
    color: style.color ?? placed.color,
    backgroundColor: style.backgroundColor ?? placed.backgroundColor,
    borderColor: style.borderColor ?? placed.borderColor,
  };
}
