import { ImageType } from './enums.ts';

/** The format of an uploaded picture from the exact word that the page sends; any other word means PNG. */
export function imageType(word: string): ImageType {
  if (word === 'jpg') return ImageType.jpegImage;
  return word === 'svg' ? ImageType.svgImage : ImageType.pngImage;
}

export function imageExtension(type: ImageType | undefined): string {
  if (type === ImageType.jpegImage) return '.jpg';
  return type === ImageType.svgImage ? '.svg' : '.png';
}
