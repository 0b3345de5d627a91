/**
 * The callouts of relationships and boundaries have their places on the map. Each place also tells where the line was then, so that
 * everybody can see whether somebody has moved the line without knowing of the callout.
 */
import { Point } from '../../foundation/geometry/point.ts';
import { SPACING } from '../../model/live/clearance/column.ts';
import { isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { middleOfEnds, topicsAt } from '../../model/live/placement/offsetWithLine.ts';
import { dependenciesOf } from '../../model/live/walks.ts';

/** Up to this distance, a callout is still beside its line, and the fonts of two pages may make such a difference, too. */
const NEAR = SPACING.callout;

/** The topics to which the line of a callout leads. Empty for all topics that hang on no line. */
export const endsOfLine = (callout: Topic): readonly Topic[] =>
  topicsAt(dependenciesOf(callout).flatMap((line) => (isTopic(line) ? [] : dependenciesOf(line))));

/** The middle between the ends of a callout's line. Undefined for all other topics. */
export function textOfLine(callout: Topic): string | undefined {
  const ends = endsOfLine(callout);
  return ends.length > 0 ? String(middleOfEnds(ends)) : undefined;
}

/**
 * How far a callout has to go with its line, which was where `text` says when the callout was put there. Undefined if it is still beside
 * the line, or would not come nearer.
 */
export function wayToLine(callout: Topic, text: string): Point | undefined {
  const { center } = callout.box;
  const now = middleOfEnds(endsOfLine(callout));
  const way = now.minus(Point.parse(text));
  const isNearer = center.plus(way).distanceTo(now) < center.distanceTo(now);
  return way.length > NEAR && isNearer ? way : undefined;
}
