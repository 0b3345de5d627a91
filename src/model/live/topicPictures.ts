/** Loads the pictures that a topic's record names. They may come late: until then the topic does without them. */
import type { PIcon, PImage } from './resources.ts';
import type { PTopic } from './topic.ts';

const isAlive = (topic: PTopic) => topic.map.getTopicByUID(topic.guID) === topic;

export async function loadTopicImage(topic: PTopic, image: PImage): Promise<void> {
  const picture = await topic.map.ports.pictures.load(image.getUrlForResource());
  if (!picture) return;
  image.picture = picture;
  if (isAlive(topic) && topic.imageId.getValue() === image.guID) topic.imageLoadedAndReady(image);
}

export async function loadTopicIcon(topic: PTopic, icon: PIcon): Promise<void> {
  const key = icon.getUrlForResource();
  const picture = await topic.map.ports.pictures.load(key, 'icon');
  if (picture && isAlive(topic)) topic.iconLoadedAndReady(key, picture);
}
