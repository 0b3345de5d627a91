/**
 * Change records have places in whole numbers. For its own steps, a page also remembers the exact ones, so that undo and redo
 * bring items back exactly.
 */
import { Point } from '../foundation/geometry/point.ts';
import { isOnMap } from '../model/records/positions.ts';

export const exactText = (value: string | Point): string =>
  value instanceof Point ? `${value.x},${value.y}` : value;

/** Reads the whole numbers of other pages and programs too. */
export function readPlace(text: string | undefined): Point | undefined {
  if (!text) return undefined;
  const [x = '', y = '0'] = text.split(',');
  const place = new Point(Number.parseFloat(x), Number.parseFloat(y));
  return isOnMap(place) ? place : undefined;
}
