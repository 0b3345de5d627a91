import { saveAs } from '../../foundation/saveAs.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { Commands } from '../commandTypes.ts';
import { exportTable, type TextExporter } from '../foreignFormats.ts';
import { pngBase64, pngFile, THUMBNAIL } from '../png.ts';

/** Whatever is no other format is written as an outline. */
const textExporter = (type: string): TextExporter | undefined =>
  Object.entries(exportTable).find(([word]) => word === type)?.[1] ?? exportTable.txt;

/** Formats that need pages of their own, or the photo editor. */
const NOT_YET: ReadonlySet<string> = new Set(['html_minimal', 'html_free', 'html_clone', 'aviary']);

function download(map: PMapDocument, ending: string, mediaType: string, content: BlobPart | undefined): void {
  if (content) saveAs(`${map.name.getValue()}${ending}`, mediaType, content);
}

export const exportCommands = {
  coreExport(map, wanted = '', width, height) {
    const type = wanted.toLowerCase();
    if (type === 'image') return pngBase64(map, { width, height });
    if (type === 'thumb') return pngBase64(map, THUMBNAIL);
    return textExporter(type)?.write(map) ?? null;
  },
  webExport(map, wanted = '', width, height) {
    const type = wanted.toLowerCase();
    if (NOT_YET.has(type)) return;
    if (type === 'image' || type === 'thumb') {
      download(map, '.png', 'image/png', pngFile(map, type === 'thumb' ? THUMBNAIL : { width, height }));
      return;
    }
    const exporter = textExporter(type);
    if (exporter) download(map, exporter.ending, exporter.mediaType, exporter.write(map));
  },
} satisfies Partial<Commands>;
