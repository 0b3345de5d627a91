/** A map's look. A style is made whole from its record and replaced whole; nothing in it is edited. */
import {
  BOUNDARY_STYLE_DEFAULTS,
  MAP_STYLE_DEFAULTS,
  RELATIONSHIP_STYLE_DEFAULTS,
  TOPIC_STYLE_DEFAULTS,
} from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import { TopicType } from '../../properties/enums.ts';
import {
  BOUNDARY_STYLE_FIELDS,
  MAP_STYLE_FIELDS,
  RELATIONSHIP_STYLE_FIELDS,
  TOPIC_STYLE_FIELDS,
} from '../../properties/fields.ts';
import type { StyleEntries } from '../../properties/styleRules.ts';
import type { MapStyleRecord, TopicStyleRecord } from '../../records/styleRecords.ts';
import { Font } from '../items/textParts.ts';
import type { MindMap } from '../map.ts';
import { storedItem } from '../storedItem.ts';

/**
 * The body is empty because the field table describes all there is to store; styles with nested
 * parts add their own constructor and `toRecord`.
 */
class BoundaryStyle extends storedItem(BOUNDARY_STYLE_FIELDS, {
  itemType: ItemType.boundaryStyle,
  defaults: BOUNDARY_STYLE_DEFAULTS,
}) {}

class RelationshipStyle extends storedItem(RELATIONSHIP_STYLE_FIELDS, {
  itemType: ItemType.relationStyle,
  defaults: RELATIONSHIP_STYLE_DEFAULTS,
}) {}

/** The look of the topics of one kind of branch at one depth. */
class TopicStyle extends storedItem(TOPIC_STYLE_FIELDS, {
  itemType: ItemType.topicStyle,
  defaults: TOPIC_STYLE_DEFAULTS,
}) {
  /**
   * A nested part rather than a plain field, so the constructor builds it and `toRecord` writes
   * it.
   */
  readonly font: Font;

  constructor(map: MindMap | null, record?: TopicStyleRecord) {
    super(map, record);
    this.font = new Font(map, null, record?.font);
  }

  /**
   * The font comes after the spread, so that its own record wins over anything the base may have
   * put under that name.
   */
  override toRecord(): TopicStyleRecord {
    return { ...super.toRecord(), font: this.font.toRecord() };
  }
}

export class MapStyle
  extends storedItem(MAP_STYLE_FIELDS, {
    itemType: ItemType.mapStyle,
    defaults: MAP_STYLE_DEFAULTS,
  })
  implements StyleEntries
{
  /** In stored order. */
  readonly topicStyles: readonly TopicStyle[];
  /** The entries of `topicStyles` by topic type, each list sorted by level; those of an unknown type are only kept. */
  readonly topicStylesByType: StyleEntries['topicStylesByType'];
  readonly boundaryStyle: BoundaryStyle;
  readonly relationshipStyle: RelationshipStyle;

  /**
   * Without a record, or with parts of it absent, the style is still complete: no topic entries,
   * and boundary and relationship styles made of defaults.
   */
  constructor(map: MindMap | null, record?: MapStyleRecord) {
    super(map, record);
    // Must be filled before the lists by type, which are picked from it.
    this.topicStyles = (record?.topicStyles ?? []).map((entry) => new TopicStyle(map, entry));
    // `filter` makes a new array, so sorting it leaves `topicStyles` in stored order. The sort is
    // stable: levels 3, 1, 0, 1 become 0, 1, 1, 3, with the two at level 1 in the order they were
    // stored. The type is read through its cell, so an entry that stores none is grouped by its
    // automatic value.
    const ofType = (type: TopicType) =>
      this.topicStyles
        .filter(({ topicType }) => topicType.getValue() === type)
        .sort((a, b) => a.level.getValue() - b.level.getValue());
    // A type without entries gets an empty list. The lists share their entries with `topicStyles`
    // and are made only once, so a later change of an entry's type or level would not regroup it.
    this.topicStylesByType = {
      [TopicType.styleTopicElement]: ofType(TopicType.styleTopicElement),
      [TopicType.centralElement]: ofType(TopicType.centralElement),
      [TopicType.topicElement]: ofType(TopicType.topicElement),
      [TopicType.calloutElement]: ofType(TopicType.calloutElement),
      [TopicType.floatingElement]: ofType(TopicType.floatingElement),
    };
    this.boundaryStyle = new BoundaryStyle(map, record?.boundaryStyle);
    this.relationshipStyle = new RelationshipStyle(map, record?.relationshipStyle);
  }

  /**
   * Writes from `topicStyles` and not from the lists by type, which would lose both the stored
   * order and the entries of unknown type.
   */
  override toRecord(): MapStyleRecord {
    return {
      ...super.toRecord(),
      boundaryStyle: this.boundaryStyle.toRecord(),
      relationshipStyle: this.relationshipStyle.toRecord(),
      topicStyles: this.topicStyles.map((entry) => entry.toRecord()),
    };
  }
}
