/** Calculates the place of the guided tour's balloon, in page pixels. */
import { clamp } from '../../foundation/geometry/numbers.ts';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';

/** The padding around the text, and half the width of the arrow's base. */
export const INSET = 5;
const ARROW = 10;

export interface Balloon {
  readonly tip: Point;
  /** The ends of the arrow's base, on the edge of the box. */
  readonly base: readonly [Point, Point];
  readonly box: Rect;
}

/** A rectangle, a circle, both, or none. */
export interface Hole {
  readonly rect: Rect | null;
  readonly center: Point | null;
  readonly radius: number;
}

/** The rectangle of a hole, or the box around its circle. */
export const frameOf = ({ rect, center, radius }: Hole): Rect | null =>
  rect?.getCopy() ?? (center && Rect.around(center).grownBy(radius));

type BalloonSide = 'up' | 'down' | 'left' | 'right';

/** The direction from the hole to the balloon. */
const DIRECTIONS: Readonly<Record<BalloonSide, Point>> = {
  up: new Point(0, -1),
  down: new Point(0, 1),
  left: new Point(-1, 0),
  right: new Point(1, 0),
};

/** The sides to try one after the other, until one has room. */
const OTHERS: Readonly<Record<BalloonSide, readonly BalloonSide[]>> = {
  up: ['up', 'down', 'right', 'left'],
  down: ['down', 'up', 'right', 'left'],
  left: ['left', 'right', 'up', 'down'],
  right: ['right', 'left', 'up', 'down'],
};

const isSide = (direction: string): direction is BalloonSide => direction in DIRECTIONS;

/** The middle of one side of a rectangle. */
const edge = ({ width, height }: Rect, center: Point, { x, y }: Point) =>
  center.plus(new Point((x * width) / 2, (y * height) / 2));

function at(tip: Point, side: BalloonSide, text: Rect): Balloon {
  const direction = DIRECTIONS[side];
  const foot = tip.plus(direction.times(ARROW));
  const across = new Point(Math.abs(direction.y) * INSET, Math.abs(direction.x) * INSET);
  const box = new Rect(0, 0, text.width + 2 * INSET, text.height + 2 * INSET);
  box.setCenter(edge(box, foot, direction));
  return { tip, base: [foot.minus(across), foot.plus(across)], box };
}

/** Moves the box into the window. */
function movedInto({ box, ...arrow }: Balloon, page: Rect): Balloon {
  const inside = box.getCopy();
  inside.setPosition(
    new Point(clamp(box.x, 0, page.width - box.width), clamp(box.y, 0, page.height - box.height)),
  );
  return { ...arrow, box: inside };
}

/** Whether the arrow still touches the box, and the box covers nothing that must stay visible. */
const isUsable = ({ base, box }: Balloon, keepClear: readonly Rect[]) =>
  base.every((end) => box.contains(end)) && !keepClear.some((place) => box.isIntersecting(place));

/**
 * Takes the size of the text, the area of the page and the place of the exit. If the given side has no room, the balloon goes
 * to another one. Returns null if the direction needs a hole and there is none.
 */
export function placeBalloon(
  direction: string,
  hole: Hole,
  text: Rect,
  page: Rect,
  exit: Rect,
): Balloon | null {
  if (direction === 'center-up') {
    return movedInto(at(new Point(page.width / 2, (page.height / 2) * 0.4), 'up', text), page);
  }
  if (direction === 'center') {
    if (!hole.rect) return null;
    const { x, y } = hole.rect.getCenter();
    return movedInto(at(new Point(x, y * 0.4), 'up', text), page);
  }
  const frame = frameOf(hole);
  if (!frame) return null;
  // If the hole extends beyond the window, the arrow points at its visible part.
  if (frame.isIntersecting(page)) frame.clipTo(page);
  const told = isSide(direction) ? direction : 'up';
  const tries = OTHERS[told].map((side) =>
    movedInto(at(edge(frame, frame.getCenter(), DIRECTIONS[side]), side, text), page),
  );
  return tries.find((balloon) => isUsable(balloon, [exit, frame])) ?? tries[0] ?? null;
}
