/*
 * Shows a picture in a modal dialog where it can be cut, turned, mirrored and recoloured, and
 * hands the result to `onSaver`. `editPhoto` loads the picture and the frame, then gives both the
 * frame and the dialog to `PhotoDialog`, which connects the tools, sliders and keys. Colours are a
 * mere CSS filter while the user works; the pixels are changed when saving, after the frame has
 * been cut out. Every way out goes through `end`, which cleans up once and then tells the caller.
 */
import { canReadCanvas, UnreadableCanvas } from '../../foundation/browser/canvasReading.ts';
import { encodePicture, smallerPicture } from '../../foundation/browser/smallerPicture.ts';
import type { SaveEdited } from '../../importExport/photoEditing.ts';
import { STEPS } from '../keys/arrows.ts';
import { closeLayer, copyDialog, openLayer } from '../overlays/modalLayer.ts';
import { drawIcons } from '../pictures/pageIcons.ts';
import { drawPanelIcons } from '../pictures/panelIcons.ts';
import type { CutOut } from './cutOut.ts';
import { asFilter, changeColors, type PhotoColors } from './photoColors.ts';

/** How far an arrow key moves the frame, in pixels of the page. */
const KEY_STEP = 10;

/**
 * The keys are the values of the dialog's tool buttons.
 */
const TOOLS: Readonly<Record<string, (cutOut: CutOut) => void>> = {
  left: (cutOut) => cutOut.turn(false),
  right: (cutOut) => cutOut.turn(true),
  sideways: (cutOut) => cutOut.flip(true),
  upsideDown: (cutOut) => cutOut.flip(false),
  reset: (cutOut) => cutOut.reset(),
};

const NOT_DRAWN = 'Sorry, but the browser cannot draw a picture of this size.';

/** Cuts, turns and mirrors a picture, and changes its colours. The dialog stays open until the result is stored. */
class PhotoDialog {
  readonly #layer: HTMLDialogElement;
  readonly #sliders: readonly HTMLInputElement[];

  constructor(
    private readonly cutOut: CutOut,
    /** The format of the result. A JPEG stays one, since a photo would be many times larger as a PNG. */
    private readonly type: string,
    layer: HTMLDialogElement,
  ) {
    this.#layer = layer;
    this.#sliders = [...layer.querySelectorAll<HTMLInputElement>('input')];
    for (const slider of this.#sliders) slider.addEventListener('input', () => this.#showColors());
    for (const button of layer.querySelectorAll<HTMLButtonElement>('.tool')) {
      button.addEventListener('click', () => this.#use(button.value));
    }
    // An element such as this takes no focus by itself, and without focus it would get no keys.
    this.#stage.tabIndex = 0;
    this.#stage.addEventListener('keydown', (event) => this.#moveFrame(event));
  }

  /**
   * Cuts out the frame, changes its colours and encodes it. Throws if the browser doesn't let
   * canvases be read; gives undefined if nothing could be drawn or encoded.
   */
  async draw(): Promise<Blob | undefined> {
    if (!canReadCanvas()) throw new UnreadableCanvas();
    const canvas = this.cutOut.draw();
    const pen = canvas.getContext('2d');
    // A very narrow frame can be rounded down to a width of 0, and reading no pixels would throw.
    if (!pen || canvas.width === 0) return undefined;
    const image = pen.getImageData(0, 0, canvas.width, canvas.height);
    // Works on a copy of the pixels, which has to be put back before the canvas is encoded.
    changeColors(image.data, this.#colors);
    pen.putImageData(image, 0, 0);
    const picture = await encodePicture(canvas, this.type);
    return picture && smallerPicture(picture);
  }

  get #stage(): HTMLElement {
    return this.#layer.querySelector('.photo_stage') as HTMLElement;
  }

  /**
   * The sliders count in percent around 0: 0 gives the factor 1, which changes nothing, and -50
   * gives 0.5.
   */
  get #colors(): PhotoColors {
    const factor = (name: string) =>
      1 + Number(this.#sliders.find((slider) => slider.name === name)?.value ?? 0) / 100;
    return {
      brightness: factor('brightness'),
      contrast: factor('contrast'),
      saturation: factor('saturation'),
    };
  }

  #showColors(): void {
    this.#stage.style.setProperty('--colors', asFilter(this.#colors));
  }

  #use(tool: string): void {
    TOOLS[tool]?.(this.cutOut);
    // The cropper knows nothing of the colours, so a reset has to move the sliders too. Values set
    // by code fire no `input`, hence the call that shows them.
    if (tool !== 'reset') return;
    for (const slider of this.#sliders) slider.value = '0';
    this.#showColors();
  }

  /**
   * Arrow keys move the frame; with Shift they move its right and lower edge. Other keys keep
   * their usual effect, so that Tab still leaves the stage.
   */
  #moveFrame(event: KeyboardEvent): void {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    const [x, y] = step;
    if (event.shiftKey) this.cutOut.grow(x * KEY_STEP, y * KEY_STEP);
    else this.cutOut.move(x * KEY_STEP, y * KEY_STEP);
  }
}

async function load(source: string): Promise<Blob> {
  const reply = await fetch(source);
  // `fetch` rejects when there is no connection, but not for an answer such as 404, whose body
  // would otherwise be taken for a picture.
  if (!reply.ok) throw new Error(`The picture's address answered ${reply.status}`);
  return reply.blob();
}

/** Opens the dialog. `onFailure` is called in place of `onClose` when the picture can't be loaded. */
export async function editPhoto(
  id: string,
  source: string,
  onSaver: SaveEdited,
  onFailure: () => void,
  onClose: () => void,
): Promise<void> {
  const layer = openLayer('photoEditor', 'm-extract-frame', copyDialog('photoDialog'));
  drawIcons(layer);
  drawPanelIcons(layer);
  const frame = layer.querySelector('.photo') as HTMLElement;
  // The focus starts on an element that shows no ring, which would be in the way of people who use a mouse.
  frame.tabIndex = -1;
  frame.focus();
  const picture = layer.querySelector('img') as HTMLImageElement;
  const problem = layer.querySelector('.problem') as HTMLElement;
  const save = layer.querySelector('[name=save]') as HTMLButtonElement;
  let cutOut: CutOut | undefined;
  save.disabled = true;

  // Does nothing once the dialog has left the page, so the caller is told of one ending at most.
  // `cutOut` is still undefined if loading was given up or failed.
  const end = (tell: () => void) => {
    if (!layer.isConnected) return;
    cutOut?.destroy();
    URL.revokeObjectURL(picture.src);
    closeLayer(layer);
    tell();
  };
  const close = () => end(onClose);
  // The browser fires `cancel` when Escape is pressed.
  layer.addEventListener('cancel', close);
  layer.querySelector('[name=cancel]')?.addEventListener('click', close);

  try {
    // Both are fetched at the same time; if either fails, the editor ends with `onFailure`.
    const [blob, { CutOut }] = await Promise.all([load(source), import('./cutOut.ts')]);
    picture.src = URL.createObjectURL(blob);
    // The frame needs the picture's size, which is known once it is decoded. Data that is no
    // picture rejects here.
    await picture.decode();
    // The user may have given up during the loading, and then there is no place left for a frame.
    if (!layer.isConnected) return;
    cutOut = await CutOut.on(picture);
    const dialog = new PhotoDialog(cutOut, blob.type === 'image/jpeg' ? blob.type : 'image/png', layer);
    save.disabled = false;
    save.addEventListener('click', async () => {
      // Disabled until the answer is there, so that a second click can't store the picture twice.
      save.disabled = true;
      problem.textContent = '';
      // Ends as a blob, as the message of `UnreadableCanvas`, or as undefined, for which
      // `NOT_DRAWN` is shown. In the last two cases `onSaver` isn't called and the dialog stays
      // open.
      const edited = await dialog
        .draw()
        .catch((error) => (error instanceof UnreadableCanvas ? error.message : undefined));
      const answer =
        edited instanceof Blob ? await onSaver(id, edited) : { closes: false, problem: edited ?? NOT_DRAWN };
      problem.textContent = answer.problem ?? '';
      // Enabled again before the answer is judged, so that the user can retry if the dialog stays.
      save.disabled = false;
      if (answer.closes) close();
    });
  } catch {
    end(onFailure);
  }
}
