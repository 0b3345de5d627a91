import type { Relationship } from '../items/relationship.ts';

/**
 * The order in which relationships are drawn and led around each other's labels. It depends on their ends and identifiers
 * only, so it is the same for all users. Each comes after those that it ends at, as in the map's list.
 */
export function inDrawingOrder(relationships: readonly Relationship[]): Relationship[] {
  const steps = new Map<unknown, number>();
  const stepsTo = (end: unknown) => steps.get(end) ?? 0;
  for (const line of relationships) steps.set(line, 1 + Math.max(stepsTo(line.ref1), stepsTo(line.ref2)));
  return relationships.toSorted((a, b) => stepsTo(a) - stepsTo(b) || (a.id < b.id ? -1 : 1));
}
