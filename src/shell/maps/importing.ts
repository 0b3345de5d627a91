/** Files become the open map. One that cannot be read changes nothing, and the user is told. */

import { TooMuch } from '../../exchange/amounts.ts';
import type { FillMap } from '../../exchange/foreignFormats.ts';
import { mapInPage } from '../../exchange/viewerPages/mapInPage.ts';
import { makeRoomOnce } from '../../model/live/edit.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { MapPorts } from '../../model/live/ports.ts';
import { newMap, openMap } from '../../model/live/storage/loadMap.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import type { PageHooks } from '../../page/hooks.ts';
import { type FileFormats, NOT_LOADED } from '../fileFormats.ts';
import type { MainController } from './mainController.ts';
import type { PageWindow } from './navigator.ts';
import type { Answers } from './service/answers.ts';
import type { ServiceClient } from './service/client.ts';

const UNCHANGED = 'Your map is unchanged.';
const NOT_READ = ['Sorry, but this file cannot be read.', UNCHANGED];

/** The numbers by which the service names the format of a stored file. */
export enum ImportTypeEnum {
  /** A map of this editor. */
  none = 0,
  mindMaster = 1,
  OPML = 2,
  freeMind = 3,
  // Nothing reads these three: the service converts them itself.
  mindJet = 4,
  xMind = 5,
  xMindJet = 6,
  txt = 7,
}

/** How the service hands on files of other programs, but for those of MindMaster, which come as what is in them. */
export interface Xson {
  /** FreeMind, OPML, or an outline in plain text. */
  readonly xml: string | null;
  /** What the service tells of the user and of the map, as JSON text. */
  readonly _metadata_: string | null;
  readonly _import_: ImportTypeEnum;
}

const STORED_TYPES: Readonly<Record<number, string>> = {
  [ImportTypeEnum.mindMaster]: 'mind',
  [ImportTypeEnum.OPML]: 'opml',
  [ImportTypeEnum.freeMind]: 'free',
  [ImportTypeEnum.txt]: 'txt',
};

export const isForeign = (type: unknown): type is number => typeof type === 'number' && type in STORED_TYPES;

interface ImportingParts {
  readonly controller: MainController;
  readonly ports: MapPorts;
  readonly service: ServiceClient;
  readonly answers: Answers;
  readonly frontEnd: Pick<PageHooks, 'onProgressFinishing' | 'showConstraintWarning'>;
  readonly page: Pick<PageWindow, 'document'>;
  readonly formats: Pick<FileFormats, 'isAtHand' | 'load' | 'importer'>;
}

/** What has become of a file; without a map there may be a reason. */
interface Attempt {
  readonly map?: PMapDocument;
  readonly problem?: readonly string[];
}

function attempt(make: () => PMapDocument | undefined): Attempt {
  try {
    const map = make();
    return map && map.topics.length > 0 ? { map } : {};
  } catch (error) {
    if (error instanceof TooMuch) return { problem: [error.message, UNCHANGED] };
    console.error(error);
    return {};
  }
}

export class Importing {
  constructor(private readonly parts: ImportingParts) {}

  /** "page" is a map that was exported as one. */
  async clientImportMap(type = '', name = '', data = ''): Promise<void> {
    const { controller, formats, page, ports } = this.parts;
    const isPage = type === 'page';
    // Hosts go on with the new map as soon as the call returns.
    if (!isPage && !formats.isAtHand(type) && !(await this.#load())) return;
    const { map, problem } = isPage
      ? attempt(() => openMap(ports, mapInPage(data)))
      : this.#read(name, () => formats.importer(type)?.read(data));
    if (map) {
      controller.openDocument(() => map, { mapInstanceId: map.guID });
      page.document.title = map.name.getValue() || name;
    }
    this.#finish(map, problem);
  }

  /** A file as the service has stored it; it stays the same document there. Answers whether it became the open map. */
  async webImportMap(
    type: number,
    name: string,
    reply: { readonly [Name in keyof Xson]?: unknown },
  ): Promise<boolean> {
    if (!(await this.#load())) return false;
    const importer = this.parts.formats.importer(STORED_TYPES[type] ?? 'txt');
    const read = () => importer?.readReply?.(reply) ?? importer?.read(String(reply.xml ?? ''));
    const { map, problem } = this.#read(name, read);
    if (map) this.parts.controller.open(() => map);
    this.#finish(map, problem);
    return map !== undefined;
  }

  /** A native file of the user, which the service reads. */
  async webOpenAsMap(name: string, mapKey: string, file: string): Promise<void> {
    const { controller, frontEnd, page, ports } = this.parts;
    const record = await this.#readNative(mapKey, file);
    if (!record) return;
    try {
      controller.openDocument(() => openMap(ports, record));
      // The file of a stored map brings its name along.
      page.document.title = controller.activeMap?.name.getValue() || name;
    } finally {
      frontEnd.onProgressFinishing('loading', true);
    }
  }

  /** For hosts: what a native file of the user has and the open map lacks comes into the open map. */
  async webMergeMap(mapKey: string, file: string, afterLoad?: () => void): Promise<void> {
    const { controller, frontEnd } = this.parts;
    const record = await this.#readNative(mapKey, file);
    if (!record) return;
    try {
      const { theirAdds } = await import('../../model/live/storage/merge.ts');
      if (controller.activeMap) theirAdds(controller.activeMap, record);
      afterLoad?.();
    } catch (error) {
      console.error(error);
      frontEnd.showConstraintWarning({ message: [NOT_LOADED] });
    } finally {
      frontEnd.onProgressFinishing('loading', true);
    }
  }

  /** The service reads it. Nothing when it cannot, which the user is told. */
  async #readNative(mapKey: string, file: string): Promise<DMapDocument | undefined> {
    const { answers, service } = this.parts;
    const reply = await service.call('openFile', { mapKey }, file);
    return answers.accept('openFile', 'loading', reply) ? answers.mapIn(reply.record, 'loading') : undefined;
  }

  async #load(): Promise<boolean> {
    try {
      await this.parts.formats.load();
      return true;
    } catch (error) {
      console.error(error);
      this.#finish(undefined, [NOT_LOADED]);
      return false;
    }
  }

  #read(name: string, read: () => FillMap | undefined): Attempt {
    const { ports } = this.parts;
    const { settings } = ports;
    const { defaultMapWithCentral } = settings;
    const result = attempt(() => {
      const fill = read();
      if (!fill) return undefined;
      // The file brings the central topic. From now on new maps of this page have none either.
      settings.defaultMapWithCentral = false;
      const map = newMap(ports, name);
      makeRoomOnce(map, () => fill(map));
      map.stack.clear_IAmSure();
      return map;
    });
    if (!result.map) settings.defaultMapWithCentral = defaultMapWithCentral;
    return result;
  }

  #finish(map: PMapDocument | undefined, problem: readonly string[] = NOT_READ): void {
    const { frontEnd } = this.parts;
    frontEnd.onProgressFinishing('loading', true);
    if (!map) frontEnd.showConstraintWarning({ message: problem });
  }
}
