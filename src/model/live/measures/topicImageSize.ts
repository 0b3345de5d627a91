import { Size } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import type { ImageResource } from '../pictures/resources.ts';

const LONGER_SIDE = 100;

/** Small pictures grow to the usual size, large ones shrink to it. Vector pictures may have no size of their own. */
export function fitTopicImage({ width, height }: Size): Size {
  const scale = Math.min(LONGER_SIDE / width, LONGER_SIDE / height);
  if (!Number.isFinite(scale)) return new Size(LONGER_SIDE, LONGER_SIDE);
  return new Size(scale * width, scale * height);
}

/** How large a topic shows an image unless the user says otherwise; nothing before its picture is there. */
export function optimalTopicImageSize(image: ImageResource | null): Size | undefined {
  if (!image || Guid.isEmpty(image.id)) return undefined;
  if (image.map.ports.library.isTopicImage(image.id)) return new Size(LONGER_SIDE, LONGER_SIDE);
  if (!image.picture) return undefined;
  const { naturalWidth, naturalHeight } = image.picture;
  return fitTopicImage(new Size(naturalWidth, naturalHeight));
}
