/** Places the new topics of an answer, until the graph service has found better places for them. */
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import type { ImportingContext } from '../importingContext.ts';
import { placeOutline } from '../outlines/outlinePlaces.ts';

/** Distance between two trees. */
const GAP = 40;
/** Distance from the map to the trees. Branches may still move a little aside into it, to make room for other new topics. */
const BESIDE = 160;
/** The rows make a block that is wider than high, as windows are. */
const ASPECT = 1.6;

/**
 * New children of the user's topics are placed as if they had been typed there, and the map makes room for them. Separate trees
 * are placed in rows to the right of the map.
 */
export function placeNewTrees(context: ImportingContext, made: ReadonlySet<Topic>): void {
  const parents = new Set(
    [...made].flatMap(({ parentTopic: parent }) => (parent && !made.has(parent) ? [parent] : [])),
  );
  for (const parent of parents) {
    const first = parent.children.filter((topic) => made.has(topic));
    context.positions(placeOutline(context.map, first, parent));
  }
  const roots = [...made].filter(({ isFloating }) => isFloating);
  for (const root of roots) if (root.children.length > 0) context.with(root).arrangeColumn();
  const trees = roots.map(treeOf);
  if (trees.length > 0) context.positions(inRows(trees, areaOf(existingTopics(context, trees))));
}

interface Tree {
  readonly topics: readonly Topic[];
  readonly area: Rect;
}

function treeOf(root: Topic): Tree {
  const topics = branchWithCallouts(root);
  return { topics, area: areaOf(topics) };
}

function existingTopics({ map }: ImportingContext, trees: readonly Tree[]): Topic[] {
  const moving = new Set(trees.flatMap(({ topics }) => topics));
  return map.topics.filter((topic) => topic.isVisible && !moving.has(topic));
}

function areaOf([first, ...others]: readonly Topic[]): Rect {
  const area = first?.box.rect.getCopy() ?? new Rect();
  for (const { box } of others) area.include(box.rect);
  return area;
}

/** Places trees in rows. All rows together are level with the middle of the map. */
function inRows(trees: readonly Tree[], map: Rect): [Topic, MapPoint][] {
  const room = trees.reduce((sum, { area }) => sum + (area.width + GAP) * (area.height + GAP), 0);
  const width = Math.sqrt(room * ASPECT);
  const corners: MapPoint[] = [];
  let [x, y, height] = [0, 0, 0];
  for (const { area } of trees) {
    if (x > 0 && x + area.width > width) {
      y += height + GAP;
      [x, height] = [0, 0];
    }
    corners.push(new Point(x, y));
    x += area.width + GAP;
    height = Math.max(height, area.height);
  }
  const block = new Point(map.right + BESIDE, map.getCenter().y - (y + height) / 2);
  return trees.flatMap(({ topics, area }, index) => {
    const offset = block.plus(corners[index] ?? new Point()).minus(area.topLeft);
    return topics.map((topic): [Topic, MapPoint] => [topic, topic.box.position.plus(offset)]);
  });
}
