/** Fonts, notes and labels. Their changes are recorded, and reported to listeners, as changes of the item they belong to. */
import { Guid } from '../../../foundation/guid.ts';
import type { Cell } from '../../properties/cell.ts';
import { FONT_DEFAULTS, TEXT_NODE_DEFAULTS } from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import { PropertyId } from '../../properties/edits.ts';
import type { ValueType } from '../../properties/fieldKinds.ts';
import { FONT_FIELDS, NOTE_FIELDS, TEXT_NODE_FIELDS } from '../../properties/fields.ts';
import { FONT_CELLS, FONT_FORMAT_NAMES } from '../../properties/fontFormats.ts';
import type { TextNodeRecord } from '../../records/lineRecords.ts';
import { type FontRecord, htmlOfNote, type NoteRecord } from '../../records/smallRecords.ts';
import type { MapObject } from '../item.ts';
import type { MindMap } from '../map.ts';
import { noteOnLoad, noteOnSave } from '../pictures/notePictures.ts';
import { storedItem } from '../storedItem.ts';

const { property_Change_Relation_Text, property_Change_Topic_Text, property_Change_Topic_note_html } =
  PropertyId;

/** The font properties that change the size of the text. */
export const CHANGES_TEXT_SIZE: ReadonlySet<number> = new Set(
  FONT_FORMAT_NAMES.map((name) => FONT_FIELDS[name].id),
);

/** The font of a topic or a label; those of style entries and notes belong to no item. */
export class Font extends storedItem(FONT_FIELDS, {
  itemType: ItemType.font,
  defaults: FONT_DEFAULTS,
}) {
  constructor(map: MindMap | null, recordOwner: MapObject | null, record?: FontRecord) {
    super(map, record);
    this.recordOwner = recordOwner;
  }

  isAutomatic(): boolean {
    return FONT_CELLS.every((name) => this[name].isAutomatic());
  }

  followStyle(): void {
    for (const name of FONT_CELLS) this[name].recompute();
  }

  override propertyChanged(name: string, id: number, code: ValueType): void {
    if (CHANGES_TEXT_SIZE.has(id)) this.recordOwner?.propertyChanged(name, id, code);
  }
}

interface FormattedText {
  readonly fontColor: Cell<string>;
  readonly font: Font;
}

/** The user resets the look of a text to that of the map's style. */
export function clearTextFormats({ fontColor, font }: FormattedText): void {
  fontColor.editToAutomatic();
  for (const name of FONT_FORMAT_NAMES) font[name].editToAutomatic();
}

/** The rich text that a topic carries along. An empty one counts as no note. */
export class Note extends storedItem(NOTE_FIELDS, { itemType: ItemType.note }) {
  /** Not used here, but stored for other programs. */
  readonly #font: FontRecord;

  constructor(
    override readonly map: MindMap,
    recordOwner: MapObject,
    record?: NoteRecord,
  ) {
    const html = record && htmlOfNote(record);
    super(map, record && { guid: record.guid, html: html && noteOnLoad(map, html) });
    this.recordOwner = recordOwner;
    this.#font = record?.font ?? { guid: Guid.create() };
  }

  override propertyChanged(name: string, id: number, code: ValueType): void {
    if (id === property_Change_Topic_note_html) this.recordOwner?.propertyChanged(name, id, code);
  }

  override toRecord(): NoteRecord {
    const { html, ...others } = super.toRecord();
    return { ...others, html: html && noteOnSave(this.map, html), font: this.#font };
  }
}

/** A relationship's label. */
export class TextNode extends storedItem(TEXT_NODE_FIELDS, {
  itemType: ItemType.textNode,
  defaults: TEXT_NODE_DEFAULTS,
}) {
  readonly font: Font;

  /** `isLabel` is false for the text of a topic, which other programs keep in a `TextNode` too. */
  constructor(map: MindMap | null, recordOwner: MapObject, record?: TextNodeRecord, isLabel = true) {
    super(map, record);
    if (!isLabel) Object.assign(this.text, { field: { ...this.text.field, id: property_Change_Topic_Text } });
    this.font = new Font(map, null, record?.font);
    this.recordOwner = recordOwner;
  }

  override get recordOwner(): MapObject | null {
    return super.recordOwner;
  }

  /** The font always has the same owner as the text. */
  override set recordOwner(item: MapObject | null) {
    super.recordOwner = item;
    this.font.recordOwner = item;
  }

  isFormatAutomatic(): boolean {
    return this.fontColor.isAutomatic() && this.font.isAutomatic();
  }

  isAutomatic(): boolean {
    return this.text.isAutomatic() && this.isFormatAutomatic();
  }

  override propertyChanged(name: string, id: number, code: ValueType): void {
    if (id === property_Change_Relation_Text || id === property_Change_Topic_Text)
      this.recordOwner?.propertyChanged(name, id, code);
  }

  override toRecord(): TextNodeRecord {
    return { ...super.toRecord(), font: this.font.toRecord() };
  }
}
