import { isOnFigure } from '../../foundation/figureHit.ts';
import { type MapPoint, Point, type Size } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import type { TopicOutline } from '../../foundation/topicOutline.ts';
import type { PTopic } from './topic.ts';
import { measureTopic, type TopicMeasures } from './topicMeasures.ts';

/**
 * Where a topic stands and how large it is; all in map units. It is measured when it is first asked after a change, so
 * many changes in a row are measured once. A topic that grows keeps its left top corner; but a longer text on the left of
 * its parent grows away from it.
 */
export class TopicArea {
  /** Counts the moves and changes of all topics, so that a tie knows whether it still fits. */
  protected static moves = 0;
  /** The number of the last move, of the topic itself and among its subtopics. */
  protected movedAt = 0;
  protected childMovedAt = 0;
  private readonly area = new RectF(0, 0, 150, 50);
  private measured: TopicMeasures | undefined;
  private isStale = true;
  private isBlocked = false;
  private hasNewText = false;
  /** Settled at the first new text after a move, so that an undo leads back to the same place. */
  private isLeftOfParent: boolean | undefined;

  constructor(protected readonly topic: PTopic) {}

  /** Something that the size depends on has changed. */
  forget(): void {
    this.isStale = true;
    this.forgetTies();
  }

  /** The text or its font has changed. */
  forgetText(): void {
    this.hasNewText = true;
    this.forget();
  }

  /** For changes that only move ties. */
  forgetTies(): void {
    TopicArea.moves += 1;
    this.movedAt = TopicArea.moves;
    const { pTarent } = this.topic;
    if (pTarent) pTarent.box.childMovedAt = this.movedAt;
  }

  get measures(): TopicMeasures {
    return this.settle();
  }

  private settle(): TopicMeasures {
    if (!this.measured || (this.isStale && !this.isBlocked)) return this.measure();
    return this.measured;
  }

  private measure(imageSize?: Size): TopicMeasures {
    const growsLeft = this.hasNewText && this.measured !== undefined && this.standsLeft();
    const { width } = this.area;
    this.measured = measureTopic(this.topic, imageSize);
    this.area.setSize(this.measured.outline.size);
    // By whole units, which can be taken back exactly.
    if (growsLeft)
      this.area.setPosition(this.area.LT.plus(new Point(Math.trunc(width - this.area.width), 0)));
    this.isStale = false;
    this.hasNewText = false;
    return this.measured;
  }

  private standsLeft(): boolean {
    const { isNormalTopic, pTarent } = this.topic;
    this.isLeftOfParent ??= isNormalTopic && pTarent !== null && this.area.right <= pTarent.box.center.x;
    return this.isLeftOfParent;
  }

  /** While true, the topic keeps the size that it has now, whatever changes. */
  get blockMeasureAndArrange(): boolean {
    return this.isBlocked;
  }

  set blockMeasureAndArrange(block: boolean) {
    if (block) this.settle();
    else this.forgetTies();
    this.isBlocked = block;
  }

  /** Takes the size that the topic will have with an image of that natural size, until something changes. */
  measureAndArrangeForced(imageSize: Size): RectF {
    if (!this.isBlocked) {
      this.forgetTies();
      this.measure(imageSize);
    }
    return this.area.getCopy();
  }

  /** To be read only: `setPosition` and `setCenter` move the topic. */
  get rect(): RectF {
    this.settle();
    return this.area;
  }

  get center(): MapPoint {
    return this.rect.getCenter();
  }

  /** The left top corner. */
  get position(): MapPoint {
    if (this.hasNewText) this.settle();
    return this.area.LT;
  }

  get size(): Size {
    return this.rect.getSize();
  }

  setPosition(position: MapPoint): void {
    this.area.setPosition(position);
    this.hasNewText = false;
    this.isLeftOfParent = undefined;
    this.forgetTies();
  }

  setCenter(center: MapPoint): void {
    this.rect.setCenter(center);
    this.isLeftOfParent = undefined;
    this.forgetTies();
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

  getQMenuPoint(right: boolean): MapPoint {
    return this.outline.getQMenuPoint(this.center, right);
  }

  /** Where the topic's image stands on the map, with its margin; nothing without a loaded picture. */
  getImageRectInMap(): RectF | null {
    const { image } = this.measures;
    return image ? RectF.at(image.LT.plus(this.position), image.getSize()) : null;
  }
}
