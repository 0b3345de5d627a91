import type { MindMap } from '../model/live/map.ts';
import type { Area } from '../view2d/canvas/surface.ts';
import { renderPng } from '../view2d/renderPng.ts';
import type { HostNotifier } from './hostNotifier.ts';

/** Size of the small picture in every stored map, which lists of maps show. */
const THUMBNAIL: Area = { width: 256, height: 256 };

/** The open map as a picture. */
export class PngExporter {
  constructor(private readonly host: Pick<HostNotifier, 'send'>) {}

  /** Returns Base64 text. It is empty when drawing fails, so that the map can still be stored. */
  getBase64(map: MindMap, size: Area = THUMBNAIL, type?: string): string {
    try {
      const address = renderPng(map, size, type);
      if (address) return address.slice(address.indexOf(',') + 1);
    } catch (error) {
      console.error(error);
    }
    this.host.send('debugWrite', 'The map cannot be drawn as a PNG.');
    return '';
  }
}
