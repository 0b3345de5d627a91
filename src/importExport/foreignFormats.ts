/** The file formats of other programs that the editor reads and writes. Loads when the page is idle, or when one is needed. */

import type { MindMap } from '../model/live/map.ts';
import { freeMind } from './freeMind/freeMind.ts';
import { mindMaster } from './mindMaster/mindMaster.ts';
import { opml } from './opml/opml.ts';

/** Fills a new, empty map. */
export type FillMap = (map: MindMap) => void;

export interface Importer {
  /** Reads a whole file, and throws when it cannot: then nothing has happened to any map. */
  read(text: string): FillMap;
  /** Reads a stored file that the hosting service has parsed already. Without this method, the reply's `xml` is read as a file. */
  readReply?(reply: object): FillMap;
}

export interface TextExporter {
  /** The extension of the downloaded file, with its dot. */
  readonly ending: string;
  readonly mediaType: string;
  write(map: MindMap): string;
}

/** By the type that the page and hosts use for a format. */
export const importers = { opml, mind: mindMaster, free: freeMind } satisfies Record<
  Lowercase<string>,
  Importer
>;
export const exporters = { opml, free: freeMind } satisfies Record<Lowercase<string>, TextExporter>;
