import { withStandIn } from '../../../view2d/fontStack.ts';

const known = new Map<string, number>();

/** How far below the top of its row the map draws the line on which the letters of a font stand. */
export function baselineOf(font: string): number {
  const measured = known.get(font) ?? measure(font);
  known.set(font, measured);
  return measured;
}

function measure(font: string): number {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) return 0;
  context.font = withStandIn(font);
  const heightAbove = (line: CanvasTextBaseline) => {
    context.textBaseline = line;
    return context.measureText('H').actualBoundingBoxAscent;
  };
  return heightAbove('alphabetic') - heightAbove('top');
}
