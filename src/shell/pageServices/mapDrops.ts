import { UnreadableCanvas } from '../../foundation/browser/canvasReading.ts';
import { smallerPicture } from '../../foundation/browser/smallerPicture.ts';
import { encodeBlob } from '../../foundation/texts/codecs.ts';
import type { DropEvent, Dropped } from '../../importExport/drops.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import { classifyText, typeOfFile } from './classifyDrop.ts';

const SURFACE = 'myCanvas';
const TEXT_BOX = 'userInputHolder';
/**
 * Open text inputs that stay open during a drag over the map, and after the drop: if they closed, the next letters that the user
 * types would replace the text of a topic.
 */
const STAYS = `:is(#notes_panel, #link_panel, #${TEXT_BOX}):not([hidden])`;

export interface MapDropsParts {
  readonly searchEngineHost: string;
  readonly ui: Pick<UiHooks, 'closeAllPanelsColorpickers' | 'onProgressStarting' | 'onProgressFinishing'>;
  /** Ends the interaction on the map. */
  quit(): void;
}

/** The page's part in drops onto the map: finds out what is dropped, and passes it to the handlers that the core sets here. */
export class MapDrops {
  /** Called once for each drop; `all` lists what was dropped together, the first included. */
  onDroppedHandler: (
    kind: Dropped['kind'],
    value: string,
    imageType: Dropped['imageType'],
    event: DropEvent,
    all?: readonly Dropped[],
  ) => unknown = () => false;
  /** Called while something is dragged over the map, and once more when it leaves. */
  onDraggingHandler: (event: DragEvent) => unknown = () => false;
  isDraggingOver = false;

  constructor(private readonly parts: MapDropsParts) {}

  start(): void {
    const surface = document.getElementById(SURFACE);
    const listen = (type: 'dragenter' | 'dragleave' | 'dragover' | 'drop', act: (event: DragEvent) => void) =>
      surface?.addEventListener(type, (event) => {
        if (type === 'dragover' && !this.isDraggingOver) return;
        event.preventDefault();
        event.stopPropagation();
        act(event);
      });
    listen('dragenter', (event) => {
      if (!document.querySelector(STAYS)) this.#endEditing();
      this.isDraggingOver = true;
      if (event.dataTransfer?.types.includes('Files')) letThroughTextBox(true);
    });
    listen('dragover', (event) => {
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy';
      this.onDraggingHandler(event);
    });
    listen('dragleave', (event) => {
      this.isDraggingOver = false;
      letThroughTextBox(false);
      this.onDraggingHandler(event);
    });
    listen('drop', (event) => {
      this.isDraggingOver = false;
      letThroughTextBox(false);
      void this.#take(event);
    });
    refuseDropsElsewhere();
  }

  #endEditing(): void {
    // Closing panels submit their text, which has to happen before the interaction ends.
    this.parts.ui.closeAllPanelsColorpickers(true);
    this.parts.quit();
  }

  async #take(event: DropEvent): Promise<void> {
    // The browser empties the list when the event is over, so it is copied before anything is awaited.
    const files = [...(event.dataTransfer?.files ?? [])];
    const all = files.length > 0 ? await this.#readFiles(files) : this.#readText(event.dataTransfer);
    const [first] = all;
    if (!first) return;
    if (first.fileName !== undefined) event._fileName = first.fileName;
    this.onDroppedHandler(first.kind, first.value, first.imageType, event, all);
  }

  #readText(data: DataTransfer | null): readonly Dropped[] {
    const text = data?.getData('Text') || data?.getData('URL') || '';
    const dropped = classifyText(text, this.parts.searchEngineHost);
    if (dropped?.kind === 'image') this.parts.ui.onProgressStarting('downloading', false);
    return dropped ? [dropped] : [];
  }

  /** Pictures come first: a topic under the pointer takes one of them. */
  async #readFiles(files: readonly File[]): Promise<readonly Dropped[]> {
    const pictures = files.filter((file) => typeOfFile(file) !== undefined);
    if (pictures.length === 0) return files.map(asName);
    this.parts.ui.onProgressStarting('uploading', false);
    const all: Dropped[] = [];
    // One after the other: unpacked, a single photo may take a hundred megabytes.
    for (const picture of pictures) all.push(await readPicture(picture));
    const others = files.filter((file) => !pictures.includes(file));
    return [...all, ...others.map(asName)];
  }
}

/** The text box covers its topic, which has to be there for a file that is dropped on it. */
function letThroughTextBox(isLetThrough: boolean): void {
  const box = document.getElementById(TEXT_BOX);
  if (box) box.style.pointerEvents = isLetThrough ? 'none' : '';
}

const asName = ({ name }: File): Dropped => ({ kind: 'text', value: name, imageType: '', fileName: name });

/** If the file cannot be read, its name is dropped as text. */
async function readPicture(file: File): Promise<Dropped> {
  try {
    const picture = await smallerPicture(file);
    const imageType = picture && typeOfFile(picture);
    if (!picture || imageType === undefined) return asName(file);
    const value = await encodeBlob(picture);
    return { kind: 'imageBlob', value, imageType, fileName: file.name };
  } catch (error) {
    return { ...asName(file), ...(error instanceof UnreadableCanvas && { reason: error.message }) };
  }
}

/**
 * The browser would leave the editor for a file, a link or a picture that is dropped beside the map. Text fields and the host's
 * own elements still accept drops.
 */
function refuseDropsElsewhere(): void {
  const isField = ({ target }: DragEvent) =>
    target instanceof Element && target.closest('input, textarea, [contenteditable=true]') !== null;
  window.addEventListener('dragover', (event) => {
    if (event.defaultPrevented || !event.dataTransfer || isField(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });
  window.addEventListener('drop', (event) => {
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
  });
}
