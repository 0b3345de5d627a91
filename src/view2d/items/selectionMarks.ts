import { ITEM_LAYER } from '../../animation/fades.ts';
import { contrast, rgbOf } from '../../foundation/colors/contrast.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { boundaryPath } from '../../shapes/boundaryOutlines.ts';
import { inkOf } from '../canvas/ink.ts';
import type { Pen } from '../canvas/pen.ts';

const SELECTED = '0x6a76ff';
const TARGET = '0x009444';

/** The contrast that a mark needs to what is beside it, to be clearly visible. */
const VISIBLE = 3;
const WHITE = '0xffffff';

/** The colour of the line around a mark: the map's background colour, or white if the mark would be hard to see on that. */
function rimOf(color: string, map: MindMap): string {
  const behind = map.bgColor.getValue();
  return inkOf(contrast(rgbOf(color), rgbOf(behind)) >= VISIBLE ? behind : WHITE).web;
}

export const showsSelected = ({ isSelected, map }: MapItem): boolean =>
  isSelected && !map.overlays.isPresented;

export function markSelected(pen: Pen, { map, box, opacities }: Topic): void {
  pen.fade(opacities[ITEM_LAYER.selection]);
  pen.frame(box.rect, inkOf(SELECTED).web, rimOf(SELECTED, map));
}

/** How much wider the mark of a selected boundary is than its own line. */
const EXTRA_WIDTH = 3;

export function markSelectedBoundary(pen: Pen, { map, outline, lineThick, opacities }: Boundary): void {
  const path = boundaryPath(outline, lineThick + 2 + EXTRA_WIDTH / 2);
  if (!path) return;
  pen.fade(opacities[ITEM_LAYER.selection]);
  pen.mark(path, inkOf(SELECTED).web, rimOf(SELECTED, map), 2 * lineThick + EXTRA_WIDTH);
}

/** Marks what a dragged topic would be dropped on. */
export function markTarget(pen: Pen, { map, box }: Topic): void {
  pen.resetAlpha();
  pen.frame(box.rect, inkOf(TARGET).web, rimOf(TARGET, map));
}
