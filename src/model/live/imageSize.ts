import { GuidD } from '../../foundation/guid.ts';
import { Size } from '../../foundation/point.ts';
import type { IImage } from './item.ts';

const SIDE = 100;

/** The largest size of that form within 100 by 100; small pictures grow. A picture may have no size of its own. */
export function fitTopicImage(width: number, height: number): Size {
  const scale = Math.min(SIDE / width, SIDE / height);
  return Number.isFinite(scale) ? new Size(scale * width, scale * height) : new Size(SIDE, SIDE);
}

/** How large a topic shows an image unless the user says otherwise; nothing until the picture is there. */
export function optimalTopicImageSize(image: IImage | null): Size | undefined {
  if (!image?.picture || GuidD.isEmpty(image.guID)) return undefined;
  if (image.map.ports.library.isTopicImage(image.guID)) return new Size(SIDE, SIDE);
  return fitTopicImage(image.picture.naturalWidth, image.picture.naturalHeight);
}
