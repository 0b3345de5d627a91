/** Finds faults in the layout of a map that make it hard to read. */
import { isThroughOrAround } from '../../../foundation/geometry/hull.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import type { PathTarget } from '../../../shapes/outlinePath.ts';
import { tiePath } from '../../../shapes/ties.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { updateOutlines } from '../measures/boundaryOrder.ts';
import { branchOf, branchWithCallouts } from '../walks.ts';

const visibleOf = (map: MindMap) => map.topics.filter(({ isVisible }) => isVisible);
const nameOf = ({ text, box }: Topic) => `"${text.getValue()}" (${box.rect})`;

/** Pairs of topics that cover each other. */
export function coveredTopics(map: MindMap): string[] {
  const topics = visibleOf(map);
  return topics.flatMap((topic, index) =>
    topics
      .slice(index + 1)
      .filter(({ box }) => box.rect.isIntersecting(topic.box.rect))
      .map((other) => `${nameOf(topic)} and ${nameOf(other)}`),
  );
}

/** Texts that are crossed by the tie between another topic and its parent. Ties of callouts are not checked. */
export function crossedTexts(map: MindMap): string[] {
  const topics = visibleOf(map);
  return topics
    .filter(({ isSubtopic }) => isSubtopic)
    .flatMap((topic) => {
      const line = pointsOfTie(topic);
      return topics
        .filter((other) => {
          const { text } = other.box.measures;
          const { x, y } = other.box.position;
          return other !== topic && line.some((point) => text.contains(point.minus(new Point(x, y))));
        })
        .map((other) => `${nameOf(other)} by the line to ${nameOf(topic)}`);
    });
}

/** Texts that a boundary crosses or encloses, though their topics do not belong to it. */
export function enclosedTexts(map: MindMap): string[] {
  updateOutlines(map);
  return map.boundaries
    .filter(({ isVisible }) => isVisible)
    .flatMap((boundary) => {
      const inside = new Set(boundary.enclosed.flatMap(branchWithCallouts));
      const { inner } = boundary.outline;
      return visibleOf(map)
        .filter((topic) => !inside.has(topic) && isThroughOrAround(inner, topic.box.rect))
        .map((topic) => `${nameOf(topic)} by the boundary around ${boundary.enclosed.map(nameOf)}`);
    });
}

const STEPS = Array.from({ length: 33 }, (_, step) => step / 32);

/** Points along the middle of the tie to the parent. */
function pointsOfTie({ box }: Topic): Point[] {
  const points: Point[] = [];
  const curve = (...[a, b, c, d]: readonly [Point, Point, Point, Point]) => {
    const between = (p: Point, q: Point, t: number) =>
      new Point(p.x + t * (q.x - p.x), p.y + t * (q.y - p.y));
    for (const t of STEPS) {
      const [ab, bc, cd] = [between(a, b, t), between(b, c, t), between(c, d, t)];
      points.push(between(between(ab, bc, t), between(bc, cd, t), t));
    }
  };
  const last = () => points.at(-1) ?? new Point();
  const target: PathTarget = {
    moveTo: (x, y) => points.push(new Point(x, y)),
    lineTo: (x, y) => curve(last(), last(), new Point(x, y), new Point(x, y)),
    quadraticCurveTo: (cx, cy, x, y) => curve(last(), new Point(cx, cy), new Point(cx, cy), new Point(x, y)),
    bezierCurveTo: (ax, ay, bx, by, x, y) =>
      curve(last(), new Point(ax, ay), new Point(bx, by), new Point(x, y)),
    arc: () => {},
    closePath: () => {},
  };
  const { tie } = box;
  if (tie) tiePath(tie.shape, tie, 1)?.draw(target);
  return points;
}

const byHeight = (a: Topic, b: Topic) => a.box.center.y - b.box.center.y;

/** The subtopics on each side of each topic, from top to bottom. */
export const columnsIn = ({ topics }: MindMap, of: readonly Topic[] = topics): Topic[][] =>
  of.flatMap(({ children, box }) =>
    [true, false].map((isLeft) =>
      children.filter((child) => child.box.center.x < box.center.x === isLeft).sort(byHeight),
    ),
  );

/** Takes what `columnsIn` returned earlier. Returns the columns whose topics are in another order now. */
export const disorderedColumns = (columns: readonly Topic[][]): string[] =>
  columns
    .filter((column) => column.toSorted(byHeight).some((topic, i) => topic !== column[i]))
    .map((column) => column.map(nameOf).join(', '));

/** Pairs of neighbouring branches of one parent that are less than 24 map units apart. Two single topics may be closer. */
export const crowdedBranches = (map: MindMap): string[] =>
  columnsIn(map).flatMap((column) =>
    column.slice(1).flatMap((topic, i) => {
      const [above, below] = [column[i], topic].map((each) =>
        each ? branchOf(each).filter(({ isVisible }) => isVisible) : [],
      );
      if (!above || !below || above.length + below.length < 3) return [];
      const isCrowded = above.some(({ box: { rect: a } }) =>
        below.some(({ box: { rect: b } }) => a.left < b.right && b.left < a.right && b.top - a.bottom < 23.9),
      );
      return isCrowded ? [`${above.map(nameOf)[0]} and ${nameOf(topic)}`] : [];
    }),
  );

/** Topics that are not level with the middle of their subtopics on one side. Roots are left out: they arrange theirs freely. */
export const leaningSides = (map: MindMap): string[] =>
  map.topics
    .filter(({ isCentral, isFloating }) => !isCentral && !isFloating)
    .flatMap((topic) =>
      columnsIn(map, [topic]).flatMap((column) => {
        const [first, last] = [column[0], column.at(-1)];
        if (!first || !last) return [];
        const off = (first.box.center.y + last.box.center.y) / 2 - topic.box.center.y;
        return Math.abs(off) > 3 ? [`${nameOf(topic)} by ${off}`] : [];
      }),
    );
