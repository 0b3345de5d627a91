/**
 * How topics and boundaries take their look from the map's style, and from each other. A rule may read other cells
 * and so compute them first; that chain always runs up the tree or to the map's style, never back down.
 */
import { multiplyAlpha } from '../../foundation/colors/colors.ts';
import { clamp } from '../../foundation/geometry/numbers.ts';
import { Guid } from '../../foundation/guid.ts';
import type { CellsOf } from './cell.ts';
import { PenWidth, type TieShape, TopicType } from './enums.ts';
import type {
  BOUNDARY_STYLE_FIELDS,
  FONT_FIELDS,
  MAP_FIELDS,
  MAP_STYLE_FIELDS,
  RELATIONSHIP_STYLE_FIELDS,
  TOPIC_FIELDS,
  TOPIC_STYLE_FIELDS,
} from './fields.ts';

/** One entry of a map style: the look of the topics of one kind of branch at one depth. */
export interface TopicStyleEntry extends CellsOf<typeof TOPIC_STYLE_FIELDS> {
  readonly font: CellsOf<typeof FONT_FIELDS>;
}

export interface StyleEntries extends CellsOf<typeof MAP_STYLE_FIELDS> {
  readonly relationshipStyle: CellsOf<typeof RELATIONSHIP_STYLE_FIELDS>;
  readonly boundaryStyle: CellsOf<typeof BOUNDARY_STYLE_FIELDS>;
  /** The entries by topic type, each list sorted by level. */
  readonly topicStylesByType: Readonly<Record<TopicType, readonly TopicStyleEntry[]>>;
}

/** What automatic values depend on beyond the map. */
export interface Surroundings {
  readonly clock: { now(): number };
  readonly iOS: boolean;
  /** Whether topics can be enriched from the web, and so ask for an interest. */
  enrichmentIsOn(): boolean;
}

export interface StyledMap extends Pick<CellsOf<typeof MAP_FIELDS>, 'hasRainbowStyle' | 'bgColor'> {
  readonly mapStyles: StyleEntries;
  readonly surroundings: Surroundings;
}

export interface StyledTopic
  extends Pick<
    CellsOf<typeof TOPIC_FIELDS>,
    'topicType' | 'styleId' | 'lineColor' | 'fillColor' | 'tieWidth'
  > {
  readonly map: StyledMap;
  /** The kind of the topic that its branch starts with, and the number of steps below that topic. */
  readonly rootType: TopicType;
  readonly depth: number;
  /** The parent, when that is a topic. */
  readonly parentTopic: StyledTopic | null;
}

/** The entry that styles a topic: the one that the user chose, else that of its kind of branch at its depth. */
export function styleEntryOf(topic: StyledTopic): TopicStyleEntry | undefined {
  const { topicStylesByType } = topic.map.mapStyles;
  const id = topic.styleId.getValue();
  if (id !== Guid.empty) {
    const chosen = topicStylesByType[TopicType.styleTopicElement].find(
      (entry) => entry.guid.getValue() === id,
    );
    if (chosen) return chosen;
  }
  const entries = topicStylesByType[topic.rootType];
  return entries[clamp(topic.depth, 0, entries.length - 1)];
}

/** Whether an entry is meant for this very depth. The deepest one is also used for all topics below. */
const isForDepthOf = (entry: TopicStyleEntry, topic: StyledTopic) => entry.level.getValue() === topic.depth;

/** Computes an automatic value from the top of the tree down. Reading it would recurse, and deep trees overflow the stack. */
function withValue(topic: StyledTopic, name: 'lineColor' | 'tieWidth'): StyledTopic {
  const waiting: StyledTopic[] = [];
  for (let above: StyledTopic | null = topic; above; above = above.parentTopic) {
    if (!above[name].isAutomatic() || above[name].isComputed()) break;
    waiting.push(above);
  }
  for (const above of waiting.reverse()) above[name].getValue();
  return topic;
}

/** A subtopic follows its parent, unless the style has a colour for its depth and nobody changed the parent's. */
export function automaticLineColor(entry: TopicStyleEntry, topic: StyledTopic): string {
  const parent = topic.parentTopic;
  if (topic.topicType.getValue() !== TopicType.topicElement || !parent) return entry.lineColor.getValue();
  const styleDecides =
    !topic.map.hasRainbowStyle.getValue() &&
    parent.lineColor.isAutomatic() &&
    isForDepthOf(entry, topic) &&
    !entry.lineColor.isAutomatic();
  return (styleDecides ? entry : withValue(parent, 'lineColor')).lineColor.getValue();
}

const ROOT_TIE_WIDTHS: Partial<Record<TopicType, PenWidth>> = {
  [TopicType.centralElement]: PenWidth.fourAndAHalfPenWidth,
  [TopicType.calloutElement]: PenWidth.oneAndAHalfPenWidth,
  [TopicType.floatingElement]: PenWidth.twoAndAQuarterPenWidth,
};

const toPenWidth = (step: number): PenWidth => clamp(step, PenWidth.halfPenWidth, PenWidth.twelvePenWidth);

/** Ties grow thinner by one step at each depth, unless the style has a width for that depth. */
export function automaticTieWidth(entry: TopicStyleEntry, topic: StyledTopic): PenWidth {
  const rootWidth = ROOT_TIE_WIDTHS[topic.topicType.getValue()];
  if (rootWidth !== undefined) return entry.tieWidth.getUserValue() ?? rootWidth;
  const parent = topic.parentTopic;
  if (!parent) return PenWidth.twoAndAQuarterPenWidth;
  const styleDecides =
    parent.tieWidth.isAutomatic() && isForDepthOf(entry, topic) && !entry.tieWidth.isAutomatic();
  return toPenWidth(
    styleDecides ? entry.tieWidth.getValue() : withValue(parent, 'tieWidth').tieWidth.getValue() - 1,
  );
}

/** On a rainbow map, floating topics have ties like the central one. */
export function automaticTieShape(entry: TopicStyleEntry, topic: StyledTopic): TieShape {
  const likeCentral =
    topic.topicType.getValue() === TopicType.floatingElement && topic.map.hasRainbowStyle.getValue();
  const central = topic.map.mapStyles.topicStylesByType[TopicType.centralElement][0];
  return ((likeCentral && central) || entry).tieShape.getValue();
}

/** An entry that names a picture as its shape has a thinner outline. */
export function automaticLineWidth(entry: TopicStyleEntry): PenWidth {
  const hasPicture = (entry.shapeId.getUserValue() ?? Guid.empty) !== Guid.empty;
  return hasPicture ? toPenWidth(entry.lineWidth.getValue() - 2) : entry.lineWidth.getValue();
}

const ROLE_TEXTS: Partial<Record<TopicType, string>> = {
  [TopicType.centralElement]: 'Central Topic',
  [TopicType.floatingElement]: 'Floating Topic',
  [TopicType.calloutElement]: 'Callout',
};

/** What a new topic is called by its place in the map. */
export function textByStyle(topic: StyledTopic): string {
  const type = topic.topicType.getValue();
  const isMain =
    type === TopicType.topicElement && topic.parentTopic?.topicType.getValue() === TopicType.centralElement;
  return ROLE_TEXTS[type] ?? (isMain ? 'Main Topic' : 'Topic');
}

export function automaticText(entry: TopicStyleEntry, topic: StyledTopic): string {
  const type = topic.topicType.getValue();
  const startsBranch = type === TopicType.centralElement || type === TopicType.floatingElement;
  if (startsBranch && topic.map.surroundings.enrichmentIsOn()) return 'Type Your Interest Here';
  return entry.text.getUserValue() ?? textByStyle(topic);
}

export interface StyledBoundary {
  readonly map: StyledMap;
  /** The topics that the boundary encloses; it follows the first one's colours. */
  readonly enclosed: readonly StyledTopic[];
}

export function automaticBoundaryLineColor(boundary: StyledBoundary): string {
  const style = boundary.map.mapStyles.boundaryStyle.lineColor;
  return (style.isAutomatic() && boundary.enclosed[0]?.lineColor.getValue()) || style.getValue();
}

export function automaticBoundaryFill(boundary: StyledBoundary): string {
  const style = boundary.map.mapStyles.boundaryStyle.fillColor;
  const first = boundary.enclosed[0];
  if (!first || !style.isAutomatic()) return style.getValue();
  return multiplyAlpha(first.fillColor.getValue(), 0.3);
}
