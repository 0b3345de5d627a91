/** A map of another program, first as plain data, then as topics. */
import type { MapPoint } from '../foundation/point.ts';
import { mayBeChangeLineColorByRainbow } from '../model/live/commands/rainbow.ts';
import { edit, group } from '../model/live/edit.ts';
import { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { TRMainNameEnum } from '../model/properties/edits.ts';
import { EImageType, ETopicType } from '../model/properties/enums.ts';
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
  /** Colours as maps hold them. */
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

/** Fills a new map; `begin` takes the first steps, for what concerns the map as a whole. */
export function fillMap(
  map: PMapDocument,
  foreign: ForeignMap,
  begin: (context: ImportingContext) => void = () => {},
): void {
  group(map, () => {
    const context = new ImportingContext(map);
    begin(context);
    const made = makeTopics(map, foreign.topics);
    for (const [source, topic] of made) dress(context.with(topic), source, foreign.iconSet);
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

/** All in one step, with their looks: a step for each of these would take longer than all the rest. */
function makeTopics(map: PMapDocument, sources: readonly ForeignTopic[]): Map<ForeignTopic, PTopic> {
  const made = new Map<ForeignTopic, PTopic>();
  edit(map, TRMainNameEnum.method_Create_MultiTopics, () => {
    for (const source of sources) {
      const { text = '', formats, font, position } = source;
      const parent = (source.parent && made.get(source.parent)) ?? null;
      const rootType = made.size === 0 ? ETopicType.centralElement : ETopicType.floatingElement;
      const topicType = parent ? ETopicType.topicElement : rootType;
      const topic = new PTopic(map, { ...formats, topicType, text, font }, parent);
      if (!parent && position) topic.box.setPosition(position);
      mayBeChangeLineColorByRainbow(topic);
      made.set(source, topic);
    }
  });
  return made;
}

function dress(context: ImportingContext, source: ForeignTopic, iconSet?: ForeignMap['iconSet']): void {
  const { note, link, icons = [], image } = source;
  context.note(note).image(image, EImageType.pngImage);
  if (typeof link === 'string') context.link(link);
  if (iconSet) for (const name of icons) context[iconSet](name);
}
