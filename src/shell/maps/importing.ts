/** Opens files as maps. If a file cannot be read, the open map stays and the user is told. */

import { Guid } from '../../foundation/guid.ts';
import { TooMuch } from '../../importExport/amounts.ts';
import { mapInPage } from '../../importExport/exportedPages/mapInPage.ts';
import { type FillMap, IMPORTED } from '../../importExport/formatTable.ts';
import { makeRoomOnce } from '../../model/live/edit.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapPorts } from '../../model/live/ports.ts';
import { newMap, openMap } from '../../model/live/storage/loadMap.ts';
import type { ImportType } from '../../model/properties/foreignEnums.ts';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import { type FileFormats, NOT_LOADED } from '../fileFormats.ts';
import type { HostMaps } from './hostMaps.ts';
import type { ServiceIds } from './identity.ts';
import type { MainController } from './mainController.ts';
import type { MapSaver } from './mapSaver.ts';
import type { PageWindow } from './navigator.ts';
import { CREATION_ID } from './route.ts';
import type { Answers } from './service/answers.ts';
import type { ServiceClient } from './service/client.ts';
import type { Sharing } from './sharing/sharing.ts';

const UNCHANGED = 'Your map is unchanged.';
const NOT_READ = ['Sorry, but this file cannot be read.', UNCHANGED];

/** The service's reply for a file of another program. For a MindMaster file, the reply is the content of the file itself. */
export interface ImportReply {
  /** FreeMind, OPML, or an outline in plain text. */
  readonly xml: string | null;
  /** What the service tells of the user and of the map, as JSON text. */
  readonly _metadata_: string | null;
  readonly _import_: ImportType;
}

const formatOf = (number: number) => IMPORTED.find(({ stored }) => stored === number);

export const isForeign = (type: unknown): type is number =>
  typeof type === 'number' && formatOf(type) !== undefined;

interface ImportingParts {
  readonly controller: MainController;
  readonly hostMaps: Pick<HostMaps, 'openNew'>;
  readonly mapSaver: Pick<MapSaver, 'sendPicture' | 'storeDraft'>;
  readonly ports: MapPorts;
  readonly service: ServiceClient;
  readonly answers: Answers;
  readonly ui: Pick<UiHooks, 'onProgressFinishing' | 'showConstraintWarning'>;
  readonly page: Pick<PageWindow, 'document'>;
  readonly formats: Pick<FileFormats, 'isLoaded' | 'load' | 'importer'>;
  readonly sharing: Pick<Sharing, 'sessionOf'>;
  /** Tells the service that this window has closed a stored map. A draft is deleted, and so is a new map that nobody has changed. */
  tellClosed(map: ServiceIds, draft: boolean | 'unchanged'): void;
}

/** The map that was read from a file, or else the reason why there is none, if it is known. */
interface Attempt {
  readonly map?: MindMap;
  readonly problem?: readonly string[];
}

function attempt(make: () => MindMap | undefined): Attempt {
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

  /** Opens the content of a file. The type "page" stands for a map that was exported as a page. */
  async clientImportMap(type = '', name = '', data = ''): Promise<void> {
    const { formats, ports } = this.parts;
    const isPage = type === 'page';
    // Awaits only if it has to: hosts expect the new map to be open when the call returns.
    if (!isPage && !formats.isLoaded(type) && !(await this.#load())) return;
    const { map, problem } = isPage
      ? attempt(() => openMap(ports, mapInPage(data)))
      : this.#read(name, () => formats.importer(type)?.read(data));
    if (map) this.#openDocument(() => map, name, { mapInstanceId: map.id });
    this.#finish(map, problem);
  }

  /** Opens a file that is stored at the service; the map keeps the file's key there. Returns false if it cannot be read. */
  async webImportMap(
    type: number,
    name: string,
    reply: { readonly [Name in keyof ImportReply]?: unknown },
  ): Promise<boolean> {
    if (!(await this.#load())) return false;
    const importer = this.parts.formats.importer(formatOf(type)?.type ?? 'txt');
    const read = () => importer?.readReply?.(reply) ?? importer?.read(String(reply.xml ?? ''));
    const { map, problem } = this.#read(name, read);
    if (map) this.parts.controller.open(() => map);
    this.#finish(map, problem);
    return map !== undefined;
  }

  /** Opens a file in the editor's own format, which the service reads. */
  async webOpenAsMap(name: string, mapKey: string, file: string): Promise<void> {
    const { ui, ports } = this.parts;
    const record = await this.#readNative(mapKey, file);
    if (!record) return;
    try {
      this.#openDocument(() => openMap(ports, record), name);
    } finally {
      ui.onProgressFinishing('loading', true);
    }
  }

  /** For hosts: adds to the open map what it lacks of a file in the editor's own format. */
  async webMergeMap(mapKey: string, file: string, afterLoad?: () => void): Promise<void> {
    const { controller, ui } = this.parts;
    const record = await this.#readNative(mapKey, file);
    if (!record) return;
    try {
      const { mergeAdditions } = await import('../../model/live/storage/merge.ts');
      if (controller.activeMap) mergeAdditions(controller.activeMap, record);
      afterLoad?.();
    } catch (error) {
      console.error(error);
      ui.showConstraintWarning({ message: [NOT_LOADED] });
    } finally {
      ui.onProgressFinishing('loading', true);
    }
  }

  /**
   * Opens the map of a file. If it takes the place of a new map that the user has named, it gets that name. But a new map that
   * others have open stays, with its name. A native host gets it as a new map, so that it isn't stored over the one that was open.
   */
  #openDocument(make: () => MindMap, fileName: string, known?: Partial<ServiceIds>): void {
    const { controller, hostMaps, page, ports, sharing } = this.parts;
    const { activeMap, identity, isUnwanted } = controller;
    const takesName = identity.passesNameOn && isUnwanted && !sharing.sessionOf(activeMap)?.isOngoing;
    const { title } = page.document;
    const makeNamed = () => {
      const map = make();
      if (takesName) map.name.setValue(title);
      return map;
    };
    if (ports.settings.isInWebView) {
      hostMaps.openNew(Guid.create(), makeNamed);
      controller.noteUnsavedWork();
    } else this.#replaceOpen(makeNamed, known);
    identity.passesNameOn = takesName;
    // The file of a stored map brings its name along.
    page.document.title = controller.activeMap?.name.getValue() || fileName;
  }

  /**
   * In a page of the hosting service, the map must not be saved over the stored one that the page has shown, so it is new to the
   * service, which keeps it from now on.
   */
  #replaceOpen(make: () => MindMap, known: Partial<ServiceIds> = {}): void {
    const { controller, mapSaver, ports, tellClosed } = this.parts;
    const { isDemoUser, startFromQuery } = ports.settings;
    const { isServed, isUnwanted } = controller;
    const { mapKey, mapInstanceId, isDraft, isStored } = controller.identity;
    const leavesStored = isStored && isServed;
    if (leavesStored) mapSaver.sendPicture();
    const map = controller.open(make, leavesStored ? { ...known, mapKey: CREATION_ID } : known);
    controller.noteUnsavedWork();
    if (leavesStored) tellClosed({ mapKey, mapInstanceId }, isUnwanted && (isDraft || 'unchanged'));
    // A page whose maps come from a host may have no service.
    if (isServed && startFromQuery && !isDemoUser) void mapSaver.storeDraft(map);
  }

  /** Lets the service read the file. When it cannot, tells the user and returns undefined. */
  async #readNative(mapKey: string, file: string): Promise<MapRecord | undefined> {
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
    const result = attempt(() => {
      const fill = read();
      if (!fill) return undefined;
      // The file has its own central topic.
      const map = newMap(ports, name, false);
      makeRoomOnce(map, () => fill(map));
      map.stack.clear();
      return map;
    });
    // Hosts expect that later maps of this page begin without one, too.
    if (result.map) ports.settings.defaultMapWithCentral = false;
    return result;
  }

  #finish(map: MindMap | undefined, problem: readonly string[] = NOT_READ): void {
    const { ui } = this.parts;
    ui.onProgressFinishing('loading', true);
    if (!map) ui.showConstraintWarning({ message: problem });
  }
}
