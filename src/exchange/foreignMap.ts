/** A map of another program, first as plain data, then as topics. */
import type { GuidD } from '../foundation/guid.ts';
import { type MapPoint, Point } from '../foundation/point.ts';
import { mayBeChangeLineColorByRainbow } from '../model/live/commands/rainbow.ts';
import { edit, group } from '../model/live/edit.ts';
import { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { TRMainNameEnum } from '../model/properties/edits.ts';
import { EImageType, ETopicType } from '../model/properties/enums.ts';
import { checkAmount } from './amounts.ts';
import { placeTopics } from './importedPlaces.ts';
import { asNote, ImportingContext, onlyLink } from './importingContext.ts';
import type { FormatValues } from './itemFormats.ts';

export interface ForeignTopic {
  /** The central topic, which comes first, and floating ones have none. */
  readonly parent?: ForeignTopic | undefined;
  readonly text?: string | undefined;
  /** HTML. */
  readonly note?: string | undefined;
  /** An address, or another topic of the map. */
  link?: string | ForeignTopic | undefined;
  readonly furtherLinks?: readonly string[];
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
  /** The left top corner; without it the topic stands in the middle of the map. Topics with a parent are placed anew. */
  readonly position?: MapPoint | undefined;
}

export interface ForeignRelationship {
  readonly from: ForeignTopic;
  readonly to: ForeignTopic;
  readonly label?: string | undefined;
  readonly formats: FormatValues<'relationship'>;
}

type IconSet = 'iconFMFromName' | 'iconMMFromName';

export interface ForeignMap {
  /** Each after its parent, and siblings in their order. */
  readonly topics: readonly ForeignTopic[];
  readonly relationships?: readonly ForeignRelationship[];
  readonly iconSet?: IconSet;
  /** Whether nothing in the file tells where its floating topics stand. */
  readonly spreadsFloats: boolean;
}

/** Fills a new map; `begin` takes the first steps, for what concerns the map as a whole. */
export function fillMap(
  map: PMapDocument,
  foreign: ForeignMap,
  begin: (context: ImportingContext) => void = () => {},
): void {
  checkAmount(foreign.topics);
  group(map, () => {
    const context = new ImportingContext(map);
    begin(context);
    const made = makeTopics(map, foreign);
    for (const [{ link, image, boundary }, topic] of made) {
      context.with(topic).image(image, EImageType.pngImage);
      if (typeof link === 'object') context.linkToTopic(made.get(link));
      if (boundary) context.boundary(topic).format('boundary', boundary);
    }
    for (const [{ isCollapsed }, topic] of made) if (isCollapsed) context.with(topic).collapse(true);
    placeTopics(context, foreign);
    // Their ways depend on what stands between their ends, which is everything as long as all topics are in one place.
    const addRelationships = () => {
      for (const { from, to, label, formats } of foreign.relationships ?? [])
        context.relationship(made.get(from), made.get(to)).label(label).format('relationship', formats);
    };
    // All in one step: after each, every line of the map is led around the texts anew.
    group(map, addRelationships, TRMainNameEnum.method_Create_Relation);
  });
}

/** All in one step, with all that they carry: a step for each of these would take longer than all the rest. */
function makeTopics(map: PMapDocument, { topics, iconSet }: ForeignMap): Map<ForeignTopic, PTopic> {
  const made = new Map<ForeignTopic, PTopic>();
  edit(map, TRMainNameEnum.method_Create_MultiTopics, () => {
    for (const source of topics) {
      const { text = '', note, link, furtherLinks = [], icons = [], formats, font, position } = source;
      const parent = (source.parent && made.get(source.parent)) ?? null;
      const rootType = made.size === 0 ? ETopicType.centralElement : ETopicType.floatingElement;
      const topicType = parent ? ETopicType.topicElement : rootType;
      const addresses = [link, ...furtherLinks].filter((each) => typeof each === 'string');
      const iconIds = iconSet ? icons.flatMap((name) => idOfIcon(map, iconSet, name) ?? []) : [];
      const topic = new PTopic(
        map,
        { ...formats, topicType, text, font, link: addresses.map(onlyLink).join(';') || undefined, iconIds },
        parent,
      );
      if (note) topic.note.html.setValue(asNote(note));
      if (!parent && position) topic.box.setPosition(position);
      else if (!parent) topic.box.setCenter(new Point());
      mayBeChangeLineColorByRainbow(topic);
      made.set(source, topic);
    }
  });
  return made;
}

/** As the map's own library knows the icon. */
function idOfIcon(map: PMapDocument, set: IconSet, name: string): GuidD | undefined {
  const icon = map.ports.library[set](name, map);
  return icon && map.mapIcons.addIcon(icon).guID;
}
