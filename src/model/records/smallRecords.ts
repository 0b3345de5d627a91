/** What belongs to a topic or a map: fonts, notes, custom properties and attachments. */
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { ATTACHMENT_FIELDS, CUSTOM_PROPERTY_FIELDS, FONT_FIELDS, NOTE_FIELDS } from '../properties/fields.ts';
import { child, membersOf } from './members.ts';
import { schemaOf } from './schema.ts';

export interface FontRecord extends ValuesOf<typeof FONT_FIELDS> {}

export const fontSchema = schemaOf<FontRecord>('font', membersOf(FONT_FIELDS));

/** The stored HTML refers to pictures by their identifiers. */
export interface NoteRecord extends ValuesOf<typeof NOTE_FIELDS> {
  font?: FontRecord | undefined;
}

export const noteSchema = schemaOf<NoteRecord>('note', {
  ...membersOf(NOTE_FIELDS),
  font: child(fontSchema),
});

/** Old notes are plain `text`, which counts as HTML. */
export function htmlOfNote(note: NoteRecord): string | undefined {
  return note.html ?? note.text;
}

/** Its `data` is the Base64 form of the value's text. */
export interface CustomPropertyRecord extends ValuesOf<typeof CUSTOM_PROPERTY_FIELDS> {}

export const customPropertySchema = schemaOf<CustomPropertyRecord>(
  'customProperty',
  membersOf(CUSTOM_PROPERTY_FIELDS),
);

export interface AttachmentRecord extends ValuesOf<typeof ATTACHMENT_FIELDS> {}

export const attachmentSchema = schemaOf<AttachmentRecord>('attachment', membersOf(ATTACHMENT_FIELDS));
