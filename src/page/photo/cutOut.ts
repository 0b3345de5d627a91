/** The frame that cuts a part out of a picture, turned and mirrored as the user likes. Loaded with the photo editor. */
import Cropper from 'cropperjs';
import 'cropperjs/dist/cropper.css';
import './cutOut.css';

/** What phones can draw on at most. */
const MOST_PIXELS = 4096 * 4096;

/** In pixels of the page: its handles must stay apart. */
const SMALLEST_FRAME = 24;

export class CutOut {
  /** What the frame is to hold again. */
  private part: Cropper.Data | undefined;

  private readonly cropper: Cropper;

  private constructor(
    private readonly picture: HTMLImageElement,
    ready: () => void,
  ) {
    // Before the frame hears of it.
    window.addEventListener('resize', this.keepPart);
    this.cropper = new Cropper(picture, {
      viewMode: 1,
      dragMode: 'none',
      autoCropArea: 1,
      minCropBoxWidth: SMALLEST_FRAME,
      minCropBoxHeight: SMALLEST_FRAME,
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

  /** The picture is loaded and stands where the frame shall be. */
  static on(picture: HTMLImageElement): Promise<CutOut> {
    return new Promise((resolve) => {
      const cutOut: CutOut = new CutOut(picture, () => resolve(cutOut));
    });
  }

  /** By a quarter to the right, or to the left. The frame stays around the same part. */
  turn(toRight: boolean): void {
    const { cropper } = this;
    const { x, y, width, height } = cropper.getData();
    const { naturalWidth, naturalHeight } = cropper.getCanvasData();
    cropper.clear().rotate(toRight ? 90 : -90);
    this.fit();
    cropper.crop().setData({
      x: toRight ? naturalHeight - y - height : y,
      y: toRight ? x : naturalWidth - x - width,
      width: height,
      height: width,
    });
  }

  flip(sideways: boolean): void {
    const { cropper } = this;
    const { x, y, width, height, rotate, scaleX, scaleY } = cropper.getData();
    const { naturalWidth, naturalHeight } = cropper.getCanvasData();
    // The picture is mirrored first and turned then.
    if (sideways === (rotate % 180 === 0)) cropper.scaleX(-scaleX);
    else cropper.scaleY(-scaleY);
    cropper.setData({
      x: sideways ? naturalWidth - x - width : x,
      y: sideways ? y : naturalHeight - y - height,
    });
  }

  /** Moves the frame, in pixels of the page. */
  move(x: number, y: number): void {
    const { left, top } = this.cropper.getCropBoxData();
    this.cropper.setCropBoxData({ left: left + x, top: top + y });
  }

  /** Moves its right and lower edge. */
  grow(x: number, y: number): void {
    const { width, height } = this.cropper.getCropBoxData();
    this.cropper.setCropBoxData({ width: width + x, height: height + y });
  }

  reset(): void {
    this.cropper.reset();
  }

  /** In the picture's own size. */
  draw(): HTMLCanvasElement {
    const { cropper, picture } = this;
    const { x, y, width, height, rotate, scaleX, scaleY } = cropper.getData(true);
    const { naturalWidth, naturalHeight } = cropper.getCanvasData();
    const scale = Math.min(1, Math.sqrt(MOST_PIXELS / (width * height)));
    const canvas = document.createElement('canvas');
    canvas.width = Math.round(width * scale);
    canvas.height = Math.round(height * scale);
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
    window.removeEventListener('resize', this.keepPart);
    this.cropper.destroy();
  }

  /**
   * The picture is about to get another size, as when a phone is turned. The frame stays around the same part; a window
   * may tell of one change more than once.
   */
  private readonly keepPart = (): void => {
    const { cropper } = this;
    if (this.part) return;
    this.part = cropper.getData();
    requestAnimationFrame(() => {
      cropper.clear();
      this.fit();
      cropper.crop().setData(this.part ?? {});
      this.part = undefined;
    });
  };

  /** The turned picture may be taller than its place. */
  private fit(): void {
    const place = this.cropper.getContainerData();
    const { width, height } = this.cropper.getCanvasData();
    const scale = Math.min(place.width / width, place.height / height);
    this.cropper.setCanvasData({
      width: width * scale,
      left: (place.width - width * scale) / 2,
      top: (place.height - height * scale) / 2,
    });
  }
}
