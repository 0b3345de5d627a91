import type { MapPoint, Size } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { isOnFigure } from '../../../shapes/figureHit.ts';
import type { TopicOutline } from '../../../shapes/topicOutline.ts';
import type { Topic } from '../items/topic.ts';
import { branchesWithCallouts } from '../walks.ts';
import { measureTopic, type TopicMeasures } from './topicMeasures.ts';

/** What `TopicArea.state` saves and restores. */
export interface BoxState {
  readonly area: Rect;
  readonly measured: TopicMeasures | undefined;
  readonly isStale: boolean;
}

/**
 * Where a topic stands and how large it is; all in map units. It is measured when it is first asked after a change, so
 * many changes in a row are measured once. A topic that grows keeps its left top corner.
 */
export class TopicArea {
  /** Counts the moves and changes of all topics, so that a tie knows whether it still fits. */
  static moves = 0;
  /** The values of `moves` when the topic itself last moved, and when one of its subtopics did. */
  protected movedAt = 0;
  protected childMovedAt = 0;
  #area = new Rect(0, 0, 150, 50);
  #measured: TopicMeasures | undefined;
  #isStale = true;
  #isFrozen = false;
  /** Cached box around the topic and everything below it. If a topic has one, so have all topics below it. */
  #branchBox: Rect | undefined;

  constructor(protected readonly topic: Topic) {}

  /** To be set only to show the map temporarily in another state, such as before a change. */
  get state(): BoxState {
    return { area: this.#area.getCopy(), measured: this.#measured, isStale: this.#isStale };
  }

  set state({ area, measured, isStale }: BoxState) {
    this.#area = area.getCopy();
    this.#measured = measured;
    this.#isStale = isStale;
    this.markMoved();
  }

  /** To be called when something has changed that the size depends on. */
  invalidateMeasures(): void {
    this.markMoved();
    this.#isStale = true;
  }

  /** Also to be called for other changes that affect ties, but not the size. */
  markMoved(): void {
    this.topic.changeNotes?.box(this.topic);
    TopicArea.moves += 1;
    this.movedAt = TopicArea.moves;
    this.topic.map.changedSinceRouting.add(this.topic);
    const { parentTopic } = this.topic;
    if (parentTopic) parentTopic.box.childMovedAt = this.movedAt;
    this.#branchBox = undefined;
    for (let above = parentTopic; above; above = above.parentTopic) {
      if (!above.box.#branchBox) break;
      above.box.#branchBox = undefined;
    }
  }

  /** The box around the topic and everything below it, without what it hides; `boxAt` gives that of each topic. The result must not be changed. */
  branchArea(boxAt: (topic: Topic) => Rect): Rect {
    if (this.#branchBox) return this.#branchBox;
    const uncached = branchesWithCallouts([this.topic], ({ box }) => !box.#branchBox);
    // From the bottom up, since each box contains those below.
    for (const topic of uncached.reverse()) {
      const { box, children, callouts } = topic;
      const bounds = boxAt(topic).getCopy();
      for (const below of [children, callouts])
        for (const { box: other, isVisible } of below)
          if (other.#branchBox && (isVisible || !topic.isVisible)) bounds.include(other.#branchBox);
      box.#branchBox = bounds;
    }
    return this.#branchBox ?? this.rect;
  }

  get measures(): TopicMeasures {
    return this.#measureIfStale();
  }

  #measureIfStale(): TopicMeasures {
    if (!this.#measured || (this.#isStale && !this.#isFrozen)) return this.#measure();
    return this.#measured;
  }

  #measure(imageSize?: Size): TopicMeasures {
    const { changeNotes } = this.topic;
    if (imageSize || changeNotes?.withReads) changeNotes?.box(this.topic);
    this.#measured = measureTopic(this.topic, imageSize);
    this.#area.setSize(this.#measured.outline.size);
    this.#isStale = false;
    return this.#measured;
  }

  /** While true, the topic keeps the size that it has now, whatever changes. */
  get isSizeFrozen(): boolean {
    return this.#isFrozen;
  }

  set isSizeFrozen(isFrozen: boolean) {
    if (isFrozen) this.#measureIfStale();
    else this.markMoved();
    this.#isFrozen = isFrozen;
  }

  /** Takes the size that the topic will have with an image of that natural size, until something changes. */
  measureWithImage(imageSize: Size): Rect {
    if (!this.#isFrozen) {
      this.markMoved();
      this.#measure(imageSize);
    }
    return this.#area.getCopy();
  }

  /** To be read only: `setPosition` and `setCenter` move the topic. */
  get rect(): Rect {
    this.#measureIfStale();
    return this.#area;
  }

  get center(): MapPoint {
    return this.rect.getCenter();
  }

  /** The left top corner. */
  get position(): MapPoint {
    return this.#area.topLeft;
  }

  get size(): Size {
    return this.rect.getSize();
  }

  setPosition(position: MapPoint): void {
    this.topic.changeNotes?.box(this.topic);
    this.#area.setPosition(position);
    this.markMoved();
  }

  setCenter(center: MapPoint): void {
    const { rect } = this;
    this.topic.changeNotes?.box(this.topic);
    rect.setCenter(center);
    this.markMoved();
  }

  get outline(): TopicOutline {
    return this.measures.outline;
  }

  /** Whether a point lies on the topic, in the figure of its shape. */
  contains(point: MapPoint): boolean {
    if (!this.rect.contains(point)) return false;
    const { path, lineThick } = this.outline;
    return isOnFigure(path, point.minus(this.center), lineThick);
  }

  /** The point of the outline in a direction from the centre (radians, clockwise as on the screen). */
  getClosestPoint(angle: number): MapPoint {
    return this.outline.getClosestPoint(this.center, angle);
  }

  getQuickMenuPoint(right: boolean): MapPoint {
    return this.outline.getQuickMenuPoint(this.center, right);
  }

  /** Where the topic's image stands on the map, with its margin; nothing without a loaded picture. */
  getImageRect(): Rect | null {
    const { image } = this.measures;
    return image ? Rect.at(image.topLeft.plus(this.position), image.getSize()) : null;
  }
}
