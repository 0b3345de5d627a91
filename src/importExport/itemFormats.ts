/** The formats that imported items can have, and the kind of edit by which each is recorded. */
import { OVColor } from '../foundation/colours/colors.ts';
import type { PBoundary } from '../model/live/items/boundary.ts';
import type { PRelationship } from '../model/live/items/relationship.ts';
import type { PFont } from '../model/live/items/textParts.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { TRMainNameEnum as Kind } from '../model/properties/edits.ts';
import { FONT_FIELDS } from '../model/properties/fields.ts';
import { byFontFormat } from '../model/properties/fontFormats.ts';
import type { Property } from '../model/properties/property.ts';

/** What can be formatted: the map, the current items, and the font of the current topic. */
export interface Formatted {
  map: PMapDocument;
  topic: PTopic;
  font: PFont;
  relationship: PRelationship;
  boundary: PBoundary;
}

/** Kinds of edit, by the name of the property that they change. */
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

/** Values for the properties of an item. Colours may also be web colours, such as "#f00". */
export type FormatValues<P extends keyof Formatted> = {
  readonly [Cell in keyof (typeof FORMATS)[P] & keyof Formatted[P]]?: ValueOf<Formatted[P][Cell]> | undefined;
};

/** Converts web colours, such as "#f00", to the form that maps use. Returns any other value unchanged. */
export function readWebColor<T>(value: T): T | string {
  if (typeof value !== 'string' || !/^#[\da-f]{3,8}$/i.test(value)) return value;
  const digits = value.length < 6 ? value.slice(1).replace(/./g, '$&$&') : value.slice(1);
  return OVColor.convertWebColorToOVColor(`#${digits}`);
}
