/** Brings the selected items back to the look that the map's style says. */
import { EditKind, PropertyId } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import type { MindMap } from '../map.ts';
import { updateDependentValues } from './dependentValues.ts';

const { property_Change_Topic_lineColor, property_Change_Topic_tieWidth } = PropertyId;

/**
 * Both loops belong to one edit, so a single undo brings back the formats of all selected items.
 */
export function clearSelectedFormats(map: MindMap): void {
  const { selectedTopics, selectedRelationships, selectedBoundaries } = map;
  edit(map, EditKind.method_Clear_Selected_Formats, () => {
    for (const item of [...selectedTopics, ...selectedRelationships, ...selectedBoundaries]) {
      item.clearFormats();
    }
    // Subtopics outside the selection may have taken colour or width from these topics. They are
    // computed anew once every selected item is cleared, so that they follow the final values.
    for (const topic of selectedTopics) {
      updateDependentValues(topic, property_Change_Topic_lineColor);
      updateDependentValues(topic, property_Change_Topic_tieWidth);
    }
  });
}

/** Fonts and text colours only. */
export function clearTextFormating(map: MindMap): void {
  // If nothing with text is selected, the edit still runs and leaves a step without actions.
  const relationships = map.selectedRelationships.filter(({ hasText }) => hasText);
  edit(map, EditKind.method_Clear_TextNode_TextFormating, () => {
    for (const item of [...map.selectedTopics, ...relationships]) item.clearTextFormats();
  });
}
