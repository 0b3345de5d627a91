/** Letters are wider on some computers than where a map was stored. Its columns stay even there, and as far from each other. */
import { Point } from '../../../foundation/point.ts';
import { storedWidth } from '../../records/storedWidth.ts';
import { isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { drawnWidth } from '../measures/drawnWidth.ts';
import { hangsOn, isMapItem } from '../walks.ts';

/** A topic's edges as they were stored, and how much further to the right each of them belongs here. */
interface Edges {
  readonly left: number;
  readonly right: number;
  readonly leftWay: number;
  readonly rightWay: number;
  /** It is reached from its right, and grows to the left. */
  readonly isLeft: boolean;
}

const middleOf = ({ left, right }: Pick<Edges, 'left' | 'right'>) => (left + right) / 2;

/** A topic goes along with the edge of its parent beside which it stands. One above or below it stays at its beginning. */
function wayBeside(host: Edges, { left, right }: Pick<Edges, 'left' | 'right'>): number {
  const isOnRight = left >= host.right || (host.isLeft && right > host.left);
  return isOnRight ? host.rightWay : host.leftWay;
}

export function fitToLetters({ topics }: PMapDocument): void {
  const placed = new Map<unknown, Edges>();
  // Each comes after what it hangs on.
  for (const topic of topics) {
    const { box, parent, isCallout, message } = topic;
    const { left, top, width: here } = box.rect;
    const known = storedWidth(message.getValue());
    // It is written anew with each record.
    if (known !== undefined) message.setNullableValue(undefined);
    const width = known ?? here;
    const stood = { left, right: left + width };
    const grown = drawnWidth(topic) === undefined ? 0 : Math.round(here) - Math.round(width);
    const host = placed.get(parent);
    const isLeft = host ? (isCallout ? host.isLeft : middleOf(stood) <= middleOf(host)) : false;
    const way = host ? wayBeside(host, stood) : wayOfLine(topic, placed);
    const leftWay = isLeft ? way - grown : way;
    placed.set(topic, { ...stood, isLeft, leftWay, rightWay: leftWay + grown });
    if (leftWay !== 0) box.setPosition(new Point(left + leftWay, top));
  }
}

/** What hangs on a line or boundary goes along with the topics there. */
function wayOfLine({ parent }: PTopic, placed: ReadonlyMap<unknown, Edges>): number {
  const ends = isMapItem(parent) ? hangsOn(parent).filter(isTopic) : [];
  const ways = ends.map((end) => placed.get(end)?.leftWay ?? 0);
  return Math.round(ways.reduce((sum, way) => sum + way / ways.length, 0));
}
