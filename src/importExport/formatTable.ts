/** The files that the editor reads and writes: menus, "Open" and hints follow from these tables. */
import type { MindMap } from '../model/live/map.ts';
import { ImportType } from '../model/properties/foreignEnums.ts';
import type { IconName } from '../ui/pictures/pageIcons.ts';

/** Fills a new, empty map. */
export type FillMap = (map: MindMap) => void;

export interface Importer {
  /** Reads a whole file, and throws when it cannot: then nothing has happened to any map. */
  read(text: string): FillMap;
  /** Reads a stored file that the hosting service has parsed already. Without this method, the reply's `xml` is read as a file. */
  readReply?(reply: object): FillMap;
}

export interface TextExporter {
  readonly mediaType: string;
  write(map: MindMap): string;
  /** Tells what the file lacks of this map, since its format has no place for it. */
  leftOut(map: MindMap): string | undefined;
}

export interface FileFormat {
  readonly name: string;
  /** Of its files, with the dot. */
  readonly ending: string;
  /** Of its rows in the menus, after "import" or "export". */
  readonly id: string;
  /** By default that of mind maps. */
  readonly icon?: IconName;
  /** How its files begin, in XML with the first element. Without it, their ending tells the format. */
  readonly begins?: RegExp;
  readonly stored?: ImportType;
  readonly isOnlyRead?: true;
}

/** By the type that the page and hosts use for a format. The export menu has this order, the import menu the opposite one. */
export const FORMATS = {
  map: { name: 'Whole map', ending: '.ovmx', id: 'Map', icon: 'icon_save' },
  html_minimal: { name: 'Interactive', ending: '.html', id: 'Html', icon: 'exportHtml' },
  html_free: { name: 'Editable page', ending: '.html', id: 'FreeHtml', icon: 'exportHtml' },
  mind: {
    name: 'MindMaster',
    ending: '.json',
    id: 'Mind',
    begins: /^\{/,
    stored: ImportType.mindMaster,
    isOnlyRead: true,
  },
  free: { name: 'FreeMind', ending: '.mm', id: 'Free', begins: /^<map\b/, stored: ImportType.freeMind },
  opml: {
    name: 'Outline',
    ending: '.opml',
    id: 'OPML',
    icon: 'exportOPML',
    begins: /^<opml\b/,
    stored: ImportType.OPML,
  },
  image: { name: 'Image', ending: '.png', id: 'Image', icon: 'exportImage' },
  txt: { name: 'Text', ending: '.txt', id: 'Txt', icon: 'exportTxt', stored: ImportType.txt },
} as const satisfies Readonly<Record<string, FileFormat>>;

/** What reads and writes the files of other programs. It loads when the page is idle, or when it is needed. */
const CODE: Readonly<Record<string, () => Promise<Importer | (Importer & TextExporter)>>> = {
  mind: async () => (await import('./mindMaster/mindMaster.ts')).mindMaster,
  free: async () => (await import('./freeMind/freeMind.ts')).freeMind,
  opml: async () => (await import('./opml/opml.ts')).opml,
  txt: async () => (await import('./outlines/textFiles.ts')).textFiles,
};

const rows = Object.entries<FileFormat>(FORMATS).map(([type, row]) => ({ type, ...row, load: CODE[type] }));
export const EXPORTED = rows.filter(({ isOnlyRead }) => !isOnlyRead);
export const IMPORTED = rows.flatMap(({ load, ...row }) => (load ? { ...row, load } : [])).reverse();

export const hasEnding = (fileName: string, { ending }: FileFormat): boolean =>
  fileName.toLowerCase().endsWith(ending);
