/** What the state records read of a selection. */
import type { Boundary } from '../../model/live/items/boundary.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Cell } from '../../model/properties/cell.ts';

export interface Selected {
  readonly topics: readonly Topic[];
  readonly boundaries: readonly Boundary[];
  readonly relationships: readonly Relationship[];
  /** The last one of each kind; any of them may stand for the selection. */
  readonly topic: Topic | undefined;
  readonly boundary: Boundary | undefined;
  readonly relationship: Relationship | undefined;
}

export function selectedIn(map: MindMap): Selected {
  const {
    selectedTopics: topics,
    selectedBoundaries: boundaries,
    selectedRelationships: relationships,
  } = map;
  return {
    topics,
    boundaries,
    relationships,
    topic: topics.at(-1),
    boundary: boundaries.at(-1),
    relationship: relationships.at(-1),
  };
}

/** Which kinds are selected, and whether anything is. */
export function kindsOf({ topic, boundary, relationship }: Selected) {
  const [t, b, r] = [Boolean(topic), Boolean(boundary), Boolean(relationship)];
  return { t, b, r, a: t || b || r };
}

/** Colours are sent as hex digits without "0x". */
export const colorOf = (cell: Cell<string> | undefined): string => cell?.getValue().slice(2) ?? 'FFFFFF';

/** Numbers and booleans are sent as text. */
export const textOf = (cell: Cell<string | number | boolean> | undefined, missing: string): string =>
  cell ? String(cell.getValue()) : missing;
