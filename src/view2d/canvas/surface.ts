import type { Settings } from '../../foundation/settings.ts';
import { CanvasPen } from './canvasPen.ts';

/** In page pixels. */
export interface Area {
  readonly width: number;
  readonly height: number;
}

/** What shows the map: the browser's window, or a picture. */
export interface Pane extends Area {
  /** Surface pixels for each page pixel. */
  readonly ratio: number;
}

/** The browser's window, at the density of its display if the page asks for that. */
export function windowPane({ useDevicePixelRatio }: Pick<Settings, 'useDevicePixelRatio'>): Pane {
  return {
    width: Math.trunc(innerWidth),
    height: Math.trunc(innerHeight),
    // `devicePixelRatio` is below 1 if the page is zoomed out: the surface still gets a pixel for each page pixel.
    ratio: useDevicePixelRatio ? Math.max(1, devicePixelRatio || 1) : 1,
  };
}

/** Calls back when the window changes its size, and when it moves to a display of another density. */
export function watchWindow(changed: () => void): void {
  window.addEventListener('resize', changed);
  const watchDensity = () => {
    const density = devicePixelRatio;
    const change = () => {
      // Printing triggers this too, since paper has a density of its own, but doesn't change the window.
      if (devicePixelRatio !== density) changed();
      watchDensity();
    };
    matchMedia(`(resolution: ${density}dppx)`).addEventListener('change', change, { once: true });
  };
  watchDensity();
}

/** A canvas that is drawn on. */
export class Surface {
  readonly pen: CanvasPen;

  constructor(
    readonly canvas: HTMLCanvasElement,
    settings?: CanvasRenderingContext2DSettings,
  ) {
    const context = canvas.getContext('2d', settings);
    if (!context) throw new Error('This browser has no drawing surface left');
    this.pen = new CanvasPen(context);
  }

  /** Makes the canvas as large as the pane. That clears it and resets its settings, which the pen sets for every picture. */
  resize(pane: Pane): void {
    resizeCanvas(this.canvas, pane);
  }
}

export function resizeCanvas(canvas: HTMLCanvasElement, { width, height, ratio }: Pane): void {
  canvas.width = Math.trunc(width * ratio);
  canvas.height = Math.trunc(height * ratio);
  canvas.style.width = `${width}px`;
  canvas.style.height = `${height}px`;
}
