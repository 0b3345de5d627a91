/** The picture of a map's items: their parts in the order in which they are drawn. */
import { isPointInPolygon } from '../foundation/hull.ts';
import { RectF } from '../foundation/rect.ts';
import { isAlive, isBoundary, isTopic, type MapItem } from '../model/live/item.ts';
import type { PBoundary } from '../model/live/items/boundary.ts';
import type { PRelationship } from '../model/live/items/relationship.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { stableOrderAllBoundariesByLevel } from '../model/live/measures/boundaryOrder.ts';
import { lineWidth } from '../model/live/measures/penWidths.ts';
import { cornersOf } from '../model/live/measures/relationshipLine.ts';
import { topicsFromBottom } from '../model/live/walks.ts';
import type { IAlphaville } from '../presentation/liveliness/fades.ts';
import type { CanvasPen } from './canvasPen.ts';
import { type Drawn, whatFollows } from './following.ts';
import { drawBoundary, drawInside } from './items/boundary.ts';
import { drawRelationship } from './items/relationship.ts';
import { markTarget } from './items/selection.ts';
import { drawTie, isSameDrawing, isSameLine, type TieDrawing, tieDrawing } from './items/tie.ts';
import { drawTopic } from './items/topic.ts';
import { addNewMarks, type Marks, marksOn } from './marks.ts';
import type { Pen } from './pen.ts';
import { Sketch } from './sketch.ts';
import { Touched } from './touched.ts';

/** How far marks, signs, ends of lines and the width of ties reach beyond an item's own area, in map units. */
const MARGIN = 50;

/** How far waves and brackets reach beyond the outline that other boundaries keep their distance from. */
const SWING = 20;

/** The tip of a sharp corner reaches so many times half the width of its line beyond it, as canvases draw them. */
const TIP = 10;

/** The name of whoever has changed a topic hangs below it. */
const NOTICE_MARGIN = 200;

/** So many items are drawn alone when they have changed, besides a part of a large map. */
const MOST_ALONE = 50;

/** How strongly a dragged topic shows over the one that it would be dropped on: the name of that one can be read. */
const OVER_TARGET = 0.3;

/** Along a tie that changes, so many areas are drawn anew: the box around it may fill the window. */
const AREAS_ALONG_TIE = 12;

/** Parts that are drawn one after the other mostly lie near each other: so many are looked for as one. */
const RUN = 20;

/** Draws one item, or its tie. */
class Part {
  area: RectF;
  run: Run | undefined;
  strength = 1;
  /** What the figure was made from when it was drawn; none before that. */
  madeFrom: unknown;
  readonly #look: Look;
  #sketch: Sketch | undefined;
  #isDrawn = false;

  constructor(look: Look) {
    this.#look = look;
    this.area = look.area();
  }

  /** The item looks otherwise now. */
  renew(): void {
    this.area = this.#look.area();
    this.run?.area.union(this.area);
    this.madeFrom = undefined;
    this.#sketch = undefined;
    this.#isDrawn = false;
  }

  /** The second time it remembers how, and from then on the item is not asked any more. */
  draw(pen: CanvasPen, castsShadows: boolean, seen: RectF): void {
    if (!canBeSeen(this.#look.item)) return;
    pen.setStrength(this.strength);
    if (this.#look.drawInside?.(pen, seen)) {
      this.madeFrom = this.#look.madeFrom?.();
      return;
    }
    if (this.#isDrawn) {
      this.#sketch ??= this.#makeSketch(castsShadows);
      this.#sketch.drawAgain(pen);
    } else {
      this.#look.draw(pen);
      this.madeFrom = this.#look.madeFrom?.();
    }
    this.#isDrawn = true;
  }

  #makeSketch(castsShadows: boolean): Sketch {
    const sketch = new Sketch(castsShadows);
    this.#look.draw(sketch);
    return sketch;
  }
}

/** Some parts in their order, with an area around them all, so that most need not be asked where they lie. */
class Run {
  readonly area: RectF;

  constructor(
    first: Part,
    readonly parts: readonly Part[],
  ) {
    this.area = first.area.getCopy();
    for (const part of parts) {
      part.run = this;
      this.area.union(part.area);
    }
  }

  in(area: RectF): readonly Part[] {
    if (!this.area.isIntersecting(area)) return [];
    return this.parts.filter((part) => part.area.isIntersecting(area));
  }
}

function inRuns(parts: readonly Part[]): readonly Run[] {
  const runs: Run[] = [];
  parts.forEach((part, i) => {
    if (i % RUN === 0) runs.push(new Run(part, parts.slice(i, i + RUN)));
  });
  return runs;
}

interface Look {
  readonly item: IAlphaville;
  area(): RectF;
  draw(pen: Pen): void;
  /** Draws less, and says so, where all that is seen lies well inside the item. */
  drawInside?(pen: Pen, seen: RectF): boolean;
  madeFrom?(): unknown;
}

/** The parts of one kind, each made when it is first needed, and kept as long as somebody knows the item. */
class Parts<T extends MapItem> {
  readonly #parts = new WeakMap<T, Part>();

  constructor(private readonly lookOf: (item: T) => Look) {}

  of(item: T): Part {
    const part = this.#parts.get(item) ?? new Part(this.lookOf(item));
    this.#parts.set(item, part);
    return part;
  }

  known(item: T): Part | undefined {
    return this.#parts.get(item);
  }
}

export interface Excerpt {
  /** Draws from one part on while there is time. Answers the part to go on with; nothing when all are drawn. */
  drawFrom(first: number, pen: CanvasPen, seen: RectF, hasTime: () => boolean): number | undefined;
}

/**
 * All visible items of a map in the order in which they are drawn. It is made once, and then only those parts are renewed
 * whose items have changed.
 */
export class MapPicture implements Excerpt {
  readonly #map: PMapDocument;
  readonly #castsShadows: boolean;
  readonly #topics = new Parts<PTopic>(topicLook);
  readonly #ties = new Parts<PTopic>(tieLook);
  readonly #relationships = new Parts<PRelationship>(relationshipLook);
  readonly #boundaries = new Parts<PBoundary>(boundaryLook);
  #parts: readonly Part[];
  /** The same parts. */
  #runs: readonly Run[] | undefined;
  #marks: Marks;
  #target: Part | undefined;

  /** Boundaries and relationships have to be up to date. */
  constructor(map: PMapDocument) {
    this.#map = map;
    this.#castsShadows = !map.ports.frames.skipShadow;
    this.#marks = marksOn(map);
    this.#parts = this.#inOrder();
    this.#markTarget();
  }

  /** What is held over another topic lets that one be seen. */
  #markTarget(): void {
    const { inHand, dropTarget } = this.#marks;
    for (const topic of inHand) this.#topics.of(topic).strength = dropTarget ? OVER_TARGET : 1;
    // Somebody else may have deleted or hidden it meanwhile.
    const isThere = dropTarget?.isVisible && isAlive(dropTarget);
    this.#target = isThere ? new Part(targetLook(dropTarget)) : undefined;
  }

  #inOrder(): readonly Part[] {
    const map = this.#map;
    const { inHand } = map.overlays;
    const topics = topicsFromBottom(map);
    const lying = inHand.size > 0 ? topics.filter((topic) => !inHand.has(topic)) : topics;
    const held = inHand.size > 0 ? topics.filter((topic) => inHand.has(topic)) : [];
    const relationships = map.relationships.filter(({ isVisible }) => isVisible);
    const lines = (isSelected: boolean) =>
      relationships
        .filter((line) => line.isSelected === isSelected)
        .map((line) => this.#relationships.of(line));
    return [
      ...stableOrderAllBoundariesByLevel(map)
        .reverse()
        .map((boundary) => this.#boundaries.of(boundary)),
      ...topics.filter(({ parent }) => parent !== null).map((topic) => this.#ties.of(topic)),
      ...lines(false),
      ...lying.map((topic) => this.#topics.of(topic)),
      ...lines(true),
      ...held.map((topic) => this.#topics.of(topic)),
    ];
  }

  /** Takes the map as it is now. Answers the areas that look otherwise, in map units; nothing when it may be everywhere. */
  renew(touched: Touched): readonly RectF[] | undefined {
    const map = this.#map;
    const before = this.#marks;
    this.#marks = marksOn(map);
    const all = new Touched();
    all.join(touched);
    addNewMarks(all, before, this.#marks);
    if (all.isAll || all.items.size > MOST_ALONE + map.topics.length / 4) return undefined;

    const { items, ties } = whatFollows(map, all.items, this.#drawn);
    const areas: RectF[] = [];
    const renew = (part: Part | undefined) => {
      if (!part) return;
      areas.push(part.area);
      part.renew();
      areas.push(part.area);
    };
    const renewTie = (topic: PTopic) => {
      const part = this.#ties.known(topic);
      if (!part) return;
      const before = (part.madeFrom ?? null) as TieDrawing | null;
      const now = tieDrawing(topic);
      // While a text is typed, its tie often stays as it is.
      if (isSameDrawing(before, now)) return;
      part.renew();
      for (const drawing of [before, now]) areas.push(...areasAlong(drawing));
    };
    for (const topic of ties) renewTie(topic);
    for (const item of items) renew(this.#partsOf(item).known(item));
    if (all.isReordered) areas.push(...this.#arrange());
    for (const topic of before.inHand) this.#topics.of(topic).strength = 1;
    this.#markTarget();
    return areas;
  }

  /** Puts the parts in order again. Answers the areas of those that have come or gone. */
  #arrange(): RectF[] {
    const gone = new Set(this.#parts);
    this.#parts = this.#inOrder();
    this.#runs = undefined;
    const come = this.#parts.filter((part) => !gone.delete(part));
    return [...gone, ...come].map(({ area }) => area);
  }

  #partsOf(item: MapItem): Parts<MapItem> {
    const parts = isTopic(item) ? this.#topics : isBoundary(item) ? this.#boundaries : this.#relationships;
    return parts as Parts<MapItem>; // those of this kind of item
  }

  readonly #drawn: Drawn = {
    isSameTie: (topic) => {
      const before = this.#ties.known(topic)?.madeFrom as TieDrawing | null | undefined;
      const { tie } = topic.box;
      return !before || (tie !== null && isSameLine(before.tie, tie));
    },
    isSameOutline: (boundary) => this.#boundaries.known(boundary)?.madeFrom === boundary.outline,
  };

  /** What can be seen in an area, for who draws small pieces of that. */
  excerpt(area: RectF): Excerpt {
    this.#runs ??= inRuns(this.#parts);
    const parts = this.#runs.flatMap((run) => run.in(area));
    return { drawFrom: (...place) => this.#drawParts(parts, ...place) };
  }

  /** Draws what can be seen of an area of the map. */
  draw(pen: CanvasPen, seen: RectF): void {
    this.drawFrom(0, pen, seen, () => true);
  }

  drawFrom(...place: Parameters<Excerpt['drawFrom']>): number | undefined {
    return this.#drawParts(this.#parts, ...place);
  }

  #drawParts(
    parts: readonly Part[],
    first: number,
    pen: CanvasPen,
    seen: RectF,
    hasTime: () => boolean,
  ): number | undefined {
    for (let i = first; i < parts.length; i++) {
      const part = parts[i];
      if (!part?.area.isIntersecting(seen)) continue;
      if (!hasTime()) return i;
      part.draw(pen, this.#castsShadows, seen);
    }
    this.#target?.draw(pen, this.#castsShadows, seen);
    pen.setStrength(1);
    return undefined;
  }
}

/** While the map is built again, most of it waits for its turn. */
const canBeSeen = ({ alphas }: IAlphaville) => alphas.length === 0 || alphas.some((alpha) => alpha !== 0);

const boundaryLook = (boundary: PBoundary): Look => ({
  item: boundary,
  area() {
    const { center, outer } = boundary.outline;
    return RectF.around(center, ...outer).grownBy(MARGIN + SWING + TIP * boundary.lineThick);
  },
  draw: (pen) => drawBoundary(pen, boundary),
  drawInside(pen, seen) {
    const { inner } = boundary.outline;
    const area = seen.grownBy(MARGIN);
    const isInside = area.allPoints.every((corner) => isPointInPolygon(inner, corner));
    if (isInside) drawInside(pen, boundary, area);
    return isInside;
  },
  madeFrom: () => boundary.outline,
});

const areasAlong = (drawing: TieDrawing | null): RectF[] =>
  drawing?.path?.boxesAlong(AREAS_ALONG_TIE).map((box) => box.grownBy(MARGIN)) ?? [];

/** A tie runs between its two items, wherever it leaves the one and enters the other. */
const tieLook = (topic: PTopic): Look => ({
  item: topic,
  area() {
    const area = topic.box.rect.grownBy(MARGIN);
    if (topic.parent) area.union(topic.parent.getRefRect());
    return area;
  },
  draw: (pen) => drawTie(pen, topic),
  madeFrom: () => tieDrawing(topic),
});

const topicLook = (topic: PTopic): Look => ({
  item: topic,
  area() {
    const { rect } = topic.box;
    const area = rect.grownBy(topic.showsNotice ? NOTICE_MARGIN : MARGIN);
    if (topic.rotation.getValue() !== 0) {
      const { x, y } = rect.getCenter();
      const reach = Math.hypot(rect.width, rect.height) / 2 + MARGIN;
      area.union(new RectF(x - reach, y - reach, 2 * reach, 2 * reach));
    }
    return area;
  },
  draw: (pen) => drawTopic(pen, topic),
});

const targetLook = (topic: PTopic): Look => ({
  item: topic,
  area: () => topic.box.rect.grownBy(MARGIN),
  draw: (pen) => markTarget(pen, topic),
});

const relationshipLook = (relationship: PRelationship): Look => ({
  item: relationship,
  area() {
    const { bezier, ref1, ref2, relationshipShape } = relationship;
    const { startPoint, controlPoint1, controlPoint2, endPoint } = bezier;
    const area = RectF.around(startPoint, controlPoint1, controlPoint2, endPoint);
    const corners = cornersOf(relationshipShape.getValue(), bezier, ref1.getYaspect(), ref2.getYaspect());
    for (const corner of corners ?? []) area.union(corner);
    if (relationship.hasText) for (const corner of relationship.label.area()) area.union(corner);
    return area.grownBy(MARGIN + (TIP / 2) * lineWidth(relationship.lineWidth.getValue()));
  },
  draw: (pen) => drawRelationship(pen, relationship),
});
