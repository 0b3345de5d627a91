import { contrast, rgbOf } from '../../foundation/contrast.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { ITEM_LAYER } from '../../presentation/liveliness/fades.ts';
import { inkOf } from '../ink.ts';
import type { Pen } from '../pen.ts';

/** Boundaries that are selected have a line a little wider than their own. */
export const SELECTION = { color: '#6A76FF', extraWidth: 3 } as const;

const SELECTED = '0x6a76ff';
const TARGET = '0x009444';

/** Marks that differ less than so from what is beside them are hard to see. */
const VISIBLE = 3;
const WHITE = '0xffffff';

/** The line around the mark: it cannot be told from the map, unless that is too much like the mark itself. */
function rimOf(color: string, map: PMapDocument): string {
  const behind = map.bgColor.getValue();
  return inkOf(contrast(rgbOf(color), rgbOf(behind)) >= VISIBLE ? behind : WHITE).web;
}

export function markSelected(pen: Pen, { map, box, alphas }: PTopic): void {
  pen.fade(alphas[ITEM_LAYER.selection]);
  pen.frame(box.rect, inkOf(SELECTED).web, rimOf(SELECTED, map));
}

/** Marks what a dragged topic would be dropped on. */
export function markTarget(pen: Pen, { map, box }: PTopic): void {
  pen.resetAlpha();
  pen.frame(box.rect, inkOf(TARGET).web, rimOf(TARGET, map));
}
