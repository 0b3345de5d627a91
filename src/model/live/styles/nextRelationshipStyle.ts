/** The look that the next new relationship takes: value by value, the one that the user chose last. */
import { parseBool } from '../../../foundation/geometry/numbers.ts';
import { GuidD } from '../../../foundation/guid.ts';
import { automaticValue, REMEMBERED_STYLE_DEFAULTS } from '../../properties/defaults.ts';
import { TRItemTypeEnum } from '../../properties/editEnums.ts';
import type { Field, ValuesOf } from '../../properties/fieldKinds.ts';
import { FONT_FIELDS, REMEMBERED_STYLE_FIELDS } from '../../properties/fields.ts';
import { type CellsOf, defineCells, type Property, userValues } from '../../properties/property.ts';
import { readValue } from '../../properties/valueText.ts';
import { IMapItem } from '../item.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PMapDocument } from '../map.ts';

type CellName = Exclude<keyof typeof REMEMBERED_STYLE_FIELDS, 'guid'>;

/** The cells in the order in which they are written into the record of a new relationship. */
const CELLS = Object.keys(REMEMBERED_STYLE_FIELDS).filter((name) => name !== 'guid') as CellName[];

/** Two ends and two control points stand before the look. */
const LOOK_STARTS = 4;

export interface MRelationshipStyle extends CellsOf<typeof REMEMBERED_STYLE_FIELDS> {}

/** Lives as long as the open map and is not stored with it; nothing that happens to it is recorded. */
export class MRelationshipStyle extends IMapItem {
  constructor(readonly map: PMapDocument) {
    super();
    this.guid.setValue(GuidD.create());
  }

  get guID(): GuidD {
    return this.guid.getValue();
  }

  override get itemType(): TRItemTypeEnum {
    return TRItemTypeEnum.mementoRelationStyle;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(REMEMBERED_STYLE_DEFAULTS, this, name, field);
  }

  /** Empty: for programs that ask every item for its record. */
  getDB(): ValuesOf<typeof REMEMBERED_STYLE_FIELDS> {
    return userValues(this, REMEMBERED_STYLE_FIELDS);
  }

  /**
   * Gives a new relationship this look. What is automatic stays so in the relationship: when undo or somebody else makes
   * it again, the map may have another style than at first.
   */
  setValuesIn(relationship: PRelationship): void {
    lookOf(relationship).forEach((cell, i) => {
      const value = CELLS[i] && this[CELLS[i]].getNullableValue();
      if (value !== undefined) cell.setValue(value);
    });
  }

  /** Takes over the look of a new map style, as far as the user has not chosen another. */
  polish(): void {
    for (const name of CELLS) this[name].polish();
  }

  /** A new relationship as texts for its change record: ends, control points, then each value and whether it is automatic. */
  static asValues(relationship: PRelationship): string[] {
    const { ref1, ref2, bezier } = relationship;
    const look = lookOf(relationship).flatMap((cell) => [
      String(cell.getValue()),
      String(cell.isAutomatic()),
    ]);
    return [ref1.guID, ref2.guID, String(bezier.controlPPoint1), String(bezier.controlPPoint2), ...look];
  }

  /** The look from such a list; what is missing there stays automatic. */
  static fromValues(map: PMapDocument, values: readonly string[]): MRelationshipStyle {
    const style = new MRelationshipStyle(map);
    CELLS.forEach((name, i) => {
      const cell: Property<unknown> = style[name];
      const [text, isAutomatic] = values.slice(LOOK_STARTS + 2 * i);
      const value = text === undefined ? undefined : readValue(cell.field.code, text);
      if (value !== undefined) cell.setValue(value, parseBool(isAutomatic));
    });
    return style;
  }
}

defineCells(MRelationshipStyle.prototype, REMEMBERED_STYLE_FIELDS);

const isOfFont = (name: string): name is keyof typeof FONT_FIELDS => name in FONT_FIELDS;

/** A relationship's cells in the order of `CELLS`. */
const lookOf = (relationship: PRelationship): Property<unknown>[] =>
  CELLS.map((name) => {
    const { textNode } = relationship;
    if (name === 'fontColor') return textNode.fontColor;
    return isOfFont(name) ? textNode.font[name] : relationship[name];
  });
