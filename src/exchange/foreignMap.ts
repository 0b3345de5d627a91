/** A map of another program, first as plain data, then as topics. */
import type { MapPoint } from '../foundation/point.ts';
import { group } from '../model/live/edit.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { EImageType } from '../model/properties/enums.ts';
import { placeTopics } from './importedPlaces.ts';
import { ImportingContext } from './importingContext.ts';
import type { FormatValues } from './itemFormats.ts';

export interface ForeignTopic {
  /** The central topic, which comes first, and floating ones have none. */
  readonly parent?: ForeignTopic | undefined;
  readonly text?: string | undefined;
  /** HTML. */
  readonly note?: string | undefined;
  /** An address, or another topic of the map. */
  link?: string | ForeignTopic | undefined;
  /** By the names that the other program gives them. */
  readonly icons?: readonly string[];
  /** The identifier of an uploaded PNG. */
  readonly image?: string | undefined;
  readonly formats?: FormatValues<'topic'> | undefined;
  readonly font?: FormatValues<'font'> | undefined;
  /** Of the boundary around this topic. */
  readonly boundary?: FormatValues<'boundary'> | undefined;
  readonly isCollapsed?: boolean;
  /** The left top corner; topics with a parent are placed anew. */
  readonly position?: MapPoint | undefined;
}

export interface ForeignRelationship {
  readonly from: ForeignTopic;
  readonly to: ForeignTopic;
  readonly label?: string | undefined;
  readonly formats: FormatValues<'relationship'>;
}

export interface ForeignMap {
  /** Each after its parent, and siblings in their order. */
  readonly topics: readonly ForeignTopic[];
  readonly relationships?: readonly ForeignRelationship[];
  readonly iconSet?: 'iconFMFromName' | 'iconMMFromName';
  /** Whether nothing in the file tells where its floating topics stand. */
  readonly spreadsFloats: boolean;
}

/** New topics start near the origin. */
const START_RANGE = 8;

/** Fills a new map; `begin` takes the first steps, for what concerns the map as a whole. */
export function fillMap(
  map: PMapDocument,
  foreign: ForeignMap,
  begin: (context: ImportingContext) => void = () => {},
): void {
  group(map, () => {
    const context = new ImportingContext(map);
    context.floatRange = START_RANGE;
    begin(context);
    const made = new Map<ForeignTopic, PTopic>();
    for (const source of foreign.topics) {
      const parent = source.parent && made.get(source.parent);
      if (parent) context.subtopic(parent);
      else if (made.size === 0) context.central();
      else context.floating();
      dress(context, source, foreign.iconSet);
      if (context.topic) made.set(source, context.topic);
    }
    for (const { from, to, label, formats } of foreign.relationships ?? []) {
      context.relationship(made.get(from), made.get(to)).label(label).change('relationship', formats);
    }
    for (const [{ link, boundary }, topic] of made) {
      if (typeof link === 'object') context.with(topic).linkToTopic(made.get(link));
      if (boundary) context.boundary(topic).change('boundary', boundary);
    }
    for (const [{ isCollapsed }, topic] of made) if (isCollapsed) context.with(topic).collapse(true);
    placeTopics(map, foreign);
  });
}

function dress(context: ImportingContext, source: ForeignTopic, iconSet?: ForeignMap['iconSet']): void {
  const { text, note, link, icons = [], image, formats, font, position } = source;
  context.text(text).note(note).image(image, EImageType.pngImage);
  if (!source.parent) context.position(position);
  if (typeof link === 'string') context.link(link);
  if (formats) context.change('topic', formats);
  if (font) context.change('font', font);
  if (iconSet) for (const name of icons) context[iconSet](name);
}
