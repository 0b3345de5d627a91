/** Positions of topics and of relationships' curve handles, between their stored texts and points. */
import { clamp } from '../../foundation/geometry/numbers.ts';
import { type MapPoint, Point, PolarPoint } from '../../foundation/geometry/point.ts';
import { LayoutType } from '../properties/enums.ts';
import type { TopicRecord } from './topicRecord.ts';

/** No map is that large. A topic further out comes from a damaged number, and its lines would take minutes to draw. */
const FARTHEST = 2_000_000;

/** False for places that only a damaged text can give. */
export const isOnMap = ({ x, y }: MapPoint): boolean => Math.abs(x) <= FARTHEST && Math.abs(y) <= FARTHEST;

const readable = (coordinate: number) =>
  Number.isFinite(coordinate) ? clamp(coordinate, -FARTHEST, FARTHEST) : 0;

interface LoadingInto {
  layout: LayoutType;
  /** The setting `balanceTheBalancedImproved`. */
  balanceTheBalancedImproved: boolean;
  /** The topic is a callout of a relationship or a boundary. */
  hangsOnLine: boolean;
}

/** Where a stored topic goes: the top left corner of its shape. */
export function loadPosition(
  { posReal, posDesired }: Pick<TopicRecord, 'posReal' | 'posDesired'>,
  into: LoadingInto,
): MapPoint {
  const { layout, balanceTheBalancedImproved, hangsOnLine } = into;
  const useDesired = layout === LayoutType.freeLayoutType && !balanceTheBalancedImproved && !hangsOnLine;
  const point = Point.parseOptional(useDesired ? posDesired : posReal) ?? new Point();
  return new Point(readable(point.x), readable(point.y));
}

/** `parentCenter` is given for a callout of a relationship or a boundary: its `posDesired` is relative to that point. */
export function storedPositions(
  position: MapPoint,
  parentCenter?: MapPoint,
): Pick<TopicRecord, 'posReal' | 'posDesired' | 'freeDesired'> {
  const text = position.toString();
  const posDesired = parentCenter ? position.minus(parentCenter).toString() : text;
  return { posReal: text, posDesired, freeDesired: text };
}

/** A curve handle: a polar offset that turns with the curve, or an offset from the centre of the item at its end. */
type StoredHandle = { polar: PolarPoint } | { fromCenter: Point };

/** Returns undefined for an unreadable text: the handle then takes its default place. */
export function readHandle(text: string | undefined): PolarPoint | undefined {
  const polar = PolarPoint.parseOptional(text);
  const isReadable = polar && Number.isFinite(polar.angle) && Math.abs(polar.distance) <= FARTHEST;
  return isReadable ? polar : undefined;
}

/** Reads a handle from one of the two forms in which maps store it. */
export function storedHandle(
  polarText: string | undefined,
  offsetText: string | undefined,
): StoredHandle | undefined {
  const polar = readHandle(polarText);
  if (polar) return { polar };
  const fromCenter = Point.parseOptional(offsetText);
  if (!fromCenter || !Number.isFinite(fromCenter.x + fromCenter.y)) return undefined;
  return fromCenter.equals(new Point()) ? undefined : { fromCenter };
}
