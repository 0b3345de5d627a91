/** Copied topics contain only the ids of their pictures, which another service does not have. */
import type { Topic } from '../../model/live/items/topic.ts';
import { pictureOf } from '../../model/live/pictures/loadPicture.ts';
import { getImageUrls } from '../../model/live/pictures/notePictures.ts';

/** Whether any of the topics or their notes lacks a picture here. */
export async function isAnyPictureMissing(topics: readonly Topic[]): Promise<boolean> {
  const pictures = topics.flatMap((topic) => {
    const { map, imageId, icons } = topic;
    const image = map.mapImages.imagesById.get(imageId.getValue());
    const sources = topic.hasNote ? getImageUrls(map, topic.note.html.getValue()) : [];
    return [
      ...(image ? [pictureOf(image)] : []),
      ...icons.map((icon) => pictureOf(icon, 'icon')),
      ...sources.map((source) => map.ports.pictures.load(source)),
    ];
  });
  return (await Promise.all(pictures)).some((picture) => !picture);
}
