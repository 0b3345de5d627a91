/** The commands that change how the map itself looks. */
import { OVColor } from '../../../foundation/colors.ts';
import { animateColor } from '../../../presentation/liveliness/colorTween.ts';
import { animateLayerOutIn, MAP_LAYER } from '../../../presentation/liveliness/fades.ts';
import type { Property } from '../../properties/property.ts';
import { edit, editDuring } from '../edit.ts';
import type { PMapDocument } from '../map.ts';
import { chooseValue } from './chooseValue.ts';
import { settleFollowers } from './followers.ts';
import { changeLineColorByRainbow } from './rainbow.ts';

const { background, foreground } = MAP_LAYER;

/** Changes how one of the pictures lies while that is faded out. */
function changeLayer<T>(map: PMapDocument, layer: number, cell: Property<T>, value: T): void {
  editDuring(map, cell.field.id, (_, done) =>
    animateLayerOutIn(map.ports.frames, map, layer, () => cell.changeValue(value), done),
  );
}

export function changeBgImagePlacement(map: PMapDocument, placement = 0): void {
  changeLayer(map, background, map.bgImagePlacement, placement);
}

export function changeBgIsTransformable(map: PMapDocument, turns = false): void {
  changeLayer(map, background, map.bgIsTransformable, turns);
}

export function changeFgImageTransform(map: PMapDocument, transform = 0): void {
  changeLayer(map, foreground, map.fgImageTransform, transform);
}

export function changeFgIsTransformable(map: PMapDocument, turns = false): void {
  changeLayer(map, foreground, map.fgIsTransformable, turns);
}

export function changeBgColor(map: PMapDocument, color = OVColor.randomOVColor()): void {
  const { bgColor } = map;
  editDuring(map, bgColor.field.id, (_, done) => {
    const before = bgColor.getValue();
    chooseValue(bgColor, color);
    animateColor(map.ports.frames, before, color, (passing) => bgColor.setValue(passing), done);
  });
}

/** Gives every main branch a colour of its own. Switched off, the branches keep theirs. */
export function changeHasRainbowStyle(map: PMapDocument, hasRainbow = false): void {
  const { id } = map.hasRainbowStyle.field;
  edit(map, id, () => {
    chooseValue(map.hasRainbowStyle, hasRainbow);
    if (hasRainbow) map.topics.forEach(changeLineColorByRainbow);
    settleFollowers(map, id);
  });
  map.needsRender();
}
