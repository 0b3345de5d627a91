import { canCreateBoundary } from '../../model/live/items/boundary.ts';
import { canEditText } from '../../model/live/items/relationship.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { SelectionState } from '../../ui/selectionRecords.ts';
import { colorOf, kindsOf, selectedIn } from './selected.ts';

/** What the toolbars of the page and of native hosts show for the selection; hosts get the members in this order. */
export function selectionStates(map: MindMap): SelectionState {
  const selected = selectedIn(map);
  const { topics, boundaries, relationships, topic, boundary, relationship } = selected;
  const kinds = kindsOf(selected);
  const { t: hasTopics, b: hasBoundaries, r: hasRelationships } = kinds;
  const count = map.selectedItems.length;
  const onlyTopics = hasTopics && !hasBoundaries && !hasRelationships;
  const onlyOneTopic = onlyTopics && topics.length === 1;
  const onlyTopicsOrBoundaries = (hasTopics || hasBoundaries) && !hasRelationships;
  const onlyTopicsOrRelationships = (hasTopics || hasRelationships) && !hasBoundaries;
  const haveTies = onlyTopics && topics.every(({ parent }) => parent);
  const last = map.lastSelected;
  return {
    onlyMap: count === 0,
    count,
    topicsCount: topics.length,
    boundariesCount: boundaries.length,
    relationshipsCount: relationships.length,
    hasItems: count > 0,
    hasTopics,
    hasBoundaries,
    hasRelationships,
    onlyTopics,
    onlyBoundaries: hasBoundaries && !hasTopics && !hasRelationships,
    onlyRelationships: hasRelationships && !hasTopics && !hasBoundaries,
    onlyTopicsOrBoundaries,
    onlyTopicsOrRelationships,
    onlyRelationshipsOrBoundaries: (hasBoundaries || hasRelationships) && !hasTopics,
    onlyOneTopic,
    onlyOneBoundary: boundaries.length === 1 && !hasTopics && !hasRelationships,
    onlyOneRelationship: relationships.length === 1 && !hasTopics && !hasBoundaries,
    onlyTopicsAndBoundaries: hasTopics && hasBoundaries && !hasRelationships,
    hasDiverseItemSelection: Number(hasTopics) + Number(hasBoundaries) + Number(hasRelationships) > 1,
    onlyOneWithTie: onlyOneTopic && haveTies,
    onlyOneWithoutTie: onlyOneTopic && !haveTies,
    allHaveTies: haveTies,
    canAddBoundary: onlyOneTopic || (onlyTopics && canCreateBoundary(topics)),
    canCreateRelationship:
      (count === 1 || count === 2) && (onlyTopicsOrBoundaries || map.ports.settings.advancedRelationships),
    lastIsTopic: last !== null && last === topic,
    lastIsBoundary: last !== null && last === boundary,
    lastIsRelationship: last !== null && last === relationship,
    ...kinds,
    fill: colorOf(topic?.fillColor ?? boundary?.fillColor),
    ...(count === 0 && { color: colorOf(map.bgColor) }),
    text: (topic ?? relationship?.textNode)?.text.getValue() ?? '',
    canHasText: onlyTopics || (onlyTopicsOrRelationships && canEditText(relationships)),
  };
}
