/** The open map as a page of its own: downloaded, handed to a native host, or shared by a link. */
import { fileName, saveAs } from '../foundation/browser/saveAs.ts';
import { Guid } from '../foundation/guid.ts';
import { PageMode } from '../foundation/pageMode.ts';
import { base64 } from '../foundation/texts/codecs.ts';
import { parseAddress } from '../foundation/texts/parseAddress.ts';
import { delay } from '../foundation/timers.ts';
import type { DrawThumbnail } from '../importExport/exportedPages/embeddedMap.ts';
import type { CopyAddresses } from '../importExport/exportedPages/htmlExporter.ts';
import { leftOutOfPage } from '../importExport/leftOut.ts';
import type { StateMachine } from '../interaction/machine/stateMachine.ts';
import type { MindMap } from '../model/live/map.ts';
import type { UiHooks } from '../ui/hooks.ts';
import { NOT_LOADED } from './fileFormats.ts';
import type { HostNotifier } from './hostNotifier.ts';
import type { MapIdentity } from './maps/identity.ts';
import { titleOf } from './maps/mainController.ts';
import { NO_ANSWER } from './maps/service/answers.ts';
import type { Reply, ReplyRecord, ServiceClient } from './maps/service/client.ts';
import { downloadBuffer } from './pageServices/downloads.ts';
import type { PageServices } from './pageServices/pageServices.ts';

/** Time for the browser to draw the progress message before the export blocks the page, in milliseconds. */
const DELAY = 200;
/** Timeout of an upload in milliseconds: pages with many pictures are large. */
const UPLOAD_PATIENCE = 600_000;

const NOT_EXPORTED = 'Sorry, but the map could not be exported.';
const NOT_PUBLISHED = 'Sorry, but the map could not be shared.';

interface PageExporterParts {
  readonly ui: Pick<UiHooks, 'onProgressStarting' | 'onProgressFinishing' | 'onBackendEvent'>;
  readonly host: Pick<HostNotifier, 'send'>;
  readonly identity: Pick<MapIdentity, 'mapKey' | 'isStored' | 'isDraft'>;
  readonly service: Pick<ServiceClient, 'call'>;
  readonly draw: DrawThumbnail;
  /** Read at each use: a host may replace `downloadBuffer` at any time. */
  readonly services: Pick<PageServices, 'downloadBuffer'>;
  /** Stores the map at the service; the user is told when that fails. */
  store(): Promise<void>;
  /** Returns a function to call when the map is stored. */
  beginSave(map: MindMap): () => void;
  machine(): Pick<StateMachine, 'block' | 'unblock'>;
  tell(paragraphs: readonly string[]): void;
}

/** The exporter loads with the first export. */
async function createPage(
  { draw, services }: Pick<PageExporterParts, 'draw' | 'services'>,
  map: MindMap,
  mode: PageMode,
  ...filling: [template?: string, addresses?: CopyAddresses]
) {
  const { HTMLExporter } = await import('../importExport/exportedPages/htmlExporter.ts').catch((error) => {
    console.error(error);
    throw new Error(NOT_LOADED);
  });
  // The exporter fetches pictures itself first. Where that fails, only a host's function may do better.
  const ofHost = services.downloadBuffer === downloadBuffer ? undefined : services.downloadBuffer;
  return new HTMLExporter(map, mode, draw, ofHost).createHtml(...filling);
}

/** Escapes quotes and backslashes: the page's script contains the addresses as strings. */
const safeAddress = (value: unknown): string => {
  const address = typeof value === 'string' ? parseAddress(value, location.href) : undefined;
  return address?.href.replaceAll("'", '%27').replaceAll('\\', '%5C') ?? '';
};

function recordOf(reply: Reply): ReplyRecord {
  if (reply.kind === 'done') return reply.record;
  throw new Error((reply.kind === 'failed' && reply.reason) || NO_ANSWER);
}

export class PageExporter {
  /** Tells the service that it was this page that shared the map before, so that sharing again updates the same link. */
  readonly #secret = Guid.create();

  constructor(private readonly parts: PageExporterParts) {}

  async save(map: MindMap, mode: PageMode): Promise<void> {
    await this.#run(NOT_EXPORTED, async () => {
      const { page, lacksPictures } = await createPage(this.parts, map, mode);
      this.#download(map, mode, page, lacksPictures);
    });
  }

  #download(map: MindMap, mode: PageMode, page: string, lacksPictures = false): void {
    const ending = mode < PageMode.free ? '.html' : ' (editable).html';
    saveAs(fileName(titleOf(map), ending), 'text/html', page);
    this.#tellLeftOut(map, lacksPictures);
  }

  #tellLeftOut(map: MindMap, lacksPictures: boolean): void {
    const missing = leftOutOfPage(map, lacksPictures);
    if (missing) this.parts.ui.onBackendEvent('onStepNews', missing);
  }

  /** Saves a copy of the running page. Does nothing unless that is an exported page that can be edited. */
  async saveClone(map: MindMap): Promise<void> {
    const { clonePage } = await import('../importExport/exportedPages/htmlCloneExporter.ts');
    this.parts.ui.onBackendEvent('doHandIn', null);
    const noteStored = this.parts.beginSave(map);
    const page = clonePage(map, this.parts.draw);
    if (!page) return;
    this.#download(map, PageMode.free, page);
    noteStored();
  }

  /** If this fails, the host gets no answer and has to apply a timeout of its own. */
  async sendToHost(map: MindMap, mode: PageMode, type: string, id: string, html64?: string): Promise<void> {
    const { host } = this.parts;
    try {
      const { page } = await createPage(this.parts, map, mode, html64);
      host.send('onAsyncExportReady', type, id, page);
    } catch (error) {
      host.send('debugWrite', `The map could not be exported: ${error}`);
    }
  }

  /** Puts the map where everybody can see it who has the link, and tells the page the link. */
  async publish(map: MindMap): Promise<void> {
    const { ui, identity, service, store } = this.parts;
    const published = await this.#run(NOT_PUBLISHED, async () => {
      // The link belongs to the stored map, so a map from a file has to be saved first.
      if (!identity.isStored || identity.isDraft) await store();
      if (!identity.isStored) return undefined;
      const { mapKey } = identity;
      const prepared = recordOf(await service.call('preparePublishing', { mapKey }));
      const addresses: CopyAddresses = {
        htmlUrl: safeAddress(prepared.htmlUrl),
        pngUrl: safeAddress(prepared.pngUrl),
        htmlProxyUrl: safeAddress(prepared.htmlProxyUrl),
        pngProxyUrl: safeAddress(prepared.pngProxyUrl),
      };
      const copy = await createPage(this.parts, map, PageMode.social, '', addresses);
      const keys = { htmlKey: String(prepared.htmlKey ?? ''), pngKey: String(prepared.pngKey ?? '') };
      const body = JSON.stringify({ html64: base64.encode(copy.page), png64: copy.thumbnail });
      recordOf(await service.call('publish', { mapKey, ...keys }, body, UPLOAD_PATIENCE));
      return { link: addresses.htmlUrl, lacksPictures: copy.lacksPictures };
    });
    if (!published?.link) return;
    ui.onBackendEvent('onShared', published.link);
    this.#tellLeftOut(map, published.lacksPictures);
  }

  /** Publishes the changed map of a page that was itself shared. The page gets an empty link when the service cannot be reached. */
  async publishChanged(map: MindMap): Promise<void> {
    const link = await this.#run(NOT_PUBLISHED, async () => {
      const { publishChanged } = await import('../importExport/exportedPages/publishChanged.ts');
      return publishChanged(map, this.parts.draw, this.#secret, UPLOAD_PATIENCE).catch((error) => {
        console.warn(error);
        return '';
      });
    });
    if (link !== undefined) this.parts.ui.onBackendEvent('onShared', link);
  }

  /** Shows progress and blocks the map while `work` runs. If that fails, tells the user and returns undefined. */
  async #run<T>(failure: string, work: () => Promise<T>): Promise<T | undefined> {
    const { ui, machine, tell } = this.parts;
    ui.onBackendEvent('doHandIn', null);
    ui.onProgressStarting('export', true);
    machine().block();
    const end = () => {
      machine().unblock();
      ui.onProgressFinishing('export', true);
    };
    try {
      await delay(DELAY);
      const result = await work();
      end();
      return result;
    } catch (error) {
      console.error(error);
      end();
      tell([failure, error instanceof Error ? error.message : String(error)]);
      return undefined;
    }
  }
}
