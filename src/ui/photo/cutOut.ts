/** The frame that cuts a part out of a picture, turned and mirrored as the user likes. Loaded with the photo editor. */
import Cropper from 'cropperjs';
import 'cropperjs/dist/cropper.css';
import { MAX_PIXELS } from '../../foundation/browser/smallerPicture.ts';
import './cutOut.css';

/** In pixels of the page: its handles must stay apart. */
const MIN_FRAME_SIZE = 24;

export class CutOut {
  /** The part of the picture around which the frame is put again after a resize; undefined at other times. */
  #part: Cropper.Data | undefined;

  readonly #cropper: Cropper;

  private constructor(
    private readonly picture: HTMLImageElement,
    ready: () => void,
  ) {
    // Added before the cropper's own listener, which changes the frame.
    window.addEventListener('resize', this.#keepPart);
    this.#cropper = new Cropper(picture, {
      viewMode: 1,
      dragMode: 'none',
      autoCropArea: 1,
      minCropBoxWidth: MIN_FRAME_SIZE,
      minCropBoxHeight: MIN_FRAME_SIZE,
      background: false,
      checkCrossOrigin: false,
      // Browsers show photos upright by themselves.
      checkOrientation: false,
      toggleDragModeOnDblclick: false,
      zoomable: false,
      // It would stretch the picture as the window is stretched.
      restore: false,
      ready,
    });
  }

  /** Puts the frame on a picture that is loaded and has its place on the page. */
  static on(picture: HTMLImageElement): Promise<CutOut> {
    return new Promise((resolve) => {
      const cutOut: CutOut = new CutOut(picture, () => resolve(cutOut));
    });
  }

  /** Turns the picture by 90 degrees. The frame stays around the same part. */
  turn(toRight: boolean): void {
    const cropper = this.#cropper;
    const { x, y, width, height } = cropper.getData();
    const { naturalWidth, naturalHeight } = cropper.getCanvasData();
    cropper.clear().rotate(toRight ? 90 : -90);
    this.#fit();
    cropper.crop().setData({
      x: toRight ? naturalHeight - y - height : y,
      y: toRight ? x : naturalWidth - x - width,
      width: height,
      height: width,
    });
  }

  flip(sideways: boolean): void {
    const cropper = this.#cropper;
    const { x, y, width, height, rotate, scaleX, scaleY } = cropper.getData();
    const { naturalWidth, naturalHeight } = cropper.getCanvasData();
    // The cropper mirrors the picture before it turns it: lying on its side, it must be mirrored along its other axis.
    if (sideways === (rotate % 180 === 0)) cropper.scaleX(-scaleX);
    else cropper.scaleY(-scaleY);
    cropper.setData({
      x: sideways ? naturalWidth - x - width : x,
      y: sideways ? y : naturalHeight - y - height,
    });
  }

  /** Moves the frame, in pixels of the page. */
  move(x: number, y: number): void {
    const { left, top } = this.#cropper.getCropBoxData();
    this.#cropper.setCropBoxData({ left: left + x, top: top + y });
  }

  /** Moves the right and lower edge of the frame, in pixels of the page. */
  grow(x: number, y: number): void {
    const { width, height } = this.#cropper.getCropBoxData();
    this.#cropper.setCropBoxData({ width: width + x, height: height + y });
  }

  reset(): void {
    this.#cropper.reset();
  }

  /** Draws the part within the frame, in the picture's own size. */
  draw(): HTMLCanvasElement {
    const { picture } = this;
    const cropper = this.#cropper;
    const { x, y, width, height, rotate, scaleX, scaleY } = cropper.getData(true);
    const { naturalWidth, naturalHeight } = cropper.getCanvasData();
    const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (width * height)));
    const canvas = document.createElement('canvas');
    canvas.width = Math.floor(width * scale);
    canvas.height = Math.floor(height * scale);
    const pen = canvas.getContext('2d');
    if (!pen) return canvas;
    pen.imageSmoothingQuality = 'high';
    pen.scale(scale, scale);
    pen.translate(naturalWidth / 2 - x, naturalHeight / 2 - y);
    pen.rotate((rotate * Math.PI) / 180);
    pen.scale(scaleX, scaleY);
    pen.drawImage(picture, -picture.naturalWidth / 2, -picture.naturalHeight / 2);
    return canvas;
  }

  destroy(): void {
    window.removeEventListener('resize', this.#keepPart);
    this.#cropper.destroy();
  }

  /**
   * Keeps the frame around the same part when the picture is about to get another size, as when a phone is turned. One change
   * may fire several `resize` events.
   */
  readonly #keepPart = (): void => {
    const cropper = this.#cropper;
    if (this.#part) return;
    this.#part = cropper.getData();
    requestAnimationFrame(() => {
      cropper.clear();
      this.#fit();
      cropper.crop().setData(this.#part ?? {});
      this.#part = undefined;
    });
  };

  /** The turned picture may be taller than its place. */
  #fit(): void {
    const place = this.#cropper.getContainerData();
    const { width, height } = this.#cropper.getCanvasData();
    const scale = Math.min(place.width / width, place.height / height);
    this.#cropper.setCanvasData({
      width: width * scale,
      left: (place.width - width * scale) / 2,
      top: (place.height - height * scale) / 2,
    });
  }
}
