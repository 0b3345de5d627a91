import { GuidD } from '../../../foundation/guid.ts';
import { ITEM_LAYER } from '../../../presentation/liveliness/fades.ts';
import { TRMainNameEnum } from '../../properties/edits.ts';
import { imageSchema } from '../../records/pictureRecords.ts';
import { editDuring } from '../edit.ts';
import { addReplacedPart } from '../items/replacedPart.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { optimalTopicImageSize } from '../measures/topicImageSize.ts';
import { loadPicture } from '../pictures/loadPicture.ts';
import { noImage, type PImage } from '../pictures/resources.ts';
import { wantsImage } from '../pictures/topicPictures.ts';
import type { OpenStep } from '../ports.ts';
import {
  appearAtRest,
  type BuiltIn,
  chosenPicture,
  exchangeInFade,
  type Fade,
  isStillChanging,
} from './pictureChange.ts';

const { property_Change_Topic_image } = TRMainNameEnum;

const IMAGES: BuiltIn<PImage> = {
  none: noImage,
  any: (map) => map.ports.library.randomImage(map),
  byId: (id, map) => map.ports.library.image(id, map),
};

/** Gives the selected topics an image, or takes theirs away. */
export function changeTopicImage(map: PMapDocument, choice: GuidD | PImage): void {
  const image = chosenPicture(map, choice, IMAGES);
  if (!image || isStillChanging(map)) return;
  const { selectedTopics } = map;
  if (selectedTopics.length === 0) return;
  editDuring(map, property_Change_Topic_image, (step, done) => {
    const images = new Map(selectedTopics.map((topic) => [topic, changeOneTopicImage(topic, image, step)]));
    showTopicImages(map, images, {
      animate: true,
      exchanged: () => selectedTopics.forEach(recordSize),
      done,
    });
  });
}

/** Answers the map's own entry for the image. What the topic shows is up to `showTopicImages`. */
export function changeOneTopicImage(topic: PTopic, image: PImage, step?: OpenStep): PImage {
  const { map, imageId } = topic;
  const before = map.mapImages.getImageByID(imageId.getValue()).getDB();
  const oldIsAuto = imageId.isAutomatic();
  const entry = map.mapImages.addImage(image);
  const isAuto = GuidD.isEmpty(entry.guID);
  imageId.setValue(entry.guID, isAuto);
  const part = { id: property_Change_Topic_image, schema: imageSchema, before, after: entry.getDB() };
  if (step) addReplacedPart(step, topic, { ...part, oldIsAuto, isAuto });
  return entry;
}

/** Undo must find the size that belongs to the old image. Of a picture that is late, the size follows its own. */
function recordSize({ imageSize, myIImage, imageId }: PTopic): void {
  const size = optimalTopicImageSize(myIImage);
  if (size) imageSize.changeValue(String(size));
  else if (!imageId.isAutomatic()) imageSize.changeToAutomatic();
}

interface Showing {
  animate: boolean;
  /** Called when the old images are off, and the new ones on as far as they are there. */
  exchanged?(): void;
  done?(): void;
}

/** Shows the images that topics have been given. */
export function showTopicImages(
  map: PMapDocument,
  images: ReadonlyMap<PTopic, PImage>,
  { animate, exchanged, done }: Showing,
): void {
  const { frames } = map.ports;
  const topics = [...images.keys()];
  const fade = fadeImages(topics);
  // They may arrive while the old ones fade.
  const arrivals = [...new Set(images.values())].map((image) => ({ image, loaded: loadPicture(image) }));

  const exchange = () => {
    for (const { image, loaded } of arrivals) {
      const itsTopics = topics.filter((topic) => images.get(topic) === image);
      for (const topic of itsTopics) topic.imageLoadedAndReady(image.picture ? image : null);
      if (!image.picture) void loaded.then(() => showLate(image, itsTopics));
    }
    exchanged?.();
    return arrivals.some(({ image }) => image.picture) ? fade : undefined;
  };
  if (animate) exchangeInFade(frames, { fade, exchange, done });
  else {
    exchange();
    done?.();
  }
}

const fadeImages =
  (topics: readonly PTopic[]): Fade =>
  (_, alpha) => {
    for (const { alphas } of topics) alphas[ITEM_LAYER.image] = alpha;
  };

function showLate(image: PImage, topics: readonly PTopic[]): void {
  const waiting = topics.filter((topic) => wantsImage(topic, image));
  if (!image.picture || waiting.length === 0) return;
  for (const topic of waiting) topic.imageLoadedAndReady(image);
  appearAtRest(image.map.ports.frames, fadeImages(waiting));
}
