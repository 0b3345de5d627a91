import type { GuidD } from '../../foundation/guid.ts';

/**
 * Topics are hung one after the other. Gives those that would close a circle, and so hang nowhere. `above` tells what a
 * topic or a line hangs on.
 */
export function closingCircles(topics: readonly GuidD[], above: (id: GuidD) => readonly GuidD[]): Set<GuidD> {
  const refused = new Set<GuidD>();
  /** Those that hang nowhere yet, and the refused ones. */
  const floating = new Set(topics);
  /** How far up the way was found to lead: whoever comes by again is spared thousands of topics. */
  const shortcuts = new Map<GuidD, GuidD>();

  function next(id: GuidD): GuidD | undefined {
    if (floating.has(id)) return undefined;
    const [host, ...others] = shortcuts.has(id) ? [shortcuts.get(id)] : above(id);
    return others.length > 0 ? undefined : host;
  }

  /** Goes up to what floats, hangs on nothing or hangs on several. */
  function topOf(id: GuidD): GuidD {
    const passed = new Set<GuidD>();
    let top = id;
    for (let host: GuidD | undefined = id; host && !passed.has(host); host = next(host)) {
      passed.add(host);
      top = host;
    }
    passed.delete(top);
    for (const below of passed) shortcuts.set(below, top);
    return top;
  }

  function leadsBack(topic: GuidD): boolean {
    const met = new Set(above(topic).map(topOf));
    // A set goes on to what is added while it is gone through.
    for (const top of met) {
      if (top === topic) return true;
      if (!floating.has(top)) for (const host of above(top)) met.add(topOf(host));
    }
    return false;
  }

  for (const topic of topics) {
    if (leadsBack(topic)) refused.add(topic);
    else floating.delete(topic);
  }
  return refused;
}
