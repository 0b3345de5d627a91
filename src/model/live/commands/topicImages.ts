import { ITEM_LAYER } from '../../../animation/fades.ts';
import { Guid } from '../../../foundation/guid.ts';
import { EditKind } from '../../properties/edits.ts';
import { imageSchema } from '../../records/pictureRecords.ts';
import { edit } from '../edit.ts';
import { addReplacedPart } from '../items/replacedPart.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { optimalTopicImageSize } from '../measures/topicImageSize.ts';
import { type ImageResource, noImage } from '../pictures/resources.ts';
import { loadTopicImage } from '../pictures/topicPictures.ts';
import type { OpenStep } from '../ports.ts';
import { type BuiltIn, chooseOnce, chosenPicture } from './chosenPicture.ts';

const { property_Change_Topic_image } = EditKind;

const IMAGES: BuiltIn<ImageResource> = {
  none: noImage,
  any: (map) => map.ports.library.randomImage(map),
  byId: (id, map) => map.ports.library.image(id, map),
};

/** Gives the selected topics an image, or takes theirs away. */
export function changeTopicImage(
  map: MindMap,
  choice: Guid | ImageResource,
  topics: readonly Topic[] = map.selectedTopics,
): void {
  const image = chosenPicture(map, choice, IMAGES);
  if (!image || topics.length === 0) return;
  const entry = map.mapImages.addImage(image);
  chooseOnce(map, entry, topics, () =>
    edit(map, property_Change_Topic_image, (step) => {
      for (const topic of topics) changeOneTopicImage(topic, image, step);
      for (const topic of topics) recordSize(topic, entry);
    }),
  );
}

/** Returns the map's own entry for the image. Without a step it leaves no trace in the history. */
export function changeOneTopicImage(topic: Topic, image: ImageResource, step?: OpenStep): ImageResource {
  const { map, imageId } = topic;
  const before = map.mapImages.getImage(imageId.getValue()).toRecord();
  const oldIsAuto = imageId.isAutomatic();
  const entry = map.mapImages.addImage(image);
  const isAuto = Guid.isEmpty(entry.id);
  imageId.setValue(entry.id, isAuto);
  const part = { kind: property_Change_Topic_image, schema: imageSchema, before, after: entry.toRecord() };
  if (step) addReplacedPart(step, topic, { ...part, oldIsAuto, isAuto });
  showTopicImage(topic, entry);
  return entry;
}

/** The topic has the image at once, and shows it when the picture has come. */
export function showTopicImage(topic: Topic, image: ImageResource): void {
  const isNone = Guid.isEmpty(image.id);
  // A topic that has this image already must keep the room that it reserves while the picture is loading.
  if (topic.image !== image) topic.setImage(isNone ? null : image);
  if (!isNone && !image.picture) void showLate(topic, image);
}

/** Recorded, so that undo restores the size of the old image. Automatic as long as the picture has not been loaded. */
function recordSize({ imageSize }: Topic, image: ImageResource): void {
  if (Guid.isEmpty(image.id)) return;
  const size = optimalTopicImageSize(image);
  if (size) imageSize.editValue(String(size));
  else imageSize.editToAutomatic();
}

async function showLate(topic: Topic, image: ImageResource): Promise<void> {
  await loadTopicImage(topic, image);
  if (topic.image === image && image.picture) topic.map.notifyPictureLoaded(topic, ITEM_LAYER.image);
}
