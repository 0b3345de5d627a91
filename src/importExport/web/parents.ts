import type { AnswerEdge } from './answer.ts';

/**
 * The parent of each new node. If there are several ties to a node, the last one counts that does not close a circle.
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
