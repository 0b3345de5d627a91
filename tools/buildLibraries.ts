/** The built-in libraries as XML documents, for other programs that read maps of this editor. */
import { mkdir, writeFile } from 'node:fs/promises';
import { STYLE_LIBRARY_FIELDS } from '../src/model/properties/fields.ts';
import { pictureLibraries } from '../src/model/properties/library/libraries.ts';
import { styleLibrary } from '../src/model/properties/styles/builtInStyles.ts';
import { listOf, membersOf } from '../src/model/records/members.ts';
import { iconLibrarySchema, imageLibrarySchema } from '../src/model/records/pictureRecords.ts';
import { fromJson, type Schema, schemaOf, toXml, toXmlText } from '../src/model/records/schema.ts';
import { mapStyleSchema, type StyleLibraryRecord } from '../src/model/records/styleRecords.ts';
import { documentText } from '../src/model/records/xml.ts';

/** Each style is an element `mapStyle` here. Maps call their only one `mapStyles`. */
const styleDocument = schemaOf<StyleLibraryRecord>('styleLibrary', {
  ...membersOf(STYLE_LIBRARY_FIELDS),
  mapStyles: listOf({ ...mapStyleSchema, element: 'mapStyle' }),
});

/**
 * Attributes of topic styles that only this document has, for other programs. `tieType` is the shape of the tie: 0 stands for
 * curved, and no built-in style has another. What the three before it mean is not known here, so they have 0, the usual default.
 */
const ONLY_HERE =
  'html="" textAndImageOrientation="0" textAndImageAlignment="0" textAdjustment="0" tieType="0"';

const stylesText = (): string =>
  toXmlText(styleDocument, fromJson(styleDocument, styleLibrary())).replaceAll(
    '<ovm:topicStyle ',
    `$&${ONLY_HERE} `,
  );

/** Without the prefix that the elements of maps have, and with identifiers in capitals. */
function picturesText<T>(schema: Schema<T>, library: unknown): string {
  const text = documentText(() => toXml(schema, fromJson(schema, library)));
  return `\uFEFF${text}`
    .replace(/(<\/?)ovm:/g, '$1')
    .replace(/ markerGuiD="[^"]*" markerName=""/g, '')
    .replace(/(?<=\bguid="|<itemId>)[\da-f-]{36}/g, (id) => id.toUpperCase());
}

export function libraryDocuments(): Record<string, string> {
  const pictures = pictureLibraries();
  return {
    GlobalStyleLibrary: stylesText(),
    GlobalIconsLibrary: picturesText(iconLibrarySchema, pictures.ovglobal_IconsLibrary),
    GlobalIconsMMLibrary: picturesText(iconLibrarySchema, pictures.ovglobal_IconsMMLibrary),
    GlobalIconsFMLibrary: picturesText(iconLibrarySchema, pictures.ovglobal_IconsFMLibrary),
    GlobalImagesLibrary: picturesText(imageLibrarySchema, pictures.ovglobal_ImagesLibrary),
    GlobalBackgroundImagesLibrary: picturesText(
      imageLibrarySchema,
      pictures.ovglobal_BackgroundImagesLibrary,
    ),
  };
}

export async function buildLibraries(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (const [name, text] of Object.entries(libraryDocuments()))
    await writeFile(`${folder}/${name}.xml`, text);
}
