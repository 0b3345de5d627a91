/** The look that the next new relationship takes: value by value, the one that the user chose last. */
import { parseBool } from '../../../foundation/geometry/numbers.ts';
import { Guid } from '../../../foundation/guid.ts';
import { type Cell, type CellsOf, defineCells, userValues } from '../../properties/cell.ts';
import { automaticValue, REMEMBERED_STYLE_DEFAULTS } from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import type { Field, ValuesOf } from '../../properties/fieldKinds.ts';
import { FONT_FIELDS, REMEMBERED_STYLE_FIELDS } from '../../properties/fields.ts';
import { readCellValue } from '../../properties/valueText.ts';
import { MapObject } from '../item.ts';
import type { Relationship } from '../items/relationship.ts';
import type { MindMap } from '../map.ts';

type CellName = Exclude<keyof typeof REMEMBERED_STYLE_FIELDS, 'guid'>;

/** The cells in the order in which they are written into the record of a new relationship. */
const CELLS = Object.keys(REMEMBERED_STYLE_FIELDS).filter((name) => name !== 'guid') as CellName[];

/** Two ends and two control points stand before the look. */
const LOOK_STARTS = 4;

export interface NextRelationshipStyle extends CellsOf<typeof REMEMBERED_STYLE_FIELDS> {}

/** Lives as long as the open map and is not stored with it; nothing that happens to it is recorded. */
export class NextRelationshipStyle extends MapObject {
  constructor(readonly map: MindMap) {
    super();
    this.guid.setValue(Guid.create());
  }

  get id(): Guid {
    return this.guid.getValue();
  }

  override get itemType(): ItemType {
    return ItemType.mementoRelationStyle;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(REMEMBERED_STYLE_DEFAULTS, this, name, field);
  }

  /** Empty: for programs that ask every item for its record. */
  toRecord(): ValuesOf<typeof REMEMBERED_STYLE_FIELDS> {
    return userValues(this, REMEMBERED_STYLE_FIELDS);
  }

  /**
   * Gives a new relationship this look. What is automatic stays so in the relationship: when undo or somebody else makes
   * it again, the map may have another style than at first.
   */
  applyTo(relationship: Relationship): void {
    lookCellsOf(relationship).forEach((cell, i) => {
      const value = CELLS[i] && this[CELLS[i]].getUserValue();
      if (value !== undefined) cell.setValue(value);
    });
  }

  /** Takes over the look of a new map style, as far as the user has not chosen another. */
  followStyle(): void {
    for (const name of CELLS) this[name].recompute();
  }

  /** A new relationship as texts for its change record: ends, control points, then each value and whether it is automatic. */
  static toTexts(relationship: Relationship): string[] {
    const { ref1, ref2, bezier } = relationship;
    const look = lookCellsOf(relationship).flatMap((cell) => [
      String(cell.getValue()),
      String(cell.isAutomatic()),
    ]);
    return [ref1.id, ref2.id, String(bezier.controlOffset1), String(bezier.controlOffset2), ...look];
  }

  /** The look from such a list; what is missing there stays automatic. */
  static fromTexts(map: MindMap, values: readonly string[]): NextRelationshipStyle {
    const style = new NextRelationshipStyle(map);
    CELLS.forEach((name, i) => {
      const cell: Cell<unknown> = style[name];
      const [text, isAutomatic] = values.slice(LOOK_STARTS + 2 * i);
      const value = text === undefined ? undefined : readCellValue(cell.field.code, text);
      if (value !== undefined) cell.setValue(value, parseBool(isAutomatic));
    });
    return style;
  }
}

defineCells(NextRelationshipStyle.prototype, REMEMBERED_STYLE_FIELDS);

const isOfFont = (name: string): name is keyof typeof FONT_FIELDS => name in FONT_FIELDS;

/** A relationship's cells in the order of `CELLS`. */
const lookCellsOf = (relationship: Relationship): Cell<unknown>[] =>
  CELLS.map((name) => {
    const { textNode } = relationship;
    if (name === 'fontColor') return textNode.fontColor;
    return isOfFont(name) ? textNode.font[name] : relationship[name];
  });
