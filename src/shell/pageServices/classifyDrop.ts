/** Finds out what was dropped on the map: a picture, a link or text. */
import type { Dropped } from '../../importExport/drops.ts';
import { ImageType } from '../../model/properties/enums.ts';

const { pngImage, jpegImage } = ImageType;

const FILE_TYPES: Readonly<Record<string, ImageType>> = {
  'image/png': pngImage,
  'image/jpg': jpegImage,
  'image/jpeg': jpegImage,
};

/** Returns undefined unless the file is a picture that the map can show. */
export const typeOfFile = (file: Pick<File, 'type'>): ImageType | undefined =>
  FILE_TYPES[file.type.toLowerCase()];

/** A picture dragged from the results of a search engine comes as an address of the engine, which contains the picture's own. */
function unwrap(text: string, searchEngineHost: string): string | undefined {
  const prefix = `https://${searchEngineHost}/imgres?imgurl=`.toLowerCase();
  if (!searchEngineHost || !text.toLowerCase().startsWith(prefix)) return undefined;
  const address = text.slice(prefix.length, Math.max(prefix.length, text.indexOf('&imgrefurl=')));
  if (/^[a-z]+:\/\//i.test(address)) return address;
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

function typeOfAddress(address: string): ImageType | undefined {
  // A sentence may well end with the name of a picture.
  if (/\s/.test(address)) return undefined;
  if (/\.png$/i.test(address)) return pngImage;
  return /\.jpe?g$/i.test(address) ? jpegImage : undefined;
}

export function classifyText(text: string, searchEngineHost: string): Dropped | undefined {
  if (text === '' || text === ' ') return undefined;
  const found = unwrap(text, searchEngineHost);
  const value = found || text;
  const imageType = typeOfAddress(found ?? text.replace(/\?.*/s, ''));
  if (imageType !== undefined) return { kind: 'image', value, imageType };
  const kind = found !== '' && /^(https?|ftp):\/\//i.test(value) ? 'link' : 'text';
  return { kind, value, imageType: '' };
}
