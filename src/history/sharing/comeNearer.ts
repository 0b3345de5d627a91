/**
 * Undo brings subtopics back to where they stood beside their topic, which had another width then. What others have added there
 * since comes along.
 */
import type { Changes } from '../../model/live/journal.ts';
import { takesBranches } from '../../model/properties/edits.ts';
import { readWay, textOfWay } from './places.ts';
import type { Draft } from './readStep.ts';
import type { WayBack } from './stepPlaces.ts';
import { placeBeside, type SharedValue, type SharedValues, UNCHOSEN } from './values.ts';

/** Edges that are this near to each other are in line. */
const IN_LINE = 1;

/** `drafts` are what the undo has changed besides the places that it has `restored`. */
export function comeNearer(
  values: SharedValues,
  { boxes, kind }: Changes,
  drafts: readonly Draft[],
  restored: readonly WayBack[],
): Draft[] {
  // A hand has taken only what it held.
  if (takesBranches(kind)) return [];
  const settled = new Set(restored.map(({ to }) => to.id));
  return Array.from(boxes, ([{ guID, children, box }, { width }]) => {
    const aspect = placeBeside(guID);
    const { from, to } = restored.find((each) => each.to.aspect === aspect) ?? {};
    const [before, after] = [readWay(from), readWay(to?.content.text)];
    const grownAt = drafts.filter(({ id }) => id === guID).map((draft) => values.get(draft)?.time ?? 0);
    const isSince = ({ time }: SharedValue) => grownAt.length > 0 && time > Math.max(...grownAt);
    // Where there were none before, others have made theirs beside the edge of the topic.
    const further = before && after ? after.out - before.out : box.rect.width - width;
    if (further === 0) return [];
    return children.flatMap(({ guID: id }) => {
      const value = values.get({ id, aspect });
      const way = readWay(value?.text);
      if (!way || settled.has(id) || takesBranches(value?.kind ?? UNCHOSEN)) return [];
      const isBeside = value && isSince(value) && !way.isBack && way.out >= width;
      const isAlong = before ? Math.abs(way.out - before.out) <= IN_LINE : isBeside;
      if (!isAlong) return [];
      return [
        { id, aspect, content: { text: textOfWay({ ...way, out: way.out + further }) }, kind: UNCHOSEN },
      ];
    });
  }).flat();
}
