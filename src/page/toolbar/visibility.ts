import type { SelectionNotice } from '../states.ts';

type Rule = (selection: SelectionNotice) => boolean | undefined;

/** Which controls make sense for which selection. A control that the host or a later feature took away stays away. */
export const RULES: Readonly<Record<string, Rule>> = {
  icon_floating: (s) => s.onlyMap,
  icon_callout: (s) => s.hasItems && !s.onlyTopics,
  icon_submenu_topic: (s) => s.onlyTopics,
  icon_relationship: (s) => s.canCreateRelationship && !s.onlyTopics,
  icon_notes: (s) => s.onlyOneTopic,
  icon_link: (s) => s.onlyTopics,
  icon_themes: (s) => s.onlyMap,
  icon_topic_shapes: (s) => s.onlyTopics,
  icon_relationship_shapes: (s) => s.onlyRelationships,
  icon_boundary_shapes: (s) => s.onlyBoundaries,
  icon_library: (s) => s.onlyTopics,
  group_topic_boundary_fill_color: (s) => s.onlyTopicsAndBoundaries,
  group_background_fill_color: (s) => s.onlyMap,
  icon_photos: (s) => s.onlyMap,
  icon_transform: (s) => s.onlyMap,
  icon_lines: (s) => s.hasDiverseItemSelection,
  icon_ties: (s) => s.onlyTopics,
  icon_font: (s) => s.canHasText,

  // Entries of the Insert menu, and a row of the lines panel.
  'floating-topic': (s) => s.onlyOneWithoutTie,
  'sibling-topic': (s) => s.onlyOneWithTie,
  'relationship-topic': (s) => s.canCreateRelationship,
  'boundary-topic': (s) => s.canAddBoundary,
  ln_pattern: (s) => s.onlyRelationshipsOrBoundaries,
};

export const isVisible = (id: string, selection: SelectionNotice): boolean => RULES[id]?.(selection) === true;
