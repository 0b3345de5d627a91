import type { Guid } from '../../foundation/guid.ts';

/**
 * Hangs topics one after the other, and returns those that would close a circle: these have to float. `above` tells what a
 * topic or a line hangs on.
 */
export function closingCircles(topics: readonly Guid[], above: (id: Guid) => readonly Guid[]): Set<Guid> {
  const refused = new Set<Guid>();
  /** Topics that are not hung yet, and the refused ones. */
  const floating = new Set(topics);
  /** By item, the top that was found for it, so that thousands of topics aren't passed again. */
  const shortcuts = new Map<Guid, Guid>();

  function next(id: Guid): Guid | undefined {
    if (floating.has(id)) return undefined;
    const [parent, ...others] = shortcuts.has(id) ? [shortcuts.get(id)] : above(id);
    return others.length > 0 ? undefined : parent;
  }

  /** Goes up to an item that floats, hangs on nothing, or hangs on several others, as lines do. */
  function topOf(id: Guid): Guid {
    const passed = new Set<Guid>();
    let top = id;
    for (let parent: Guid | undefined = id; parent && !passed.has(parent); parent = next(parent)) {
      passed.add(parent);
      top = parent;
    }
    passed.delete(top);
    for (const below of passed) shortcuts.set(below, top);
    return top;
  }

  function leadsBack(topic: Guid): boolean {
    const met = new Set(above(topic).map(topOf));
    // The loop also visits what is added to the set meanwhile.
    for (const top of met) {
      if (top === topic) return true;
      if (!floating.has(top)) for (const parent of above(top)) met.add(topOf(parent));
    }
    return false;
  }

  for (const topic of topics) {
    if (leadsBack(topic)) refused.add(topic);
    else floating.delete(topic);
  }
  return refused;
}
