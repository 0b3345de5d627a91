/** A map's look. A style is made whole from its record and replaced whole; nothing in it is edited. */
import {
  BOUNDARY_STYLE_DEFAULTS,
  MAP_STYLE_DEFAULTS,
  RELATIONSHIP_STYLE_DEFAULTS,
  TOPIC_STYLE_DEFAULTS,
} from '../../properties/defaults.ts';
import { TRItemTypeEnum } from '../../properties/editEnums.ts';
import { ETopicType } from '../../properties/enums.ts';
import {
  BOUNDARY_STYLE_FIELDS,
  MAP_STYLE_FIELDS,
  RELATIONSHIP_STYLE_FIELDS,
  TOPIC_STYLE_FIELDS,
} from '../../properties/fields.ts';
import type { MapStyle } from '../../properties/styleRules.ts';
import type { DMapStyle, DTopicStyle } from '../../records/styleRecords.ts';
import { PFont } from '../items/textParts.ts';
import type { PMapDocument } from '../map.ts';
import { storedItem } from '../storedItem.ts';

export class PBoundaryStyle extends storedItem(BOUNDARY_STYLE_FIELDS, {
  itemType: TRItemTypeEnum.boundaryStyle,
  defaults: BOUNDARY_STYLE_DEFAULTS,
}) {}

export class PRelationshipStyle extends storedItem(RELATIONSHIP_STYLE_FIELDS, {
  itemType: TRItemTypeEnum.relationStyle,
  defaults: RELATIONSHIP_STYLE_DEFAULTS,
}) {}

/** The look of the topics of one kind of branch at one depth. */
export class PTopicStyle extends storedItem(TOPIC_STYLE_FIELDS, {
  itemType: TRItemTypeEnum.topicStyle,
  defaults: TOPIC_STYLE_DEFAULTS,
}) {
  readonly font: PFont;

  constructor(map: PMapDocument | null, record?: DTopicStyle) {
    super(map, record);
    this.font = new PFont(map, null, record?.font);
  }

  override getDB(): DTopicStyle {
    return { ...super.getDB(), font: this.font.getDB() };
  }
}

export class PMapStyle
  extends storedItem(MAP_STYLE_FIELDS, {
    itemType: TRItemTypeEnum.mapStyle,
    defaults: MAP_STYLE_DEFAULTS,
  })
  implements MapStyle
{
  /** In stored order. */
  readonly topicStyles: readonly PTopicStyle[];
  /** The same entries by topic type, each list sorted by level; those of an unknown type are only kept. */
  readonly dictTS: MapStyle['dictTS'];
  readonly boundaryStyle: PBoundaryStyle;
  readonly relationshipStyle: PRelationshipStyle;

  constructor(map: PMapDocument | null, record?: DMapStyle) {
    super(map, record);
    this.topicStyles = (record?.topicStyles ?? []).map((entry) => new PTopicStyle(map, entry));
    const ofType = (type: ETopicType) =>
      this.topicStyles
        .filter(({ topicType }) => topicType.getValue() === type)
        .sort((a, b) => a.level.getValue() - b.level.getValue());
    this.dictTS = {
      [ETopicType.styleTopicElement]: ofType(ETopicType.styleTopicElement),
      [ETopicType.centralElement]: ofType(ETopicType.centralElement),
      [ETopicType.topicElement]: ofType(ETopicType.topicElement),
      [ETopicType.calloutElement]: ofType(ETopicType.calloutElement),
      [ETopicType.floatingElement]: ofType(ETopicType.floatingElement),
    };
    this.boundaryStyle = new PBoundaryStyle(map, record?.boundaryStyle);
    this.relationshipStyle = new PRelationshipStyle(map, record?.relationshipStyle);
  }

  override getDB(): DMapStyle {
    return {
      ...super.getDB(),
      boundaryStyle: this.boundaryStyle.getDB(),
      relationshipStyle: this.relationshipStyle.getDB(),
      topicStyles: this.topicStyles.map((entry) => entry.getDB()),
    };
  }
}
