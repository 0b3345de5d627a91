/** Letters are wider on some computers than where a map was stored. Its columns stay even there, and as far from each other. */
import { Point } from '../../../foundation/point.ts';
import { noteOfOthers, storedWidth } from '../../records/storedWidth.ts';
import { isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { drawnWidth, signOfContent } from '../measures/drawnWidth.ts';
import { hangsOn, isMapItem } from '../walks.ts';

/** Where a topic's edges were stored, and how much further to the right each of them belongs here. */
interface Edges {
  readonly left: number;
  readonly right: number;
  readonly leftWay: number;
  readonly rightWay: number;
  /** It is reached from its right, and grows to the left. */
  readonly isLeft: boolean;
}

export function fitToLetters({ topics }: PMapDocument): void {
  const placed = new Map<unknown, Edges>();
  // Other programs and earlier versions have stored no widths.
  if (topics.every(({ message }) => noteOfOthers(message.getValue()) !== undefined)) return;
  // Each comes after what it hangs on.
  for (const topic of topics) {
    const { box, parent, isCallout, message } = topic;
    const { x: left, y } = box.position;
    const note = message.getNullableValue();
    const stored = storedWidth(note, signOfContent(topic));
    // It is written anew with each record.
    message.setNullableValue(noteOfOthers(note));
    const here = Math.round(drawnWidth(topic) ?? stored ?? box.size.width);
    const right = left + (stored ?? here);
    const grown = here - (stored ?? here);
    const host = placed.get(parent);
    const isOnLeft = host !== undefined && left + right <= host.left + host.right;
    const isLeft = isCallout ? host?.isLeft === true : isOnLeft;
    const way = host ? wayBeside(host, left, right) : wayOfLine(topic, placed);
    const leftWay = isLeft ? way - grown : way;
    placed.set(topic, { left, right, isLeft, leftWay, rightWay: leftWay + grown });
    if (leftWay !== 0) box.setPosition(new Point(left + leftWay, y));
  }
}

/** A topic goes along with the edge of its host beside which it stands, and above or below it with the one where that begins. */
function wayBeside(host: Edges, left: number, right: number): number {
  const isBeside = left >= host.right || right <= host.left;
  const isAtRight = isBeside ? left >= host.right : host.isLeft;
  return isAtRight ? host.rightWay : host.leftWay;
}

/** What hangs on a line or boundary goes along with the topics there. */
function wayOfLine({ parent }: PTopic, placed: ReadonlyMap<unknown, Edges>): number {
  const ends = isMapItem(parent) ? hangsOn(parent).filter(isTopic) : [];
  const ways = ends.map((end) => placed.get(end)?.leftWay ?? 0);
  return Math.round(ways.reduce((sum, way) => sum + way / ways.length, 0));
}
