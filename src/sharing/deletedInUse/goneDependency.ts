import type { Guid } from '../../foundation/guid.ts';

/**
 * What a deleted item hung on, if that is gone, too. Of a line with several ends that are gone, this is the nearest item above
 * all of them: whoever takes that out of a deleted branch takes the whole line along.
 */
export function goneDependencyOf(
  item: Guid,
  parentsOf: (id: Guid) => readonly Guid[],
  isGone: (id: Guid) => boolean,
  linesBelow: ReadonlySet<Guid> = new Set(),
): Guid | undefined {
  const [first, ...others] = parentsOf(item).filter(isGone);
  if (!first || others.length === 0) return first;
  // People who did not know of each other may have hung an end of a line on the callout of that line.
  const lines = new Set([...linesBelow, item]);
  const above = (id: Guid) => {
    const path = new Set<Guid>();
    for (
      let next: Guid | undefined = id;
      next && !path.has(next) && !lines.has(next);
      next = goneDependencyOf(next, parentsOf, isGone, lines)
    )
      path.add(next);
    return path;
  };
  const paths = others.map(above);
  return [...above(first)].find((id) => paths.every((path) => path.has(id)));
}
