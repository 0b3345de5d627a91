/** The content of another program's map as plain data (`ForeignMap`), and how it is added to a new map (`fillMap`). */
import { type MapPoint, Point } from '../foundation/geometry/point.ts';
import type { Guid } from '../foundation/guid.ts';
import { edit, group } from '../model/live/edit.ts';
import { updateRainbowColor } from '../model/live/formats/rainbow.ts';
import { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { EditKind } from '../model/properties/edits.ts';
import { ImageType, TopicType } from '../model/properties/enums.ts';
import { checkAmount } from './amounts.ts';
import { placeTopics } from './importedPlaces.ts';
import { asNote, ImportingContext, onlyLink } from './importingContext.ts';
import type { FormatValues } from './itemFormats.ts';

export interface ForeignTopic {
  /** Undefined for floating topics and for the central topic, which is the first in the list. */
  readonly parent?: ForeignTopic | undefined;
  readonly text?: string | undefined;
  /** HTML. */
  readonly note?: string | undefined;
  /** An address, or another topic of the map. */
  link?: string | ForeignTopic | undefined;
  readonly furtherLinks?: readonly string[];
  /** The other program's names of the icons. */
  readonly icons?: readonly string[];
  /** The identifier of an uploaded PNG. */
  readonly image?: string | undefined;
  /** Colours are in the form of this editor, such as "0xff0000". */
  readonly formats?: FormatValues<'topic'> | undefined;
  readonly font?: FormatValues<'font'> | undefined;
  /** The formats of the boundary around this topic, if there is one. */
  readonly boundary?: FormatValues<'boundary'> | undefined;
  readonly isFolded?: boolean;
  /** The left top corner of a topic without a parent; by default the middle of the map. Topics with a parent get new places. */
  readonly position?: MapPoint | undefined;
}

export interface ForeignRelationship {
  readonly from: ForeignTopic;
  readonly to: ForeignTopic;
  readonly label?: string | undefined;
  readonly formats: FormatValues<'relationship'>;
}

type IconSet = 'freeMindIcon' | 'mindMasterIcon';

export interface ForeignMap {
  /** Each topic after its parent, and siblings in their order. */
  readonly topics: readonly ForeignTopic[];
  readonly relationships?: readonly ForeignRelationship[];
  readonly iconSet?: IconSet;
  /** The file has no places for its floating topics, so they have to be spread over the map. */
  readonly spreadsFloats: boolean;
}

/** Fills a new map. `begin` is called first, for settings of the whole map. */
export function fillMap(
  map: MindMap,
  foreign: ForeignMap,
  begin: (context: ImportingContext) => void = () => {},
): void {
  checkAmount(foreign.topics);
  group(map, () => {
    const context = new ImportingContext(map);
    begin(context);
    const made = makeTopics(map, foreign);
    for (const [{ link, image, boundary }, topic] of made) {
      context.with(topic).image(image, ImageType.pngImage);
      if (typeof link === 'object') context.linkToTopic(made.get(link));
      if (boundary) context.boundary(topic).format('boundary', boundary);
    }
    for (const [{ isFolded }, topic] of made) if (isFolded) context.with(topic).collapse(true);
    placeTopics(context, foreign);
    // Relationships are led around topics between their ends, so they are added when all topics have their places.
    const addRelationships = () => {
      for (const { from, to, label, formats } of foreign.relationships ?? [])
        context.relationship(made.get(from), made.get(to)).label(label).format('relationship', formats);
    };
    // In one step, since all lines of the map are led around the texts again after each step.
    group(map, addRelationships, EditKind.method_Create_Relation);
  });
}

/** Creates all topics with their contents in one step. Separate steps would take longer than everything else. */
function makeTopics(map: MindMap, { topics, iconSet }: ForeignMap): Map<ForeignTopic, Topic> {
  const made = new Map<ForeignTopic, Topic>();
  edit(map, EditKind.method_Create_MultiTopics, () => {
    for (const source of topics) {
      const { text = '', note, link, furtherLinks = [], icons = [], formats, font, position } = source;
      const parent = (source.parent && made.get(source.parent)) ?? null;
      const rootType = made.size === 0 ? TopicType.centralElement : TopicType.floatingElement;
      const topicType = parent ? TopicType.topicElement : rootType;
      const addresses = [link, ...furtherLinks].filter((each) => typeof each === 'string');
      const iconIds = iconSet ? icons.flatMap((name) => idOfIcon(map, iconSet, name) ?? []) : [];
      const topic = new Topic(
        map,
        { ...formats, topicType, text, font, link: addresses.map(onlyLink).join(';') || undefined, iconIds },
        parent,
      );
      if (note) topic.note.html.setValue(asNote(note));
      if (!parent && position) topic.box.setPosition(position);
      else if (!parent) topic.box.setCenter(new Point());
      updateRainbowColor(topic);
      made.set(source, topic);
    }
  });
  return made;
}

/** The icon's id in this editor's library. */
function idOfIcon(map: MindMap, set: IconSet, name: string): Guid | undefined {
  const icon = map.ports.library[set](name, map);
  return icon && map.mapIcons.addIcon(icon).id;
}
