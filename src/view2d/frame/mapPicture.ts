import type { Rect } from '../../foundation/geometry/rect.ts';
import { isAlive, isBoundary, isTopic, type MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { boundariesFromInside } from '../../model/live/measures/boundaryOrder.ts';
import { inDrawingOrder } from '../../model/live/relationships/relationshipOrder.ts';
import { topicsFromBottom } from '../../model/live/walks.ts';
import type { CanvasPen } from '../canvas/canvasPen.ts';
import { isSameDrawing, isSameLine, tieDrawing } from '../items/drawTie.ts';
import { showsSelected } from '../items/selectionMarks.ts';
import { type Drawn, findDependents } from './dependents.ts';
import { DrawableLayer } from './drawableLayer.ts';
import { Drawable, Drawables } from './drawables.ts';
import { areasAlong, boundaryLook, relationshipLook, targetLook, tieLook, topicLook } from './looks.ts';
import { addNewMarks, type Marks, marksOn } from './marks.ts';
import { Touched } from './touched.ts';

/** If more items than this have changed, the whole picture is rebuilt. */
export const mostRenewed = ({ topics }: MindMap): number => 50 + topics.length / 4;

/** The opacity of a dragged topic over the one on which it would be dropped, whose text has to stay readable. */
const TARGET_OPACITY = 0.3;

export interface Excerpt {
  /** Draws the drawables from index `first` on while there is time. Returns the index to continue with, undefined at the end. */
  drawFrom(first: number, pen: CanvasPen, seen: Rect, hasTime: () => boolean): number | undefined;
}

/**
 * All visible items of a map in the order in which they are drawn. It is made once, and then only those drawables are renewed
 * whose items have changed.
 */
export class MapPicture implements Excerpt {
  readonly #map: MindMap;
  readonly #castsShadows: boolean;
  readonly #topics = new Drawables(topicLook);
  readonly #ties = new Drawables(tieLook);
  readonly #relationships = new Drawables(relationshipLook);
  readonly #boundaries = new Drawables(boundaryLook);
  /** From the bottom up. */
  readonly #layers = {
    boundaries: new DrawableLayer(this.#boundaries),
    ties: new DrawableLayer(this.#ties),
    lines: new DrawableLayer(this.#relationships),
    topics: new DrawableLayer(this.#topics),
    selectedLines: new DrawableLayer(this.#relationships),
    dragged: new DrawableLayer(this.#topics),
  };
  #drawables: readonly Drawable[] | undefined;
  #marks: Marks;
  #target: Drawable | undefined;
  /** Ties that have moved too little to be redrawn, with the distance (in map units) that counted as too little then. */
  readonly #tiesNotRedrawn = new Map<Topic, number>();

  /** Boundaries and relationships have to be up to date. */
  constructor(map: MindMap) {
    this.#map = map;
    this.#castsShadows = !map.ports.frames.skipShadow;
    this.#marks = marksOn(map);
    this.#arrange();
    this.#markTarget();
  }

  /** Marks the topic on which the dragged ones would be dropped, and makes these transparent above it. */
  #markTarget(): void {
    const { draggedTopics, dropTarget } = this.#marks;
    for (const topic of draggedTopics) this.#topics.of(topic).opacity = dropTarget ? TARGET_OPACITY : 1;
    // Another user may have deleted or hidden it meanwhile.
    const isThere = dropTarget?.isVisible && isAlive(dropTarget);
    this.#target = isThere ? new Drawable(dropTarget, targetLook) : undefined;
  }

  /** Puts the drawables of all items into their layers and in order. Returns those that were added or removed. */
  #arrange(): Drawable[] {
    const map = this.#map;
    const { draggedTopics } = map.overlays;
    const topics = topicsFromBottom(map);
    const relationships = inDrawingOrder(map.relationships.filter(({ isVisible }) => isVisible));
    const { boundaries, ties, lines, topics: resting, selectedLines, dragged } = this.#layers;
    this.#drawables = undefined;
    return [
      ...boundaries.arrange(boundariesFromInside(map).reverse()),
      ...ties.arrange(topics.filter(({ parent }) => parent !== null)),
      ...lines.arrange(relationships.filter((line) => !showsSelected(line))),
      ...resting.arrange(
        draggedTopics.size > 0 ? topics.filter((topic) => !draggedTopics.has(topic)) : topics,
      ),
      ...selectedLines.arrange(relationships.filter(showsSelected)),
      ...dragged.arrange(draggedTopics.size > 0 ? topics.filter((topic) => draggedTopics.has(topic)) : []),
    ];
  }

  /** Renews ties that had moved too little to be seen, if that is visible now. `unseen` is the limit at the new scale. */
  renewMovedTies(unseen: number): void {
    for (const [topic, before] of this.#tiesNotRedrawn) {
      if (before <= unseen) continue;
      this.#ties.known(topic)?.renew();
      this.#tiesNotRedrawn.delete(topic);
    }
  }

  /** Updates the picture to the map's current state. Returns the areas that look different; undefined if everything may. */
  renew(touched: Touched, unseen: number): readonly Rect[] | undefined {
    this.renewMovedTies(unseen);
    const map = this.#map;
    const marksBefore = this.#marks;
    this.#marks = marksOn(map);
    const all = new Touched();
    all.join(touched);
    addNewMarks(all, marksBefore, this.#marks);
    if (all.isAll || all.items.size > mostRenewed(map)) return undefined;

    const { items, ties } = findDependents(map, all.items, this.#drawn);
    const areas: Rect[] = [];
    const renew = (drawable: Drawable | undefined) => {
      if (!drawable) return;
      areas.push(drawable.area);
      drawable.renew();
      areas.push(drawable.area);
    };
    const renewTie = (topic: Topic) => {
      const drawable = this.#ties.known(topic);
      if (!drawable) return;
      const before = drawable.madeFrom ?? null;
      const now = tieDrawing(topic);
      // While a text is typed, the tie of its topic often doesn't change.
      if (isSameDrawing(before, now)) return;
      // A growing topic often moves its tie by less than a unit. Redrawing it would redraw all the ties that it crosses.
      if (isSameDrawing(before, now, unseen)) {
        this.#tiesNotRedrawn.set(topic, unseen);
        return;
      }
      this.#tiesNotRedrawn.delete(topic);
      drawable.renew();
      for (const drawing of [before, now]) areas.push(...areasAlong(drawing));
    };
    for (const topic of ties) renewTie(topic);
    for (const item of items) renew(this.#drawablesOf(item).known(item));
    if (all.isReordered) areas.push(...this.#arrange().flatMap((drawable) => drawable.areas));
    for (const topic of marksBefore.draggedTopics) this.#topics.of(topic).opacity = 1;
    this.#markTarget();
    return areas;
  }

  #drawablesOf(item: MapItem): Drawables<MapItem> {
    const drawables = isTopic(item)
      ? this.#topics
      : isBoundary(item)
        ? this.#boundaries
        : this.#relationships;
    return drawables as Drawables<MapItem>; // those of this kind of item
  }

  readonly #drawn: Drawn = {
    isSameTie: (topic) => {
      const before = this.#ties.known(topic)?.madeFrom;
      const { tie } = topic.box;
      return before ? tie !== null && isSameLine(before.tie, tie) : undefined;
    },
    isSameOutline: (boundary) => this.#boundaries.known(boundary)?.madeFrom === boundary.outline,
  };

  /** The drawables that can be seen in an area, to draw small pieces of it. */
  excerpt(area: Rect): Excerpt {
    const drawables = Object.values(this.#layers).flatMap((layer) => layer.drawablesIn(area));
    return { drawFrom: (...place) => this.#drawSome(drawables, ...place) };
  }

  /** Draws what can be seen of an area of the map. */
  draw(pen: CanvasPen, seen: Rect): void {
    this.drawFrom(0, pen, seen, () => true);
  }

  drawFrom(...place: Parameters<Excerpt['drawFrom']>): number | undefined {
    return this.#drawSome(this.drawables, ...place);
  }

  /** The drawables of all layers in drawing order. The array is a new one after drawables were added, removed or reordered. */
  get drawables(): readonly Drawable[] {
    this.#drawables ??= Object.values(this.#layers).flatMap(({ drawables }) => drawables);
    return this.#drawables;
  }

  #drawSome(
    drawables: readonly Drawable[],
    first: number,
    pen: CanvasPen,
    seen: Rect,
    hasTime: () => boolean,
  ): number | undefined {
    for (let i = first; i < drawables.length; i++) {
      // Draws at least one drawable each time, so that the picture gets finished on slow devices too.
      if (i > first && !hasTime()) return i;
      const drawable = drawables[i];
      if (drawable?.area.isIntersecting(seen)) drawable.draw(pen, this.#castsShadows, seen);
    }
    this.#target?.draw(pen, this.#castsShadows, seen);
    pen.setStrength(1);
    return undefined;
  }
}
