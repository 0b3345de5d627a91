import type { AnswerEdge } from './answer.ts';

/**
 * On which node each new one will hang. The last tie to a node counts, but for one that would close a circle: then the
 * one before stays.
 */
export function parentsOf(
  fresh: ReadonlyMap<string, unknown>,
  ties: readonly AnswerEdge[],
): Map<string, string> {
  const parents = new Map<string, string>();
  for (const { source, target } of ties) {
    if (!fresh.has(target)) continue;
    let above: string | undefined = source;
    while (above !== undefined && above !== target) above = parents.get(above);
    if (above === undefined) parents.set(target, source);
  }
  return parents;
}
