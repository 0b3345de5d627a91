/** The commands that change how the map itself looks. */
import { randomColor } from '../../../foundation/colors/colors.ts';
import type { Cell } from '../../properties/cell.ts';
import { edit } from '../edit.ts';
import type { MindMap } from '../map.ts';
import { chooseValue } from './chooseValue.ts';
import { updateDependentValues } from './dependentValues.ts';
import { applyRainbowColor } from './rainbow.ts';

const changeCell =
  <T>(cellOf: (map: MindMap) => Cell<T>, usual: NoInfer<T>) =>
  (map: MindMap, value = usual): void => {
    const cell = cellOf(map);
    edit(map, cell.field.id, () => cell.editValue(value));
  };

export const changeBgImagePlacement = changeCell((map) => map.bgImagePlacement, 0);
export const changeBgIsTransformable = changeCell((map) => map.bgIsTransformable, false);
export const changeFgImageTransform = changeCell((map) => map.fgImageTransform, 0);
export const changeFgIsTransformable = changeCell((map) => map.fgIsTransformable, false);

export function changeBgColor(map: MindMap, color = randomColor()): void {
  edit(map, map.bgColor.field.id, () => chooseValue(map.bgColor, color));
}

/** Gives every main branch a colour of its own. Switched off, the branches keep theirs. */
export function changeHasRainbowStyle(map: MindMap, hasRainbow = false): void {
  const { id } = map.hasRainbowStyle.field;
  edit(map, id, () => {
    chooseValue(map.hasRainbowStyle, hasRainbow);
    if (hasRainbow) map.topics.forEach(applyRainbowColor);
    updateDependentValues(map, id);
  });
}
