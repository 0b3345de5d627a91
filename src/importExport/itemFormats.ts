/** The formats that imported items can have, and the kind of edit by which each is recorded. */
import { fromWebColor } from '../foundation/colors/colors.ts';
import type { Boundary } from '../model/live/items/boundary.ts';
import type { Relationship } from '../model/live/items/relationship.ts';
import type { Font } from '../model/live/items/textParts.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import type { Cell } from '../model/properties/cell.ts';
import { EditKind } from '../model/properties/edits.ts';
import { FONT_FIELDS } from '../model/properties/fields.ts';
import { byFontFormat } from '../model/properties/fontFormats.ts';

/** What can be formatted: the map, the current items, and the font of the current topic. */
export interface Formatted {
  map: MindMap;
  topic: Topic;
  font: Font;
  relationship: Relationship;
  boundary: Boundary;
}

/** Kinds of edit, by the name of the property that they change. */
export const FORMATS = {
  map: {
    bgColor: EditKind.property_Change_Map_bgColor,
    bgImagePlacement: EditKind.property_Change_Map_bgImagePlacement,
  },
  topic: {
    shape: EditKind.property_Change_Topic_shape,
    lineColor: EditKind.property_Change_Line_lineColor,
    lineWidth: EditKind.property_Change_Line_lineWidth,
    fillColor: EditKind.property_Change_Item_fillColor,
    fontColor: EditKind.property_Change_TextNode_fontColor,
    tieWidth: EditKind.property_Change_Topic_tieWidth,
  },
  font: byFontFormat((name) => FONT_FIELDS[name].id),
  relationship: {
    lineColor: EditKind.property_Change_Line_lineColor,
    linePattern: EditKind.property_Change_Relation_linePattern,
    ref1PointShape: EditKind.property_Change_Relation_ref1PointShape,
    ref2PointShape: EditKind.property_Change_Relation_ref2PointShape,
  },
  boundary: {
    boundaryShape: EditKind.property_Change_Boundary_shape,
    lineColor: EditKind.property_Change_Line_lineColor,
    lineWidth: EditKind.property_Change_Line_lineWidth,
    linePattern: EditKind.property_Change_Line_linePattern,
    fillColor: EditKind.property_Change_Boundary_fillColor,
  },
} as const satisfies { [P in keyof Formatted]: { [Name in keyof Formatted[P]]?: number } };

type ValueOf<Item> = Item extends Cell<infer T> ? T : never;

/** Values for the properties of an item. Colours may also be web colours, such as "#f00". */
export type FormatValues<P extends keyof Formatted> = {
  readonly [Name in keyof (typeof FORMATS)[P] & keyof Formatted[P]]?: ValueOf<Formatted[P][Name]> | undefined;
};

/** Converts web colours, such as "#f00", to the form that maps use. Returns any other value unchanged. */
export function readWebColor<T>(value: T): T | string {
  if (typeof value !== 'string' || !/^#[\da-f]{3,8}$/i.test(value)) return value;
  const digits = value.length < 6 ? value.slice(1).replace(/./g, '$&$&') : value.slice(1);
  return fromWebColor(`#${digits}`);
}
