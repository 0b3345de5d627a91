import type { EntryPointName } from '../../shell/entryPoints/entryPoints.ts';
import type { PropertyId } from './edits.ts';
import type { FONT_FIELDS } from './fields.ts';

interface FontFormat {
  /** The kind of edit that changes it. */
  readonly edit: keyof typeof PropertyId;
  /** The entry point with which the page and native hosts change it. */
  readonly entryPoint: EntryPointName;
  /** The button or list of the page that shows and changes it. */
  readonly control: string;
  /** What a text gets when the command names no value. */
  readonly usual: string | number | boolean;
}

/**
 * What people can choose for the font of a text: a row for each, under the name of its cell. Whatever has to know all of
 * them asks this table, such as clearing the formats of a text.
 */
export const FONT_FORMATS = {
  name: {
    edit: 'property_Change_Font_font_name',
    entryPoint: 'changeFontName',
    control: 'combobox_font_name',
    usual: 'Verdana',
  },
  size: {
    edit: 'property_Change_Font_font_size',
    entryPoint: 'changeFontSize',
    control: 'combobox_font_size',
    usual: 12,
  },
  bold: {
    edit: 'property_Change_Font_font_bold',
    entryPoint: 'changeFontBold',
    control: 'font_bold',
    usual: false,
  },
  italic: {
    edit: 'property_Change_Font_font_italic',
    entryPoint: 'changeFontItalic',
    control: 'font_italic',
    usual: false,
  },
} as const satisfies Readonly<Record<string, FontFormat>>;

export type FontFormatName = keyof typeof FONT_FORMATS;

// Object.keys forgets the type.
export const FONT_FORMAT_NAMES = Object.keys(FONT_FORMATS) as readonly FontFormatName[];

/** Calls `make` for each format, and returns the results under the formats' names. */
export const byFontFormat = <T>(make: (name: FontFormatName) => T) =>
  Object.fromEntries(FONT_FORMAT_NAMES.map((name) => [name, make(name)])) as Record<FontFormatName, T>;

type OtherCell = Exclude<keyof typeof FONT_FIELDS, 'guid' | FontFormatName>;

/** Not used here, but stored for other programs. */
const CARRIED = ['underline', 'strikethrough'] as const satisfies readonly OtherCell[];

/** All cells that say how a font looks. */
export const FONT_CELLS = [...FONT_FORMAT_NAMES, ...CARRIED] as const;
