/** The formats that other programs give their items, and under which kind of edit each is recorded. */
import { OVColor } from '../foundation/colors.ts';
import type { PBoundary } from '../model/live/items/boundary.ts';
import type { PRelationship } from '../model/live/items/relationship.ts';
import type { PFont } from '../model/live/items/textParts.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { TRMainNameEnum as Kind } from '../model/properties/edits.ts';
import { FONT_FIELDS } from '../model/properties/fields.ts';
import { byFontFormat } from '../model/properties/fontFormats.ts';
import type { Property } from '../model/properties/property.ts';

/** What has formats: the map, the items at hand, and the font of the topic. */
export interface Formatted {
  map: PMapDocument;
  topic: PTopic;
  font: PFont;
  relationship: PRelationship;
  boundary: PBoundary;
}

/** By the name of the cell that takes the value. */
export const FORMATS = {
  map: {
    bgColor: Kind.property_Change_Map_bgColor,
    bgImagePlacement: Kind.property_Change_Map_bgImagePlacement,
  },
  topic: {
    shape: Kind.property_Change_Topic_shape,
    lineColor: Kind.property_Change_Line_lineColor,
    lineWidth: Kind.property_Change_Line_lineWidth,
    fillColor: Kind.property_Change_Item_fillColor,
    fontColor: Kind.property_Change_TextNode_fontColor,
    tieWidth: Kind.property_Change_Topic_tieWidth,
  },
  font: byFontFormat((name) => FONT_FIELDS[name].id),
  relationship: {
    lineColor: Kind.property_Change_Line_lineColor,
    linePattern: Kind.property_Change_Relation_linePattern,
    ref1PointShape: Kind.property_Change_Relation_ref1PointShape,
    ref2PointShape: Kind.property_Change_Relation_ref2PointShape,
  },
  boundary: {
    boundaryShape: Kind.property_Change_Boundary_shape,
    lineColor: Kind.property_Change_Line_lineColor,
    lineWidth: Kind.property_Change_Line_lineWidth,
    linePattern: Kind.property_Change_Line_linePattern,
    fillColor: Kind.property_Change_Boundary_fillColor,
  },
} as const satisfies { [P in keyof Formatted]: { [Cell in keyof Formatted[P]]?: number } };

type ValueOf<Cell> = Cell extends Property<infer T> ? T : never;

/** Values for the cells of an item; colours may come as they are written in web pages. */
export type FormatValues<P extends keyof Formatted> = {
  readonly [Cell in keyof (typeof FORMATS)[P] & keyof Formatted[P]]?: ValueOf<Formatted[P][Cell]> | undefined;
};

/** "#f00" and "#ff0000" as the map holds them; all else stays as it is. */
export function readWebColor<T>(value: T): T | string {
  if (typeof value !== 'string' || !/^#[\da-f]{3,8}$/i.test(value)) return value;
  const digits = value.length < 6 ? value.slice(1).replace(/./g, '$&$&') : value.slice(1);
  return OVColor.convertWebColorToOVColor(`#${digits}`);
}
