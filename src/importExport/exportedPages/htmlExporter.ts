/** Exports a map as a single HTML file, which shows it in any browser without a service. */
import { PageMode } from '../../foundation/pageMode.ts';
import type { Settings } from '../../foundation/settings.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import type { MindMap } from '../../model/live/map.ts';
import { type DrawThumbnail, writeXmlF64 } from './embeddedMap.ts';
import { collectPictures } from './embeddedPictures.ts';
import { type DownloadOfHost, FileDownloader } from './fileDownloader.ts';
import { fillTemplate } from './fillTemplate.ts';
import { metadataOf } from './metadata.ts';

/** The addresses of a published page and of its picture. */
export interface CopyAddresses {
  readonly htmlUrl: string;
  readonly pngUrl: string;
  readonly htmlProxyUrl: string;
  readonly pngProxyUrl: string;
}

const NOT_PUBLISHED: CopyAddresses = { htmlUrl: '', pngUrl: '', htmlProxyUrl: '', pngProxyUrl: '' };

interface ExportedPage {
  readonly page: string;
  readonly thumbnail: string;
  /** Whether notes have pictures of other websites that could not be included. */
  readonly lacksPictures: boolean;
}

export class HTMLExporter {
  constructor(
    private readonly map: MindMap,
    private readonly mode: PageMode,
    private readonly draw: DrawThumbnail,
    private readonly downloadOfHost?: DownloadOfHost,
  ) {}

  /** The address of the template; empty for modes that have no exported page. */
  static urlFromMode(mode: PageMode, settings: Settings): string {
    if (mode === PageMode.none || mode === PageMode.readOnly) return '';
    if (mode === PageMode.free) return settings.tessalyFreeUrl;
    return mode === PageMode.social ? settings.tessalySocialUrl : settings.glassenUrl;
  }

  /** A host may pass its own template as Base64. Then the placeholders for addresses are left for the host to fill. */
  async createHtml(
    html64 = '',
    addresses: Partial<CopyAddresses> = html64 ? {} : NOT_PUBLISHED,
  ): Promise<ExportedPage> {
    const template = html64 ? base64.decode(html64) : await this.#download();
    if (!template) throw new Error('There is no template for the page');
    const pictures = await collectPictures(this.map, this.downloadOfHost);
    const { payload, thumbnail } = writeXmlF64(this.map, this.draw, pictures);
    const texts = { ...metadataOf(this.map), ...addresses, tessalyglobalXml64: payload };
    return { page: fillTemplate(template, texts), thumbnail, lacksPictures: pictures.lacksSome };
  }

  async #download(): Promise<string | undefined> {
    const address = HTMLExporter.urlFromMode(this.mode, this.map.ports.settings);
    return (await FileDownloader.txtDownload([address])).get(address);
  }
}
