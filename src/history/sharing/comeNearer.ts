/**
 * Undo brings subtopics back to where they stood beside their topic, which had another width then. What others have added in
 * their column since goes along.
 */
import type { Changes } from '../../model/live/journal.ts';
import { isAboutPlaces } from '../../model/properties/edits.ts';
import { readWay, textOfWay } from './places.ts';
import type { Draft } from './readStep.ts';
import type { WayBack } from './stepPlaces.ts';
import { placeBeside, type SharedValues, UNCHOSEN } from './values.ts';

/** Edges that are this near to each other are in line. */
const IN_LINE = 1;

export function comeNearer(values: SharedValues, { boxes }: Changes, restored: readonly WayBack[]): Draft[] {
  const settled = new Set(restored.map(({ to }) => to.id));
  return Array.from(boxes.keys(), ({ guID, children }) => {
    const aspect = placeBeside(guID);
    const { from, to } = restored.find((each) => each.to.aspect === aspect) ?? {};
    const [before, after] = [readWay(from), readWay(to?.content.text)];
    if (!before || !after || before.out === after.out) return [];
    return children.flatMap(({ guID: id }) => {
      const { text, kind = UNCHOSEN } = values.get({ id, aspect }) ?? {};
      const way = readWay(text);
      if (!way || Math.abs(way.out - before.out) > IN_LINE || settled.has(id) || isAboutPlaces(kind))
        return [];
      const out = way.out + after.out - before.out;
      return [{ id, aspect, content: { text: textOfWay({ ...way, out }) }, kind: UNCHOSEN }];
    });
  }).flat();
}
