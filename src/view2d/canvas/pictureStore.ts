import { canReadCanvas } from '../../foundation/browser/canvasReading.ts';
import type { Settings } from '../../foundation/settings.ts';
import { parseAddress } from '../../foundation/texts/parseAddress.ts';
import type { Picture, PictureLoader } from '../../model/live/ports.ts';

interface PictureSources {
  settings: Pick<Settings, 'imageResolver' | 'imagesOffline64'>;
  /** Asks the native host for a picture; it answers by `resourceIsReady`, or never. */
  askHost(address: string, type: PictureType): void;
  /** Reports errors to a native host. */
  debug(message: string): void;
  /** A picture on the map has changed without its item knowing. */
  needsRender(): void;
}

/** Pictures are reduced to this size, in pixels, to calculate their average colour. */
const SAMPLE = 16;

export type PictureType = 'image' | 'icon';

/** How long an item waits for its picture, in milliseconds. So long because it blocks nothing, and some networks are slow. */
const TIMEOUT = 300_000;

/**
 * Loads the pictures on the map, each address once however many items show it. Only the items hold a reference to a loaded
 * picture, so that the browser can free it when no item shows it any more.
 */
export class PictureStore implements PictureLoader {
  readonly #loading = new Map<string, Promise<HTMLImageElement | undefined>>();
  /** Keeps elements from being garbage collected while their pictures load. */
  readonly #awaited = new Map<string, HTMLImageElement>();
  readonly #elements = new Map<string, WeakRef<HTMLImageElement>>();
  readonly #colors = new WeakMap<Picture, string>();
  /** Removes the addresses of pictures that were garbage collected. */
  readonly #forgotten = new FinalizationRegistry<string>((address) => {
    if (!this.#elements.get(address)?.deref()) this.#elements.delete(address);
  });

  constructor(
    private readonly sources: PictureSources,
    private readonly timeout = TIMEOUT,
  ) {}

  load(address: string, type: PictureType = 'image'): Promise<HTMLImageElement | undefined> {
    const loading = this.#loading.get(address);
    if (loading) return loading;
    const element = this.#elements.get(address)?.deref();
    if (element && isLoaded(element)) return Promise.resolve(element);

    const request = this.#getThrough(address, type).finally(() => {
      this.#loading.delete(address);
      this.#awaited.delete(address);
    });
    this.#loading.set(address, request);
    return request;
  }

  /** Takes the native host's answer. Returns false if no item waits for that picture or shows it. */
  resourceIsReady(address: string, data: string): boolean {
    const element = this.#elements.get(address)?.deref();
    if (!element) return false;
    element.src = data;
    if (!this.#loading.has(address)) {
      element.decode().then(
        () => this.sources.needsRender(),
        () => {},
      );
    }
    return true;
  }

  dataUrl(picture: Picture): string | undefined {
    const data = readPixels(picture, picture.naturalWidth, picture.naturalHeight, ({ canvas }) =>
      canvas.toDataURL(),
    );
    if (!data) this.sources.debug('The browser lets nobody read the pixels of a picture.');
    return data;
  }

  colorOf(picture: Picture): string | undefined {
    const known = this.#colors.get(picture);
    if (known) return known;
    const color = readPixels(picture, SAMPLE, SAMPLE, (context) =>
      averageColor(context.getImageData(0, 0, SAMPLE, SAMPLE).data),
    );
    if (color) this.#colors.set(picture, color);
    return color;
  }

  /** Loads a picture. If that fails because the browser is offline, tries again when the connection is back. */
  async #getThrough(address: string, type: PictureType): Promise<HTMLImageElement | undefined> {
    for (;;) {
      const wasOnline = navigator.onLine;
      const element = await this.#inTime(this.#request(address, type));
      if (element || (wasOnline && navigator.onLine) || isEmbedded(address)) return element;
      // The connection may already be back.
      if (!navigator.onLine)
        await new Promise((resolve) => window.addEventListener('online', resolve, { once: true }));
    }
  }

  async #request(address: string, type: PictureType): Promise<HTMLImageElement | undefined> {
    const { imageResolver, imagesOffline64 } = this.sources.settings;
    if (!address) return undefined;
    if (isEmbedded(address)) return this.#fetch(address);
    if (imagesOffline64) return undefined;
    if (!imageResolver) return this.#fetchFromHost(address, type);
    if (!isForeign(address)) return this.#fetch(address);
    // Some sites refuse requests for pictures whose pixels may be read. Without "anonymous", the picture can at least be shown.
    return (await this.#fetch(address, 'anonymous')) ?? this.#fetch(address);
  }

  async #fetch(
    address: string,
    crossOrigin: 'anonymous' | null = null,
  ): Promise<HTMLImageElement | undefined> {
    const element = this.#newElement(address);
    element.crossOrigin = crossOrigin;
    element.src = address;
    try {
      await element.decode();
      return element;
    } catch {
      return undefined;
    }
  }

  #fetchFromHost(address: string, type: PictureType): Promise<HTMLImageElement | undefined> {
    const element = this.#newElement(address);
    return new Promise((resolve) => {
      element.onload = () => resolve(element);
      element.onerror = () => resolve(undefined);
      // Called last, since the host may answer before this returns.
      this.sources.askHost(address, type);
    });
  }

  #newElement(address: string): HTMLImageElement {
    const element = new Image();
    // Pictures on the map load before the hundreds of small ones in a panel of the page.
    element.fetchPriority = 'high';
    this.#awaited.set(address, element);
    this.#elements.set(address, new WeakRef(element));
    this.#forgotten.register(element, address);
    return element;
  }

  /** Resolves to undefined if a request takes longer than `timeout`. A picture that arrives later is there for the next call. */
  async #inTime<T>(request: Promise<T>): Promise<T | undefined> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tooLate = new Promise<undefined>((resolve) => {
      timer = setTimeout(() => resolve(undefined), this.timeout);
    });
    const answer = await Promise.race([request, tooLate]);
    clearTimeout(timer);
    return answer;
  }
}

/** A picture that stands in the page, by the id of its element. */
export function dataUrlOf(store: PictureStore, elementId: string): string | undefined {
  const element = document.getElementById(elementId);
  return element instanceof HTMLImageElement ? store.dataUrl(element) : undefined;
}

/** Draws the picture in this size, and returns the result of `read`; undefined if the browser doesn't allow reading it. */
function readPixels<T>(
  picture: Picture,
  width: number,
  height: number,
  read: (context: CanvasRenderingContext2D) => T,
): T | undefined {
  if (!(picture instanceof HTMLImageElement) || picture.naturalWidth === 0 || !isReadable(picture)) {
    return undefined;
  }
  if (!canReadCanvas()) return undefined;
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  context?.drawImage(picture, 0, 0, width, height);
  try {
    return context ? read(context) : undefined;
  } catch {
    return undefined;
  }
}

/** Returns the colour as maps store it. Transparent pixels count for the opacity only. */
function averageColor(pixels: Uint8ClampedArray): string {
  const sums = [0, 0, 0, 0];
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = (pixels[at + 3] ?? 0) / 255;
    for (let channel = 0; channel < 3; channel++)
      sums[channel] = (sums[channel] ?? 0) + (pixels[at + channel] ?? 0) * alpha;
    sums[3] = (sums[3] ?? 0) + alpha;
  }
  const [r = 0, g = 0, b = 0, opacity = 0] = sums;
  const shares = [r, g, b].map((sum) => sum / (opacity || 1));
  const bytes = [...shares, (opacity * 255 * 4) / pixels.length];
  return `0x${bytes.map((byte) => Math.round(byte).toString(16).padStart(2, '0')).join('')}`;
}

const isLoaded = ({ complete, naturalWidth }: HTMLImageElement) => complete && naturalWidth > 0;

const isEmbedded = (address: string) => /^(data|blob):/i.test(address);

const isForeign = (address: string) =>
  (parseAddress(address, document.baseURI) ?? location).origin !== location.origin;

/**
 * Whether a canvas can still be read after this picture was drawn on it. A single unreadable picture would make the PNG of the
 * map fail, so it is left out there.
 */
export function isReadable({ src, crossOrigin }: HTMLImageElement): boolean {
  return crossOrigin !== null || isEmbedded(src) || !isForeign(src);
}
