import { RectF } from '../foundation/rect.ts';
import type { PBoundary } from '../model/live/items/boundary.ts';
import type { PRelationship } from '../model/live/items/relationship.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { stableOrderAllBoundariesByLevel } from '../model/live/measures/boundaryOrder.ts';
import { topicsFromBottom } from '../model/live/walks.ts';
import type { IAlphaville } from '../presentation/liveliness/fades.ts';
import type { CanvasPen } from './canvasPen.ts';
import { drawBoundary } from './items/boundary.ts';
import { drawRelationship } from './items/relationship.ts';
import { markTarget } from './items/selection.ts';
import { drawTie } from './items/tie.ts';
import { drawTopic } from './items/topic.ts';
import type { Pen } from './pen.ts';
import { Sketch } from './sketch.ts';

/** How far marks, signs, ends of lines and the width of ties reach beyond an item's own area, in map units. */
const MARGIN = 50;

/** How strongly a dragged topic shows over the one that it would be dropped on: the name of that one can be read. */
const OVER_TARGET = 0.3;

interface Part {
  readonly area: RectF;
  readonly strength?: number;
  draw(pen: Pen): void;
  sketch?: Sketch;
}

/**
 * All visible items of a map in the order in which they are drawn, as they are now. As long as they stay so, the picture
 * can be drawn again from another side: the second time it remembers how, and from then on no item is asked any more.
 */
export class MapPicture {
  readonly #parts: readonly Part[];
  readonly #castsShadows: boolean;
  #isDrawn = false;

  constructor(map: PMapDocument) {
    const { inHand, dropTarget } = map.overlays;
    const topics = topicsFromBottom(map).filter(canBeSeen);
    const lying = inHand.size > 0 ? topics.filter((topic) => !inHand.has(topic)) : topics;
    const relationships = map.relationships.filter((line) => line.isVisible && canBeSeen(line));
    this.#castsShadows = !map.ports.frames.skipShadow;
    this.#parts = [
      ...stableOrderAllBoundariesByLevel(map).filter(canBeSeen).reverse().map(boundaryPart),
      ...topics.flatMap(tiePart),
      ...relationships.filter(({ isSelected }) => !isSelected).map(relationshipPart),
      ...lying.map(topicPart),
      ...relationships.filter(({ isSelected }) => isSelected).map(relationshipPart),
      ...topics
        .filter((topic) => inHand.has(topic))
        .map((topic) => ({ ...topicPart(topic), strength: dropTarget ? OVER_TARGET : 1 })),
      ...(dropTarget ? [targetPart(dropTarget)] : []),
    ];
  }

  /** Draws what can be seen of an area of the map. */
  draw(pen: CanvasPen, seen: RectF): void {
    for (const part of this.#parts) {
      if (!part.area.isIntersecting(seen)) continue;
      pen.setStrength(part.strength ?? 1);
      if (this.#isDrawn) this.#sketchOf(part).drawAgain(pen);
      else part.draw(pen);
    }
    pen.setStrength(1);
    this.#isDrawn = true;
  }

  #sketchOf(part: Part): Sketch {
    if (!part.sketch) {
      part.sketch = new Sketch(this.#castsShadows);
      part.draw(part.sketch);
    }
    return part.sketch;
  }
}

/** While the map is built again, most of it waits for its turn. */
const canBeSeen = ({ alphas }: IAlphaville) => alphas.length === 0 || alphas.some((alpha) => alpha !== 0);

const boundaryPart = (boundary: PBoundary): Part => ({
  area: RectF.around(boundary.outline.center, ...boundary.outline.polygon).grownBy(MARGIN),
  draw: (pen) => drawBoundary(pen, boundary),
});

/** A tie runs between its two items, wherever it leaves the one and enters the other. */
function tiePart(topic: PTopic): Part[] {
  const { parent, box } = topic;
  if (!parent) return [];
  const area = box.rect.grownBy(MARGIN);
  area.union(parent.getRefRect());
  return [{ area, draw: (pen) => drawTie(pen, topic) }];
}

function topicPart(topic: PTopic): Part {
  const { rect } = topic.box;
  const area = rect.grownBy(MARGIN);
  if (topic.rotation.getValue() !== 0) {
    const { x, y } = rect.getCenter();
    const reach = Math.hypot(rect.width, rect.height) / 2 + MARGIN;
    area.union(new RectF(x - reach, y - reach, 2 * reach, 2 * reach));
  }
  return { area, draw: (pen) => drawTopic(pen, topic) };
}

const targetPart = (topic: PTopic): Part => ({
  area: topic.box.rect.grownBy(MARGIN),
  draw: (pen) => markTarget(pen, topic),
});

function relationshipPart(relationship: PRelationship): Part {
  const { startPoint, controlPoint1, controlPoint2, endPoint } = relationship.bezier;
  const area = RectF.around(startPoint, controlPoint1, controlPoint2, endPoint);
  if (relationship.hasText) for (const corner of relationship.label.area()) area.union(corner);
  return { area: area.grownBy(MARGIN), draw: (pen) => drawRelationship(pen, relationship) };
}
