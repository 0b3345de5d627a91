/** Where the tie between a topic and its parent leaves the parent and enters the topic. */
import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { ELBOW_END, type Tie } from '../../../shapes/ties.ts';
import { topicShape } from '../../../shapes/topicShapes.ts';
import { TieShape } from '../../properties/enums.ts';
import { isTopic, type TopicParent } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { isVertical, type Pin, PinSide } from './commonPin.ts';

/**
 * Directions in radians as on the screen, where y grows downwards: a quarter turn points down,
 * three quarters point up.
 */
const [RIGHT, DOWN, LEFT, UP] = [0, Math.PI / 2, Math.PI, 1.5 * Math.PI];

const meetingPointOf = ({ shape }: Topic) => topicShape(shape.getValue()).tiesMeet;

const bottomCorner = ({ box }: Topic, isLeft: boolean) =>
  isLeft ? box.rect.bottomLeft : box.rect.bottomRight;
const bottomMiddle = ({ box }: Topic) => new Point(box.center.x, box.rect.bottom);

/** Roots and callouts have ties on the side of each subtopic, other topics on the side opposite to their own tie. */
function leavesLeft(topic: Topic, childCenter: MapPoint): boolean {
  return topic.isSubtopic ? !topic.box.isTieOnLeft : childCenter.x < topic.box.center.x;
}

/** The child's centre is given, since the child may be about to move there. */
export function pinOut(topic: Topic, angle: number, child: Topic, childCenter: MapPoint): Pin {
  const { box } = topic;
  const at = (side: PinSide, direction: number): Pin => ({
    side,
    point: box.getClosestPoint(direction),
  });
  const towardsChild = () => at(PinSide.any, angle);
  // Callouts come first, so neither the meeting point of the parent's shape nor the tie shape of
  // its children counts for them.
  if (child.isCallout) return towardsChild();
  const meetingPoint = meetingPointOf(topic);
  if (meetingPoint === 'bottomCorners') {
    const isLeft = leavesLeft(topic, childCenter);
    return { side: isLeft ? PinSide.LB : PinSide.RB, point: bottomCorner(topic, isLeft) };
  }
  if (meetingPoint === 'bottomMiddle') return { side: PinSide.b, point: bottomMiddle(topic) };
  const onSide = (isLeft: boolean) => (isLeft ? at(PinSide.l, LEFT) : at(PinSide.r, RIGHT));
  switch (topic.tieShapeOfChildren) {
    case TieShape.curveTieShape:
    case TieShape.angleTieShape:
      // `angle` matters only for central and floating topics here; the others send these ties out
      // level, from one side for all their subtopics.
      return topic.isCentral || topic.isFloating ? towardsChild() : onSide(leavesLeft(topic, childCenter));
    case TieShape.elbowTieShape:
    case TieShape.roundedElbowTieShape: {
      const { left, right } = child.box.rect;
      // The child's box is widened by `ELBOW_END` on both sides, to leave room for the end of an
      // elbow. With a parent from 0 to 100, a child whose left edge is at 100 + `ELBOW_END` no
      // longer overlaps it, and the tie leaves on the right.
      const isOverOrUnder = right + ELBOW_END > box.rect.left && left - ELBOW_END < box.rect.right;
      if (!isOverOrUnder) return onSide(childCenter.x < box.center.x);
      return childCenter.y < box.center.y ? at(PinSide.t, UP) : at(PinSide.b, DOWN);
    }
    case TieShape.straightTieShape:
      // Without a common pin each straight tie leaves towards its own child.
      return box.commonPin ?? towardsChild();
    default:
      return towardsChild();
  }
}

interface Entry {
  readonly to: MapPoint;
  readonly entersLeft: boolean;
}

/**
 * The counterpart of `pinOut` at the topic's end, with the same precedence: callout, then meeting
 * point of the shape, then tie shape. `from` is where the tie leaves the parent, so that point has
 * to be known first.
 */
export function pinIn(topic: Topic, angle: number, parent: TopicParent, from: MapPoint): Entry {
  const { box } = topic;
  const { x } = box.center;
  const entersLeft = from.x < x;
  const at = (direction: number): Entry => ({ to: box.getClosestPoint(direction), entersLeft });
  if (topic.isCallout) return at(angle);
  const meetingPoint = meetingPointOf(topic);
  if (meetingPoint === 'bottomCorners') return { to: bottomCorner(topic, entersLeft), entersLeft };
  if (meetingPoint === 'bottomMiddle') return { to: bottomMiddle(topic), entersLeft };
  switch (parent.tieShapeOfChildren) {
    case TieShape.elbowTieShape:
    case TieShape.roundedElbowTieShape: {
      const { left, right, top } = box.rect;
      // The tie starts strictly between the topic's edges, so it comes from above or below.
      // `entersLeft` is then true in either half: in a box from 0 to 100, a start at 70 would
      // otherwise give false.
      if (left < from.x && from.x < right) return { ...at(from.y < top ? UP : DOWN), entersLeft: true };
      return at(entersLeft ? LEFT : RIGHT);
    }
    case TieShape.curveTieShape:
    case TieShape.angleTieShape:
      return at(entersLeft ? LEFT : RIGHT);
    default:
      return at(angle);
  }
}

/** What is drawn between a topic and its parent. */
export interface TopicTie extends Tie {
  readonly shape: TieShape;
  /** The side of the parent on which it leaves. */
  readonly side: PinSide;
  readonly entersLeft: boolean;
}

/**
 * Finds the start before the entry, which depends on it. A parent that is no topic has no pin: it
 * names the start itself, and the side stays `any`.
 */
export function tieBetween(parent: TopicParent, topic: Topic): TopicTie {
  const [parentCenter, center] = [parent.getAnchor(), topic.box.center];
  const angle = parentCenter.angle(center);
  const parentTopic = isTopic(parent) ? parent : null;
  const pin = parentTopic && pinOut(parentTopic, angle, topic, center);
  const from = pin?.point ?? parent.getTieStart(angle, topic, center);
  // The angle is taken the other way round here, from the topic back to its parent, so that the
  // closest point faces the parent.
  const entry = pinIn(topic, center.angle(parentCenter), parent, from);
  const side = pin?.side ?? PinSide.any;
  // A callout brings its own tie shape; other topics take the one that their parent sets for its
  // children.
  const shape = topic.isCallout ? topic.tieShape.getValue() : parent.tieShapeOfChildren;
  return { ...entry, from, angle, shape, side, vertical: isVertical(side) };
}
