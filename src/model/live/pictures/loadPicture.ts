import { Guid } from '../../../foundation/guid.ts';
import type { PictureResource } from '../item.ts';
import type { Picture } from '../ports.ts';
import { ImageResource } from './resources.ts';

/** The same picture is loaded once, however many items ask for it. Undefined when it cannot be loaded. */
export async function pictureOf(
  image: PictureResource,
  type: 'image' | 'icon' = 'image',
): Promise<Picture | undefined> {
  const { library, pictures } = image.map.ports;
  const load = async () => {
    const source = image.base64.getValue() || image.getUrl();
    return source ? pictures.load(source, type) : undefined;
  };
  const isKnown = library.isComplete || image.base64.getValue() || library.addressOf(image.id);
  const mayComeLater = !isKnown && !Guid.isEmpty(image.id);
  // An unknown image of a topic is mostly an upload, so it is tried before the built-in sets that are loaded later.
  const picture = mayComeLater && !(image instanceof ImageResource) ? undefined : await load();
  if (picture || !mayComeLater) return picture;
  // If these sets can't be loaded, the picture is looked for among the uploads, as any unknown one.
  await library.complete().catch(console.error);
  return load();
}

export async function loadPicture(image: PictureResource, type?: 'icon'): Promise<void> {
  image.picture ??= await pictureOf(image, type);
}

/** The picture itself as a data address: as the map carries it, or else read from what is shown. */
export async function getImageDataUrl(
  image: PictureResource,
  type?: 'icon' | 'image',
): Promise<string | undefined> {
  const carried = image.base64.getValue();
  if (carried) return carried;
  const picture = image.picture ?? (await pictureOf(image, type));
  return picture && image.map.ports.pictures.dataUrl(picture);
}
