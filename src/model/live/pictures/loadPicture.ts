import type { IImage } from '../item.ts';
import type { Picture } from '../ports.ts';
import { PBackgroundImage, PIcon } from './resources.ts';

/** The same picture is loaded once, however many items ask for it. Nothing comes when it cannot be had. */
export async function pictureOf(
  image: IImage,
  type: 'image' | 'icon' = 'image',
): Promise<Picture | undefined> {
  const { library, pictures } = image.map.ports;
  const isOfLateSet = image instanceof PIcon || (image instanceof PBackgroundImage && image.hasImage);
  const mayComeLater = isOfLateSet && !image.base64.getValue() && !library.addressOf(image.guID);
  // Without its set it is looked for among the uploads, as any picture that nobody knows.
  if (mayComeLater && !library.isComplete) await library.complete().catch(console.error);
  const source = image.base64.getValue() || image.getUrlForResource();
  return source ? pictures.load(source, type) : undefined;
}

export async function loadPicture(image: IImage, type?: 'icon'): Promise<void> {
  image.picture ??= await pictureOf(image, type);
}

/** The picture itself as a data address: as the map carries it, or else read from what is shown. */
export async function getImageDataUrl(image: IImage, type?: 'icon' | 'image'): Promise<string | undefined> {
  const carried = image.base64.getValue();
  if (carried) return carried;
  const picture = image.picture ?? (await pictureOf(image, type));
  return picture && image.map.ports.pictures.dataUrl(picture);
}
