/** Files of other programs become the open map. One that cannot be read changes nothing, and the user is told. */

import { type FillMap, type ImportType, importers } from '../../exchange/foreignFormats.ts';
import { makeRoomOnce } from '../../model/live/edit.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { MapPorts } from '../../model/live/ports.ts';
import { newMap } from '../../model/live/storage/loadMap.ts';
import type { PageHooks } from '../../page/hooks.ts';
import type { MainController } from './mainController.ts';
import type { PageWindow } from './navigator.ts';

const NOT_READ = ['Sorry, but this file cannot be read.', 'Your map is unchanged.'];

/** The numbers by which the service names the format of a stored file. */
const STORED_TYPES: Readonly<Record<number, ImportType>> = { 1: 'mind', 2: 'opml', 3: 'free', 7: 'txt' };

export const isForeign = (type: unknown): type is number => typeof type === 'number' && type in STORED_TYPES;

export interface ImportingParts {
  readonly controller: MainController;
  readonly ports: MapPorts;
  readonly frontEnd: Pick<PageHooks, 'onProgressFinishing' | 'showConstraintWarning'>;
  readonly page: Pick<PageWindow, 'document'>;
  /** Those of the editor unless a test brings others. */
  readonly importers?: Partial<typeof importers>;
}

export class Importing {
  constructor(private readonly parts: ImportingParts) {}

  clientImportMap(type = '', name = '', data = ''): void {
    const importer = Object.entries(this.#importers).find(([word]) => word === type)?.[1];
    const map = this.#read(name, () => importer?.read(data));
    if (map) {
      this.parts.controller.openDocument(() => map, { mapInstanceId: map.guID });
      this.parts.page.document.title = name;
    }
    this.#finish(map);
  }

  /** A file as the service has stored it; it stays the same document there. Answers whether it became the open map. */
  webImportMap(type: number, name: string, reply: object): boolean {
    const importer = this.#importers[STORED_TYPES[type] ?? 'txt'];
    const text = String(Reflect.get(reply, 'xml') ?? '');
    const map = this.#read(name, () => importer?.readReply?.(reply) ?? importer?.read(text));
    if (map) this.parts.controller.open(() => map);
    this.#finish(map);
    return map !== undefined;
  }

  get #importers(): Partial<typeof importers> {
    return this.parts.importers ?? importers;
  }

  #read(name: string, read: () => FillMap | undefined): PMapDocument | undefined {
    const { ports } = this.parts;
    const { settings } = ports;
    const { defaultMapWithCentral } = settings;
    try {
      const fill = read();
      if (!fill) return undefined;
      // The file brings the central topic. From now on new maps of this page have none either.
      settings.defaultMapWithCentral = false;
      const map = newMap(ports, name);
      makeRoomOnce(map, () => fill(map));
      map.stack.clear_IAmSure();
      if (map.topics.length > 0) return map;
    } catch (error) {
      console.error(error);
    }
    settings.defaultMapWithCentral = defaultMapWithCentral;
    return undefined;
  }

  #finish(map: PMapDocument | undefined): void {
    const { frontEnd } = this.parts;
    frontEnd.onProgressFinishing('loading', true);
    if (!map) frontEnd.showConstraintWarning({ message: NOT_READ });
  }
}
