/**
 * Topics name their pictures by identifiers, which another map may not know. So the pictures' own records travel with
 * pasted topics.
 */
import type { GuidD } from '../../../foundation/guid.ts';
import { listOf } from '../../records/members.ts';
import { type DIcon, type DImage, iconSchema, imageSchema } from '../../records/pictureRecords.ts';
import { schemaOf } from '../../records/schema.ts';
import type { DTopic } from '../../records/topicRecord.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { pictureIdsIn, transformOnSave } from '../pictures/notePictures.ts';
import { PIcon, PImage } from '../pictures/resources.ts';

export interface Pictures {
  icons: DIcon[];
  images: DImage[];
}

export const PICTURE_LISTS = { icons: listOf(iconSchema), images: listOf(imageSchema) };
export const picturesSchema = schemaOf<Pictures>('pictures', PICTURE_LISTS);

/** The identifiers of pictures in a topic's note. Some of them may be in the map's library. */
const picturesInNote = (topic: PTopic): GuidD[] =>
  topic.hasNote ? pictureIdsIn(transformOnSave(topic.map, topic.note.html.getValue())) : [];

/** The pictures that the topics and their notes show, each once. */
export function picturesOf({ mapIcons, mapImages }: PMapDocument, topics: readonly PTopic[]): Pictures {
  const iconIds = new Set(topics.flatMap(({ icons }) => icons.map(({ guID }) => guID)));
  const imageIds = new Set(topics.flatMap((topic) => [topic.imageId.getValue(), ...picturesInNote(topic)]));
  return {
    icons: [...iconIds].flatMap((id) => mapIcons.dictIcons.get(id)?.getDB() ?? []),
    images: [...imageIds].flatMap((id) => mapImages.dictImages.get(id)?.getDB() ?? []),
  };
}

/**
 * Returns a function that adds the pictures of a topic record to the map's libraries, as far as they are missing there. It
 * returns the record with the identifiers that the pictures have in the libraries.
 */
export function pictureImporter(map: PMapDocument, { icons, images }: Pictures): (topic: DTopic) => DTopic {
  const { mapIcons, mapImages, ports } = map;
  const iconOf = new Map(icons.map((icon) => [icon.guid, icon]));
  const imageOf = new Map(images.map((image) => [image.guid, image]));
  // Content from elsewhere may come without its pictures, but every page has the built-in ones.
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
  return (topic) => {
    for (const id of pictureIdsIn(topic.note?.html ?? '')) keepImage(id);
    return {
      ...topic,
      imageId: topic.imageId && keepImage(topic.imageId),
      iconIds: topic.iconIds.map(keepIcon),
    };
  };
}

/** Grows whenever the map takes in a picture that it did not have. */
export const countPictures = ({ mapIcons, mapImages }: PMapDocument): number =>
  mapIcons.icons.length + mapImages.images.length;
