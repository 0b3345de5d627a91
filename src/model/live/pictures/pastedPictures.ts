/**
 * Topics name their pictures by identifiers, which another map may not know. So the pictures' own records travel with
 * pasted topics.
 */
import type { Guid } from '../../../foundation/guid.ts';
import { listOf } from '../../records/members.ts';
import { type IconRecord, type ImageRecord, iconSchema, imageSchema } from '../../records/pictureRecords.ts';
import { schemaOf } from '../../records/schema.ts';
import type { TopicRecord } from '../../records/topicRecord.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { noteOnSave, pictureIdsIn } from '../pictures/notePictures.ts';
import { IconResource, ImageResource } from '../pictures/resources.ts';

export interface PastedPictures {
  icons: IconRecord[];
  images: ImageRecord[];
}

export const PICTURE_LISTS = { icons: listOf(iconSchema), images: listOf(imageSchema) };
export const picturesSchema = schemaOf<PastedPictures>('pictures', PICTURE_LISTS);

/** The identifiers of pictures in a topic's note. Some of them may be in the map's library. */
const picturesInNote = (topic: Topic): Guid[] =>
  topic.hasNote ? pictureIdsIn(noteOnSave(topic.map, topic.note.html.getValue())) : [];

/** The pictures that the topics and their notes show, each once. */
export function picturesOf({ mapIcons, mapImages }: MindMap, topics: readonly Topic[]): PastedPictures {
  const iconIds = new Set(topics.flatMap(({ icons }) => icons.map(({ id }) => id)));
  const imageIds = new Set(topics.flatMap((topic) => [topic.imageId.getValue(), ...picturesInNote(topic)]));
  return {
    icons: [...iconIds].flatMap((id) => mapIcons.iconsById.get(id)?.toRecord() ?? []),
    images: [...imageIds].flatMap((id) => mapImages.imagesById.get(id)?.toRecord() ?? []),
  };
}

/**
 * Returns a function that adds the pictures of a topic record to the map's libraries, as far as they are missing there. It
 * returns the record with the identifiers that the pictures have in the libraries.
 */
export function pictureImporter(
  map: MindMap,
  { icons, images }: PastedPictures,
): (topic: TopicRecord) => TopicRecord {
  const { mapIcons, mapImages, ports } = map;
  const iconRecords = new Map(icons.map((icon) => [icon.guid, icon]));
  const imageRecords = new Map(images.map((image) => [image.guid, image]));
  // Content from elsewhere may come without its pictures, but every page has the built-in ones.
  const importIcon = (id: Guid) => {
    if (mapIcons.iconsById.has(id)) return id;
    const record = iconRecords.get(id);
    const icon = record ? new IconResource(map, record) : ports.library.icon(id, map);
    return icon ? mapIcons.addIcon(icon).id : id;
  };
  const importImage = (id: Guid) => {
    if (mapImages.imagesById.has(id)) return id;
    const record = imageRecords.get(id);
    const image = record ? new ImageResource(map, record) : ports.library.image(id, map);
    return image ? mapImages.addImage(image).id : id;
  };
  return (topic) => {
    for (const id of pictureIdsIn(topic.note?.html ?? '')) importImage(id);
    return {
      ...topic,
      imageId: topic.imageId && importImage(topic.imageId),
      iconIds: topic.iconIds.map(importIcon),
    };
  };
}

/** Grows whenever the map takes in a picture that it did not have. */
export const countPictures = ({ mapIcons, mapImages }: MindMap): number =>
  mapIcons.icons.length + mapImages.images.length;
