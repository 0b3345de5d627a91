/*
 * Checks where ties leave and enter topics, how they follow moves, and where the fold sign is
 * drawn and hit. `sample` places a centre, a main topic and its subtopics; a test then moves or
 * restyles them and reads `box.tie` again. Ties are cached and compared with `TopicArea.moves`
 * when read, so the second reading also checks that a change reaches the cached tie.
 */
import { expect, test } from 'vitest';
import { Point, Size } from '../../../foundation/geometry/point.ts';
import { TieShape, TopicShape, TopicType } from '../../properties/enums.ts';
import { FoldSign } from '../../properties/viewEnums.ts';
import { Topic } from '../items/topic.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { offsetBeside, PinSide } from './commonPin.ts';

/**
 * `any` is a value of `PinSide` here, not a wildcard: a tie with another side does not match it.
 */
const { l, r, t, b, LB, RB, any } = PinSide;
/**
 * Centres are set to y = 0, but the y of a tie is derived from measured heights, so rounding is
 * allowed for.
 */
const level = expect.closeTo(0);

/** C is the centre, M a main topic to its right, and the topics on M stand where `at` says, seen from M. */
function sample(tieShape: TieShape, ...at: [x: number, y: number][]) {
  const { map } = openTestMap('C\n  M');
  const [C, M] = map.topics as [Topic, Topic];
  for (const topic of [C, M]) topic.tieShape.setValue(tieShape);
  C.box.setCenter(new Point(0, 0));
  M.box.setCenter(new Point(300, 0));
  const children = at.map(([x, y]) => {
    const child = new Topic(map, { topicType: TopicType.topicElement }, M);
    child.box.setCenter(new Point(300 + x, y));
    return child;
  });
  return { map, C, M, children, first: children[0] as Topic };
}

test('curved ties go on from the tie above, on the far side', () => {
  const { C, M, first } = sample(TieShape.curveTieShape, [-60, 90]);
  const { rect } = M.box;
  expect(M.box.tie).toMatchObject({
    entersLeft: true,
    side: any,
    vertical: false,
    to: { x: rect.left, y: level },
  });
  expect(first.box.tie).toMatchObject({ side: r, from: { x: rect.right, y: level } });
  // The ties of all topics below follow at once when the centre moves to the other side.
  C.box.setCenter(new Point(600, 0));
  // C alone has moved, so `movedAt` of M and of `first` is unchanged. M's tie is renewed because
  // its parent moved, that of `first` because M's `isTieOnLeft` no longer equals the remembered
  // `#wasParentTieOnLeft`.
  expect([M.box.isTieOnLeft, first.box.tie?.side, M.box.pinOut?.side]).toEqual([false, l, l]);
  // A tie that comes from the left would still enter on the left.
  expect(M.getTieEnd(Math.PI, C, new Point(0, 0))).toMatchObject({ x: rect.left, y: level });
});

test('a tie runs between the ends that it is given', () => {
  const { M } = sample(TieShape.curveTieShape);
  const [from, to] = [new Point(10, 20), new Point(30, 40)];
  // `tie` reads both fields whenever it is asked and puts them into a copy, so they work without
  // `markMoved` and leave the cached tie as it was.
  Object.assign(M.box, { forcedTieStart: from, forcedTieEnd: to });
  expect(M.box.tie).toMatchObject({ from, to });
});

test('underlined topics are tied at their bottom corners, dots at their middle', () => {
  const { C, M } = sample(TieShape.curveTieShape);
  for (const topic of [C, M]) topic.shape.setValue(TopicShape.underlineShape);
  expect(M.box.tie).toMatchObject({ from: C.box.rect.bottomRight, to: M.box.rect.bottomLeft, side: RB });
  M.box.setCenter(new Point(-300, 0));
  expect(M.box.tie).toMatchObject({ from: C.box.rect.bottomLeft, to: M.box.rect.bottomRight, side: LB });
  C.shape.setValue(TopicShape.dot);
  expect(M.box.tie).toMatchObject({ from: { x: C.box.center.x, y: C.box.rect.bottom }, side: b });
});

test('elbows run down to a topic that stands under its parent, or nearly so', () => {
  const { M, first } = sample(TieShape.elbowTieShape, [0, 90]);
  expect(first.box.tie).toMatchObject({ side: b, vertical: true, to: { y: first.box.rect.top } });
  // `setPosition` places the left top corner, so 5 and 12 are the gaps between M's right edge and
  // the subtopic. At 5 it still counts as standing above M, at 12 as beside it.
  first.box.setPosition(new Point(M.box.rect.right + 5, -90));
  expect(first.box.tie?.side).toBe(t);
  first.box.setPosition(new Point(M.box.rect.right + 12, -90));
  expect(first.box.tie).toMatchObject({ side: r, vertical: false });
});

// Offsets count from M's centre at (300, 0), so [100, 0] puts a subtopic at (400, 0). `any` is
// expected where no single side suits all subtopics.
test.each<[string, [x: number, y: number][], PinSide]>([
  ['one to the right', [[100, 0]], r],
  ['one below', [[0, 80]], b],
  ['one on a diagonal', [[80, 80]], any],
  [
    'two at the right',
    [
      [100, -10],
      [100, 10],
    ],
    r,
  ],
  [
    'two above',
    [
      [-50, -80],
      [50, -80],
    ],
    t,
  ],
  [
    'two in one corner',
    [
      [-100, -30],
      [-100, -60],
    ],
    l,
  ],
  [
    'two across from each other',
    [
      [-100, -30],
      [100, 30],
    ],
    any,
  ],
  [
    'three around',
    [
      [-100, -30],
      [100, 30],
      [100, -30],
    ],
    any,
  ],
])('straight ties leave on one side of a topic: %s', (_name, at, side) => {
  const { children } = sample(TieShape.straightTieShape, ...at);
  // The side depends on all siblings together. That is why `#updateTie` compares straight ties
  // with the parent's `#lastMove`, which also counts moves of its subtopics.
  for (const { box } of children) expect(box.tie?.side).toBe(side);
});

test('straight ties end at the figure, not at its rectangle', () => {
  const { M, first } = sample(TieShape.straightTieShape, [-100, -30], [-100, -60]);
  M.shape.setValue(TopicShape.parallelogramShape);
  // Both subtopics lie to the left, so their ties share a point on M's left side. At the height of
  // the centre, the slanted side runs 10 units inside the rectangle.
  expect(first.box.tie?.from).toMatchObject({ x: M.box.rect.left + 10, y: M.box.center.y });
  M.shape.setValue(TopicShape.factoryShape);
  expect(first.box.tie?.from).toMatchObject({ x: M.box.rect.left, y: M.box.center.y + 14 });
});

test('a tie is hit where it runs now, unless it is hidden', () => {
  const { C, M } = sample(TieShape.straightTieShape);
  const between = new Point(150, 0);
  expect(M.box.tieMiddleNear(between, 5)).not.toBeNull();
  M.box.setCenter(new Point(0, 300));
  expect(M.box.tieMiddleNear(between, 5)).toBeNull();
  // Shows that the null before came from the distance: the tie now runs from (0, 0) to (0, 300),
  // through this point.
  expect(M.box.tieMiddleNear(new Point(0, 150), 5)).not.toBeNull();
  C.tieShape.setValue(TieShape.noTieShape);
  expect(M.box.tieMiddleNear(new Point(0, 150), 5)).toBeNull();
});

test('a callout has its own tie, and so have its subtopics', () => {
  const { map, M } = sample(TieShape.elbowTieShape, [0, 90]);
  const callout = new Topic(
    map,
    { topicType: TopicType.calloutElement, tieShape: TieShape.curveTieShape },
    M,
  );
  const below = new Topic(map, { topicType: TopicType.topicElement }, callout);
  callout.box.setCenter(new Point(200, -100));
  below.box.setCenter(new Point(100, -100));
  // The shape is the callout's own, but `vertical` comes from M's `pinOut`: `first` stands right
  // below M, so its elbow leaves at the bottom.
  expect(callout.box.tie).toMatchObject({ shape: TieShape.curveTieShape, vertical: true });
  expect(below.box.tie?.side).toBe(l);
});

test('the fold sign shows on folded topics and near the user, and is hit at all times', () => {
  const { M, first } = sample(TieShape.curveTieShape, [100, 0]);
  const { right } = M.box.rect;
  // The far corner of the larger hit area. The sign is 10 by 10 with its left top corner at
  // (right, -5), so the area runs from right - 10 to right + 20 and from -5 to 25.
  const below = new Point(right + 20, 25);
  expect([M.box.foldSign, M.box.getFoldSignRect()]).toEqual([FoldSign.minus, null]);
  expect(M.box.isFoldSignHit(below)).toBe(true);
  M.map.overlays.hoveredTopic = M;
  expect(M.box.getFoldSignRect()).toMatchObject({ left: right, top: -5, width: 10 });
  M.map.overlays.hoveredTopic = null;
  M.collapsed.setValue(true);
  expect([M.box.foldSign, M.box.getFoldSignRect()?.left]).toEqual([FoldSign.plus, right]);
  // Without subtopics there is no `pinOut`, so there is no place for a sign either, although
  // `foldSign` differs from `minus`.
  expect([first.box.foldSign, first.box.getFoldSignRect()]).toEqual([FoldSign.none, null]);
  M.visible.setValue(false);
  expect(M.box.isFoldSignHit(below)).toBe(false);
  expect(offsetBeside(b, new Size(20, 20))).toMatchObject({ x: -10, y: -5 });
});

test('ties are found in trees that are deeper than calls can nest', () => {
  const { map, M } = sample(TieShape.curveTieShape);
  let last = M;
  // No tie is read while the chain grows, so the reading at the end finds all of these levels
  // outdated at once, and `#tieTo` has to renew them from the top down.
  for (let i = 0; i < 20_000; i++) {
    last = new Topic(map, { topicType: TopicType.topicElement }, last);
    last.box.setPosition(new Point(300 + 100 * i, 0));
  }
  expect(last.box.tie?.side).toBe(r);
});
