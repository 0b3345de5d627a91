import type { PRelationship } from '../items/relationship.ts';

/**
 * The order in which relationships give way to each other's labels, and in which they are drawn. It is the same wherever the
 * map is open, whoever has made or loaded them first. Each comes after those that it ends at, as it does in the map's list.
 */
export function inOwnOrder(relationships: readonly PRelationship[]): PRelationship[] {
  const steps = new Map<unknown, number>();
  const stepsTo = (end: unknown) => steps.get(end) ?? 0;
  for (const line of relationships) steps.set(line, 1 + Math.max(stepsTo(line.ref1), stepsTo(line.ref2)));
  return relationships.toSorted((a, b) => stepsTo(a) - stepsTo(b) || (a.guID < b.guID ? -1 : 1));
}
