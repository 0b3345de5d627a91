import type { IImage } from '../item.ts';
import type { Picture } from '../ports.ts';

/** The same picture is loaded once, however many items ask for it. Nothing comes when it cannot be had. */
export async function pictureOf(
  image: IImage,
  type: 'image' | 'icon' = 'image',
): Promise<Picture | undefined> {
  const { library, pictures } = image.map.ports;
  const mayBeForeign = type === 'icon' && !image.base64.getValue() && !library.addressOf(image.guID);
  // Without them it is looked for among the uploads, as any icon that nobody knows.
  if (mayBeForeign && !library.isComplete) await library.complete().catch(console.error);
  const source = image.base64.getValue() || image.getUrlForResource();
  return source ? pictures.load(source, type) : undefined;
}

export async function loadPicture(image: IImage, type?: 'icon'): Promise<void> {
  image.picture ??= await pictureOf(image, type);
}
