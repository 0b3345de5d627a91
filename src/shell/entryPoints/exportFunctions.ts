import { canReadCanvas, UnreadableCanvas } from '../../foundation/browser/canvasReading.ts';
import { fileName, saveAs } from '../../foundation/browser/saveAs.ts';
import { PageMode } from '../../foundation/pageMode.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import type { SavePicture } from '../../importExport/photoEditing.ts';
import { speechOfMap, speechOfSelected } from '../../importExport/speechText.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Area } from '../../view2d/canvas/surface.ts';
import type { Editor } from '../editor.ts';
import { NOT_LOADED } from '../fileFormats.ts';
import { titleOf } from '../maps/mainController.ts';
import type { EntryPointFunctions } from './bind.ts';

/** Exports that are pages of their own. */
const PAGES = new Map([
  ['html_minimal', PageMode.minimal],
  ['html_free', PageMode.free],
]);

const TOO_LARGE = 'The map cannot be drawn as a picture of this size.';

export const exportFunctions = (editor: Editor) => {
  const { formats, ui, png, photoEditor, pictureEditing, settings, pageExporter } = editor;
  /** The PNG that a type asks for, as Base64; nothing for any other type. */
  const pictureOf = (map: MindMap, type: string, size: Area): string | undefined => {
    if (type === 'image') return png.getBase64(map, size);
    return type === 'thumb' ? png.getBase64(map) : undefined;
  };
  const saveText = async (map: MindMap, type: string) => {
    try {
      if (!formats.isLoaded(type)) await formats.load();
    } catch (error) {
      console.error(error);
      ui.showConstraintWarning({ message: [NOT_LOADED] });
      return;
    }
    const { ending, mediaType, write, leftOut } = formats.exporter(type);
    saveAs(fileName(titleOf(map), ending), mediaType, write(map));
    const missing = leftOut(map);
    if (missing) ui.onBackendEvent('onStepNews', missing);
  };
  const savePicture = (map: MindMap, picture: string) => {
    const bytes = base64.decodeToBytes(picture);
    if (bytes) saveAs(fileName(titleOf(map), '.png'), 'image/png', new Uint8Array(bytes));
  };
  const editPicture = (map: MindMap, picture: string) => {
    const name = fileName(titleOf(map), '.png');
    const save: SavePicture = async (edited) => {
      if (typeof edited === 'string') return { closes: false, problem: 'The picture cannot be read.' };
      saveAs(name, edited.type, edited);
      return { closes: false };
    };
    void photoEditor((editor) => editor.open(`data:image/png;base64,${picture}`, save, false));
  };
  return {
    /**
     * Returns the result at once, or null when the browser can't draw the picture. It is also null while the format is loading:
     * then a later call succeeds.
     */
    coreExport(map, wanted = '', width, height) {
      const type = wanted.toLowerCase();
      const picture = pictureOf(map, type, { width, height });
      if (picture !== undefined) return picture || null;
      if (formats.isLoaded(type)) return formats.exporter(type).write(map);
      // Loading may have failed at start-up, without a network.
      formats.load().catch(console.error);
      return null;
    },
    /** Any unknown type gives a page that can only be read. */
    coreExportAsync(map, type = '', id = '', html64) {
      const mode = PAGES.get(type.toLowerCase()) ?? PageMode.minimal;
      void pageExporter((pages) => pages.sendToHost(map, mode, type, id, html64));
    },
    socialization(map) {
      if (settings.standsAlone) void pageExporter((pages) => pages.publishChanged(map));
      else void pageExporter((pages) => pages.publish(map));
    },
    webExport(map, wanted = '', width, height) {
      const type = wanted.toLowerCase();
      const mode = PAGES.get(type);
      if (mode) void pageExporter((pages) => pages.save(map, mode));
      else if (type === 'html_clone') void pageExporter((pages) => pages.saveClone(map));
      else {
        // Hosts know the page's photo editor by this name.
        const isForEditor = type === 'aviary';
        const picture = pictureOf(map, isForEditor ? 'image' : type, { width, height });
        if (picture === undefined) void saveText(map, type);
        else if (picture === '') alert(canReadCanvas() ? TOO_LARGE : new UnreadableCanvas().message);
        else if (isForEditor) editPicture(map, picture);
        else savePicture(map, picture);
      }
    },
    /** Returns the text to read aloud: that of the whole map, or of what is selected. */
    playAudio: (map, isWhole) => (isWhole ? speechOfMap(map) : speechOfSelected(map)),
    editImage: (map, folder) => void pictureEditing((images) => images.open(map, folder)),
  } satisfies Partial<EntryPointFunctions>;
};
