/** The open map as a picture: for downloads, for hosts, and as the thumbnail in the list of maps. */
import { base64 } from '../foundation/codecs.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { renderPng } from '../view2d/png.ts';
import type { Area } from '../view2d/surface.ts';

export const THUMBNAIL: Area = { width: 256, height: 256 };

/** The PNG's Base64 text; empty when the browser cannot draw it. */
export function pngBase64(map: PMapDocument, size: Area): string {
  const address = renderPng(map, size);
  return address.slice(address.indexOf(',') + 1);
}

/** For a stored map, which is worth more than its picture: an error in a drawing must not keep it from being saved. */
export function thumbnailOf(map: PMapDocument): string | undefined {
  try {
    return pngBase64(map, THUMBNAIL) || undefined;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}

export function pngFile(map: PMapDocument, size: Area): BlobPart | undefined {
  const bytes = base64.decodeToBytes(pngBase64(map, size));
  return bytes && new Uint8Array(bytes);
}
