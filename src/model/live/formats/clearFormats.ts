/** Brings the selected items back to the look that the map's style says. */
import { TRMainNameEnum, TRPropertyNameEnum } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import type { PMapDocument } from '../map.ts';
import { updateDependentValues } from './dependentValues.ts';

const { property_Change_Topic_lineColor, property_Change_Topic_tieWidth } = TRPropertyNameEnum;

export function clearSelectedFormats(map: PMapDocument): void {
  const { selectedTopics, selectedRelationships, selectedBoundaries } = map;
  edit(map, TRMainNameEnum.method_Clear_Selected_Formats, () => {
    for (const item of [...selectedTopics, ...selectedRelationships, ...selectedBoundaries]) {
      item.clearFormats();
    }
    for (const topic of selectedTopics) {
      updateDependentValues(topic, property_Change_Topic_lineColor);
      updateDependentValues(topic, property_Change_Topic_tieWidth);
    }
  });
}

/** Fonts and text colours only. */
export function clearTextFormating(map: PMapDocument): void {
  const relationships = map.selectedRelationships.filter(({ hasText }) => hasText);
  edit(map, TRMainNameEnum.method_Clear_TextNode_TextFormating, () => {
    for (const item of [...map.selectedTopics, ...relationships]) item.clearTextFormating();
  });
}
