import { ITEM_LAYER, type Opacity } from '../../animation/fades.ts';
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { PinSide } from '../../model/live/measures/commonPin.ts';
import { lineWidth } from '../../model/live/measures/penWidths.ts';
import type { TopicTie } from '../../model/live/measures/tiePins.ts';
import { TieShape } from '../../model/properties/enums.ts';
import type { OutlinePath } from '../../shapes/outlinePath.ts';
import { tiePath } from '../../shapes/ties.ts';
import { inkOf } from '../canvas/ink.ts';
import type { FigureTarget, Pen } from '../canvas/pen.ts';

interface Band {
  readonly tie: TopicTie;
  readonly width: number;
  readonly startsHidden: boolean;
  readonly path: OutlinePath | null;
}

/** The cached figures of ties. They stay valid while the map is moved and zoomed, and while other topics are dragged. */
const bands = new WeakMap<Topic, Band>();

/** Everything on which the look of a tie depends. */
export interface TieDrawing {
  readonly tie: TopicTie;
  readonly path: OutlinePath | null;
  readonly width: number;
  readonly color: string;
  readonly opacity: Opacity | undefined;
}

/** Below this opacity, a tie changes no pixel. Not drawn, since each change of a tie redraws all the others that it crosses. */
const MIN_OPACITY = 1 / 512;

const canBeSeen = ({ box, opacities }: Topic) =>
  box.tie !== null && (opacities[ITEM_LAYER.tie] ?? 1) > MIN_OPACITY;

export function tieDrawing(topic: Topic): TieDrawing | null {
  const { tie } = topic.box;
  if (!tie || !canBeSeen(topic)) return null;
  const width = lineWidth(topic.tieWidth.getValue());
  const opacity = topic.opacities[ITEM_LAYER.tie];
  return { tie, path: pathOf(topic, tie, width), width, color: topic.lineColor.getValue(), opacity };
}

/** Whether two ties look the same, if moves by no more than `unseen` don't count. */
export const isSameDrawing = (a: TieDrawing | null, b: TieDrawing | null, unseen = 0): boolean =>
  a !== null &&
  b !== null &&
  (a.path === b.path || (a.path !== null && b.path !== null && a.path.isWithin(unseen, b.path))) &&
  a.width === b.width &&
  a.color === b.color &&
  a.opacity === b.opacity;

/** The line from a topic to its parent. */
export function drawTie(pen: Pen, topic: Topic): void {
  if (!canBeSeen(topic)) return;
  const { web, alpha } = inkOf(topic.lineColor.getValue());
  pen.castShadow();
  pen.fade(topic.opacities[ITEM_LAYER.tie], alpha);
  pen.setCap('round');
  fillTie(pen, topic, web);
  pen.setCap();
  pen.resetAlpha();
  pen.endShadow();
}

/** Draws the figure only, also for the 3D scene. Thin ties, and those with round corners, are lines, others filled bands. */
export function fillTie(target: FigureTarget, topic: Topic, color: string): void {
  const { tie } = topic.box;
  const width = lineWidth(topic.tieWidth.getValue());
  const path = tie && pathOf(topic, tie, width);
  if (path?.isClosed) target.fillPath(path, color);
  else if (path) target.strokePath(path, color, width);
}

function pathOf(topic: Topic, tie: TopicTie, width: number): OutlinePath | null {
  const startsHidden = startsUnderParent(topic, tie);
  const known = bands.get(topic);
  if (known && known.width === width && known.startsHidden === startsHidden && isSameLine(known.tie, tie)) {
    return known.path;
  }
  const drawn =
    verticalTieOf(topic, tie) ?? (startsHidden ? { ...tie, from: startUnderParent(tie, width, topic) } : tie);
  const path = tiePath(drawn.shape, drawn, width);
  bands.set(topic, { tie, width, startsHidden, path });
  return path;
}

export const isSameLine = (a: TopicTie, b: TopicTie) =>
  a === b ||
  (a.from.equals(b.from) &&
    a.to.equals(b.to) &&
    a.angle === b.angle &&
    a.shape === b.shape &&
    a.vertical === b.vertical);

const SLANTED: ReadonlySet<TieShape> = new Set([
  TieShape.curveTieShape,
  TieShape.angleTieShape,
  TieShape.straightTieShape,
]);
const ELBOWS: ReadonlySet<TieShape> = new Set([TieShape.elbowTieShape, TieShape.roundedElbowTieShape]);

/** Whether the parent covers the part of the tie that lies inside it. */
function startsUnderParent({ parentTopic }: Topic, { shape }: TopicTie): boolean {
  if (!parentTopic || !SLANTED.has(shape) || parentTopic.box.outline.shape.unlined) return false;
  return inkOf(parentTopic.fillColor.getValue()).alpha === 1;
}

/**
 * A slanted band begins under the parent: its square end would leave a notch at the parent's line. One that comes
 * straight from the middle may leave at a flat angle, and so has to begin further in.
 */
function startUnderParent({ from, angle, side }: TopicTie, width: number, { parent }: Topic): MapPoint {
  const room = side === PinSide.any && parent ? from.distanceTo(parent.getAnchor()) : 0;
  const direction = Math.max(width, Math.min(3 * width, room));
  return new Point(from.x - direction * Math.cos(angle), from.y - direction * Math.sin(angle));
}

/** Makes a tie with an elbow straight if it starts right above or below the topic: its bend would lie on the topic's edge. */
function verticalTieOf({ box }: Topic, tie: TopicTie): TopicTie | null {
  const { from, to, shape, vertical } = tie;
  const { left, right, top, bottom } = box.rect;
  if (!vertical || !ELBOWS.has(shape) || from.x <= left || from.x >= right) return null;
  const comesFromAbove = from.y < to.y;
  // Ends at the near side, so that it doesn't cross the text of a topic that is only underlined.
  const nearSide = comesFromAbove ? top : bottom;
  const edge = box.getClosestPoint(box.center.angle(new Point(from.x, nearSide)));
  const angle = comesFromAbove ? Math.PI / 2 : -Math.PI / 2;
  const end = (box.forcedTieEnd ?? edge).y;
  return { ...tie, shape: TieShape.straightTieShape, to: new Point(from.x, end), angle };
}
