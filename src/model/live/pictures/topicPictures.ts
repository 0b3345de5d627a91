/** Loads the pictures that a topic's record names. They may come late: until then the topic does without them. */
import { isAlive } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { loadPicture } from './loadPicture.ts';
import type { IconResource, ImageResource } from './resources.ts';

export async function loadTopicImage(topic: Topic, image: ImageResource): Promise<void> {
  await loadPicture(image);
  if (!image.picture || !wantsImage(topic, image)) return;
  const { map } = topic;
  topic.setImage(image);
  for (const listener of map.growthListeners) listener(topic);
  // Lines end elsewhere now, and their labels may lie on a text.
  map.journal.updateDependents();
}

/** The topic may have been deleted since the image was asked for, or have got another one. */
const wantsImage = (topic: Topic, image: ImageResource) =>
  isAlive(topic) && topic.imageId.getValue() === image.id;

export async function loadTopicIcon(topic: Topic, icon: IconResource): Promise<void> {
  await loadPicture(icon, 'icon');
  if (!icon.picture || !isAlive(topic)) return;
  topic.setIconPicture(icon.getUrl(), icon.picture);
}
