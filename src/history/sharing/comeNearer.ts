/**
 * Others have made subtopics beside a text that had just grown. When that is undone, its own subtopics come back with it, and
 * these have to come along.
 */
import { isAlive } from '../../model/live/item.ts';
import type { Changes } from '../../model/live/journal.ts';
import { isAboutPlaces } from '../../model/properties/edits.ts';
import { readWay, textOfWay } from './places.ts';
import type { Draft } from './readStep.ts';
import type { WayBack } from './stepPlaces.ts';
import { placeBeside, type SharedValues, UNCHOSEN } from './values.ts';

/** How far out the undo has brought the first of the topics that stand beside this one; nothing when it has moved none. */
function wayOut(aspect: string, restored: readonly WayBack[]): number | undefined {
  const { to, from } = restored.find((each) => each.to.aspect === aspect) ?? {};
  const [after, before] = [readWay(to?.content.text), readWay(from)];
  return after && before && after.out - before.out;
}

/** `drafts` are what the undo has changed besides the places that it has `restored`. */
export function comeNearer(
  values: SharedValues,
  { boxes }: Changes,
  drafts: readonly Draft[],
  restored: readonly WayBack[],
): Draft[] {
  const settled = new Set(restored.map(({ to }) => to.id));
  return Array.from(boxes, ([topic, before]) => {
    const missing = topic.box.rect.width - before.width;
    if (missing > -1 || !isAlive(topic)) return [];
    // A new map style, say, has moved all of thousands.
    if (topic.children.every(({ guID }) => settled.has(guID))) return [];
    const changed = drafts.filter(({ id }) => id === topic.guID).map((draft) => values.get(draft)?.time ?? 0);
    // The undo of a new map style has changed nothing of the topic itself.
    const grownAt = changed.length > 0 ? Math.max(...changed) : Number.POSITIVE_INFINITY;
    const aspect = placeBeside(topic.guID);
    const further = wayOut(aspect, restored) ?? missing;
    return topic.children.flatMap(({ guID: id }) => {
      const { text, time = 0, kind = UNCHOSEN } = values.get({ id, aspect }) ?? {};
      const way = readWay(text);
      if (!way || way.isBack || time < grownAt || isAboutPlaces(kind) || settled.has(id)) return [];
      return [
        { id, aspect, content: { text: textOfWay({ ...way, out: way.out + further }) }, kind: UNCHOSEN },
      ];
    });
  }).flat();
}
