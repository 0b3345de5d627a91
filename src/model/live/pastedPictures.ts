import type { GuidD } from '../../foundation/guid.ts';
import type { DTopic } from '../records/topicRecord.ts';
import type { ClipboardData } from './clipboard.ts';
import type { PMapDocument } from './map.ts';
import { PIcon, PImage } from './resources.ts';

/**
 * Topics name their pictures by identifiers, which another map may not know. Gives what lets the map's libraries take
 * in the pictures of a pasted topic, and names them in its record as they are called there.
 */
export function pictureKeeper(
  map: PMapDocument,
  { icons, images }: ClipboardData,
): (topic: DTopic) => DTopic {
  const { mapIcons, mapImages, ports } = map;
  const iconOf = new Map(icons.map((icon) => [icon.guid, icon]));
  const imageOf = new Map(images.map((image) => [image.guid, image]));
  // Content that was copied elsewhere may come without its pictures, but the built-in ones are everywhere.
  const keepIcon = (id: GuidD) => {
    if (mapIcons.dictIcons.has(id)) return id;
    const record = iconOf.get(id);
    const icon = record ? new PIcon(map, record) : ports.library.icon(id, map);
    return icon ? mapIcons.addIcon(icon).guID : id;
  };
  const keepImage = (id: GuidD) => {
    if (mapImages.dictImages.has(id)) return id;
    const record = imageOf.get(id);
    const image = record ? new PImage(map, record) : ports.library.image(id, map);
    return image ? mapImages.addImage(image).guID : id;
  };
  return (topic) => ({
    ...topic,
    imageId: topic.imageId && keepImage(topic.imageId),
    iconIds: topic.iconIds.map(keepIcon),
  });
}
