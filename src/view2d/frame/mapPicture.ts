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
import { areasAlong, boundaryLook, relationshipLook, targetLook, tieLook, topicLook } from './looks.ts';
import { addNewMarks, type Marks, marksOn } from './marks.ts';
import { Layer } from './pictureLayer.ts';
import { Part, Parts } from './pictureParts.ts';
import { Touched } from './touched.ts';

/** If more items than this have changed, the whole picture is rebuilt. */
export const mostRenewed = ({ topics }: MindMap): number => 50 + topics.length / 4;

/** The opacity of a dragged topic over the one on which it would be dropped, whose text has to stay readable. */
const TARGET_OPACITY = 0.3;

export interface Excerpt {
  /** Draws the parts from index `first` on while there is time. Returns the index to continue with, undefined at the end. */
  drawFrom(first: number, pen: CanvasPen, seen: Rect, hasTime: () => boolean): number | undefined;
}

/**
 * All visible items of a map in the order in which they are drawn. It is made once, and then only those parts are renewed
 * whose items have changed.
 */
export class MapPicture implements Excerpt {
  readonly #map: MindMap;
  readonly #castsShadows: boolean;
  readonly #topics = new Parts(topicLook);
  readonly #ties = new Parts(tieLook);
  readonly #relationships = new Parts(relationshipLook);
  readonly #boundaries = new Parts(boundaryLook);
  /** From the bottom up. */
  readonly #layers = {
    boundaries: new Layer(this.#boundaries),
    ties: new Layer(this.#ties),
    lines: new Layer(this.#relationships),
    topics: new Layer(this.#topics),
    selectedLines: new Layer(this.#relationships),
    dragged: new Layer(this.#topics),
  };
  #parts: readonly Part[] | undefined;
  #marks: Marks;
  #target: Part | undefined;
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
    this.#target = isThere ? new Part(dropTarget, targetLook) : undefined;
  }

  /** Puts the parts of all items into their layers and in order. Returns those that were added or removed. */
  #arrange(): Part[] {
    const map = this.#map;
    const { draggedTopics } = map.overlays;
    const topics = topicsFromBottom(map);
    const relationships = inDrawingOrder(map.relationships.filter(({ isVisible }) => isVisible));
    const { boundaries, ties, lines, topics: resting, selectedLines, dragged } = this.#layers;
    this.#parts = undefined;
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
    const renew = (part: Part | undefined) => {
      if (!part) return;
      areas.push(part.area);
      part.renew();
      areas.push(part.area);
    };
    const renewTie = (topic: Topic) => {
      const part = this.#ties.known(topic);
      if (!part) return;
      const before = part.madeFrom ?? null;
      const now = tieDrawing(topic);
      // While a text is typed, the tie of its topic often doesn't change.
      if (isSameDrawing(before, now)) return;
      // A growing topic often moves its tie by less than a unit. Redrawing it would redraw all the ties that it crosses.
      if (isSameDrawing(before, now, unseen)) {
        this.#tiesNotRedrawn.set(topic, unseen);
        return;
      }
      this.#tiesNotRedrawn.delete(topic);
      part.renew();
      for (const drawing of [before, now]) areas.push(...areasAlong(drawing));
    };
    for (const topic of ties) renewTie(topic);
    for (const item of items) renew(this.#partsOf(item).known(item));
    if (all.isReordered) areas.push(...this.#arrange().flatMap((part) => part.areas));
    for (const topic of marksBefore.draggedTopics) this.#topics.of(topic).opacity = 1;
    this.#markTarget();
    return areas;
  }

  #partsOf(item: MapItem): Parts<MapItem> {
    const parts = isTopic(item) ? this.#topics : isBoundary(item) ? this.#boundaries : this.#relationships;
    return parts as Parts<MapItem>; // those of this kind of item
  }

  readonly #drawn: Drawn = {
    isSameTie: (topic) => {
      const before = this.#ties.known(topic)?.madeFrom;
      const { tie } = topic.box;
      return before ? tie !== null && isSameLine(before.tie, tie) : undefined;
    },
    isSameOutline: (boundary) => this.#boundaries.known(boundary)?.madeFrom === boundary.outline,
  };

  /** The parts that can be seen in an area, to draw small pieces of it. */
  excerpt(area: Rect): Excerpt {
    const parts = Object.values(this.#layers).flatMap((layer) => layer.partsIn(area));
    return { drawFrom: (...place) => this.#drawParts(parts, ...place) };
  }

  /** Draws what can be seen of an area of the map. */
  draw(pen: CanvasPen, seen: Rect): void {
    this.drawFrom(0, pen, seen, () => true);
  }

  drawFrom(...place: Parameters<Excerpt['drawFrom']>): number | undefined {
    return this.#drawParts(this.parts, ...place);
  }

  /** The parts of all layers in drawing order. The array is a new one after parts were added, removed or reordered. */
  get parts(): readonly Part[] {
    this.#parts ??= Object.values(this.#layers).flatMap(({ parts }) => parts);
    return this.#parts;
  }

  #drawParts(
    parts: readonly Part[],
    first: number,
    pen: CanvasPen,
    seen: Rect,
    hasTime: () => boolean,
  ): number | undefined {
    for (let i = first; i < parts.length; i++) {
      // Draws at least one part each time, so that the picture gets finished on slow devices too.
      if (i > first && !hasTime()) return i;
      const part = parts[i];
      if (part?.area.isIntersecting(seen)) part.draw(pen, this.#castsShadows, seen);
    }
    this.#target?.draw(pen, this.#castsShadows, seen);
    pen.setStrength(1);
    return undefined;
  }
}
