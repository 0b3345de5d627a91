import { EImageType } from './enums.ts';

/** The format of an uploaded picture from the exact word that the page sends; any other word means PNG. */
export function imageType(word: string): EImageType {
  if (word === 'jpg') return EImageType.jpegImage;
  return word === 'svg' ? EImageType.svgImage : EImageType.pngImage;
}

export function imageExtension(type: EImageType | undefined): string {
  if (type === EImageType.jpegImage) return '.jpg';
  return type === EImageType.svgImage ? '.svg' : '.png';
}
