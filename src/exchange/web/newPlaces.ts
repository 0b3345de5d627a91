/** Places for what the graph service has brought, until the service itself has found better ones. */
import { type MapPoint, Point } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import type { ImportingContext } from '../importingContext.ts';

/** Between the trees, and from the map to the first row of them. */
const GAP = 40;
/** The rows make a block that is wider than high, as windows are. */
const ASPECT = 1.6;

/**
 * Branches are arranged on the side on which they hang; the map then makes room for them as for any new topic. Trees of
 * their own come in rows below everything else.
 */
export function placeNewTrees(context: ImportingContext, made: ReadonlySet<PTopic>): void {
  const tops = [...made].filter(({ pTarent }) => !pTarent || !made.has(pTarent));
  for (const top of tops) if (top.children.length > 0) context.with(top).balanceFromTopic();
  const trees = tops.filter(({ isFloat }) => isFloat).map(treeOf);
  if (trees.length > 0) context.positions(inRows(trees, areaOf(standing(context, trees))));
}

interface Tree {
  readonly topics: readonly PTopic[];
  readonly area: RectF;
}

function treeOf(root: PTopic): Tree {
  const topics = branchWithCallouts(root);
  return { topics, area: areaOf(topics) };
}

function standing({ map }: ImportingContext, trees: readonly Tree[]): PTopic[] {
  const moving = new Set(trees.flatMap(({ topics }) => topics));
  return map.topics.filter((topic) => topic.isVisible && !moving.has(topic));
}

function areaOf([first, ...others]: readonly PTopic[]): RectF {
  const area = first?.box.rect.getCopy() ?? new RectF();
  for (const { box } of others) area.union(box.rect);
  return area;
}

function* inRows(trees: readonly Tree[], map: RectF): Generator<[PTopic, MapPoint]> {
  const room = trees.reduce((sum, { area }) => sum + (area.width + GAP) * (area.height + GAP), 0);
  const width = Math.max(map.width, Math.sqrt(room * ASPECT));
  const left = map.getCenter().x - width / 2;
  let corner = new Point(left, map.bottom + GAP);
  let height = 0;
  for (const { topics, area } of trees) {
    if (corner.x > left && corner.x + area.width > left + width) {
      corner = new Point(left, corner.y + height + GAP);
      height = 0;
    }
    const way = corner.minus(area.LT);
    for (const topic of topics) yield [topic, topic.box.position.plus(way)];
    corner = corner.plus(new Point(area.width + GAP, 0));
    height = Math.max(height, area.height);
  }
}
