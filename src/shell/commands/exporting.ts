import { exportTable, type TextExporter } from '../../exchange/foreignFormats.ts';
import { speechOfMap, speechOfSelected } from '../../exchange/speechText.ts';
import { HTMLExporterModeEnum } from '../../exchange/viewerPages/htmlExporter.ts';
import { base64 } from '../../foundation/codecs.ts';
import { fileName, saveAs } from '../../foundation/saveAs.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { Area } from '../../view2d/surface.ts';
import type { Editor } from '../editor.ts';
import type { Commands } from './commandTypes.ts';

/** Exports that are pages of their own. */
const PAGES = new Map([
  ['html_minimal', HTMLExporterModeEnum.minimal],
  ['html_free', HTMLExporterModeEnum.free],
]);

/** Whatever is no other format is written as an outline. */
function textExporter(type: string): TextExporter | null {
  const row = Object.entries(exportTable).find(([word]) => word === type);
  return row ? row[1] : exportTable.txt;
}

export const exportCommands = ({ png, photos, imageEditor, viewerPages }: Editor) => {
  /** The PNG that a type asks for, as Base64; nothing for any other type. */
  const pictureOf = (map: PMapDocument, type: string, size: Area): string | undefined => {
    if (type === 'image') return png.getBase64(map, size);
    return type === 'thumb' ? png.getBase64(map) : undefined;
  };
  return {
    coreExport(map, wanted = '', width, height) {
      const type = wanted.toLowerCase();
      return pictureOf(map, type, { width, height }) ?? textExporter(type)?.write(map) ?? null;
    },
    /** Whatever is no other page is one to read. */
    coreExportAsync(map, type = '', id = '', html64) {
      const mode = PAGES.get(type.toLowerCase()) ?? HTMLExporterModeEnum.minimal;
      void viewerPages.sendToHost(map, mode, type, id, html64);
    },
    socialization: (map) => void viewerPages.share(map),
    webExport(map, wanted = '', width, height) {
      const type = wanted.toLowerCase();
      const mode = PAGES.get(type);
      if (mode || type === 'html_clone') {
        if (mode) void viewerPages.save(map, mode);
        else viewerPages.saveClone(map);
        return;
      }
      const name = map.name.getValue();
      const picture = pictureOf(map, type === 'aviary' ? 'image' : type, { width, height });
      const save = async (edited: Blob) => {
        saveAs(fileName(name, '.png'), edited.type, edited);
        return { closes: false };
      };
      const bytes = picture && base64.decodeToBytes(picture);
      if (bytes && type === 'aviary') photos.open(`data:image/png;base64,${picture}`, save);
      else if (bytes) saveAs(fileName(name, '.png'), 'image/png', new Uint8Array(bytes));
      if (picture === '') alert('The map cannot be drawn as a picture of this size.');
      const exporter = picture === undefined ? textExporter(type) : null;
      if (exporter) saveAs(fileName(name, exporter.ending), exporter.mediaType, exporter.write(map));
    },
    /** What a voice shall read: the whole map, or what is selected. */
    playAudio: (map, isWhole) => (isWhole ? speechOfMap(map) : speechOfSelected(map)),
    editImage: (map, folder) => imageEditor.open(map, folder),
  } satisfies Partial<Commands>;
};
