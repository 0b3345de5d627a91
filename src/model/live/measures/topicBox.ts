/** How large a topic's box is follows from its text, pictures and shape: see `measureTopic` in `topicMeasures.ts`. */
import { type MapPoint, Size } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { hitTie } from '../../../shapes/ties.ts';
import { TieShape } from '../../properties/enums.ts';
import { FoldSign, IndicatorType } from '../../properties/viewEnums.ts';
import type { TopicParent } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { commonPin, isVertical, offsetBeside, type Pin, PinSide } from './commonPin.ts';
import { type TopicTie, tieBetween } from './tiePins.ts';
import { TopicArea } from './topicArea.ts';
import { INDICATOR_SIZE } from './topicMeasures.ts';

const FOLD_SIGN = new Size(10, 10);

/** A topic's place and measures, its tie, and what of it lies under a point. */
export class TopicBox extends TopicArea {
  #cachedTie: TopicTie | undefined;
  /** The values of `TopicArea.moves` when the tie was calculated, and when it was last found to be up to date. */
  #tieMadeAt = 0;
  #tieCheckedAt = 0;
  /** The parent's `isTieOnLeft` when the tie was calculated. */
  #wasParentTieOnLeft = true;
  #lastCommonPin: { readonly pin: Pin | null; readonly at: number } | undefined;
  /** Stands in for the end of the tie at the parent. */
  forcedTieStart: MapPoint | null = null;
  /** Stands in for the end of the tie at the topic, while the tie grows in a replay. */
  forcedTieEnd: MapPoint | null = null;

  /** The tie to the parent; nothing for the root of a tree. */
  get tie(): TopicTie | null {
    const { parent, parentTopic, isCallout } = this.topic;
    if (!parent) return null;
    const tie = this.#tieTo(parent);
    const from = this.forcedTieStart ?? tie.from;
    const to = this.forcedTieEnd ?? tie.to;
    // The tie of a callout bends in the same direction as the ties to the parent's subtopics.
    if (isCallout)
      return { ...tie, from, to, vertical: isVertical(parentTopic?.box.pinOut?.side ?? PinSide.any) };
    return from === tie.from && to === tie.to ? tie : { ...tie, from, to };
  }

  #tieTo(parent: TopicParent): TopicTie {
    // A callout may be attached to a relationship or boundary, whose moves are not counted.
    if (this.topic.isCallout) return tieBetween(parent, this.topic);
    // A tie depends on the ties above it, so these are updated first. This is a loop since deep trees would overflow the stack.
    const outdated: Topic[] = [];
    let next: Topic | null = this.topic;
    while (next?.isSubtopic && next.box.#tieCheckedAt !== TopicArea.moves) {
      outdated.push(next);
      next = next.parentTopic;
    }
    for (const { box } of outdated.reverse()) box.#updateTie();
    return this.#cachedTie ?? tieBetween(parent, this.topic);
  }

  /** Calculates the tie again only if something has moved that it depends on. */
  #updateTie(): void {
    const { parentTopic } = this.topic;
    if (!parentTopic) return;
    const { movedAt, isTieOnLeft } = parentTopic.box;
    const isStraight = parentTopic.tieShapeOfChildren === TieShape.straightTieShape;
    const lastChange = Math.max(this.movedAt, isStraight ? parentTopic.box.#lastMove : movedAt);
    if (!this.#cachedTie || lastChange > this.#tieMadeAt || isTieOnLeft !== this.#wasParentTieOnLeft) {
      this.#cachedTie = tieBetween(parentTopic, this.topic);
      this.#tieMadeAt = TopicArea.moves;
      this.#wasParentTieOnLeft = isTieOnLeft;
    }
    this.#tieCheckedAt = TopicArea.moves;
  }

  /** When the topic or one of its subtopics last moved, as a value of `TopicArea.moves`. */
  get #lastMove(): number {
    return Math.max(this.movedAt, this.childMovedAt);
  }

  /** Whether the tie from the parent enters on the left. */
  get isTieOnLeft(): boolean {
    const { parent } = this.topic;
    return parent ? this.#tieTo(parent).entersLeft : true;
  }

  /** Where the ties to the subtopics leave; the last one counts when they leave in different places. */
  get pinOut(): Pin | null {
    const tie = this.topic.children.at(-1)?.box.tie;
    return tie ? { point: tie.from, side: tie.side } : null;
  }

  /** The one place where straight ties leave, when all subtopics lie to one side. */
  get commonPin(): Pin | null {
    if (!this.#lastCommonPin || this.#lastCommonPin.at < this.#lastMove)
      this.#lastCommonPin = { pin: commonPin(this.topic), at: TopicArea.moves };
    return this.#lastCommonPin.pin;
  }

  /** The middle of the piece of the tie to the parent that passes nearer to the point than `minDist`. */
  tieMiddleNear(point: MapPoint, minDist: number): MapPoint | null {
    const tie = this.topic.isVisible ? this.tie : null;
    return tie && hitTie(tie.shape, tie, point, minDist);
  }

  /** The sign that folds the subtopics away or brings them back. */
  get foldSign(): FoldSign {
    const { children, isFolded } = this.topic;
    if (children.length === 0) return FoldSign.none;
    return isFolded ? FoldSign.plus : FoldSign.minus;
  }

  /** Where the fold sign is drawn. An unfolded topic has it only while selected or hovered, and not in a presentation. */
  getFoldSignRect(): Rect | null {
    const { isSelected, isHovered, map } = this.topic;
    const isNear = (isSelected || isHovered) && !map.overlays.isPresented;
    return isNear || this.foldSign !== FoldSign.minus ? this.#foldSignArea() : null;
  }

  #foldSignArea(): Rect | null {
    const { pinOut } = this;
    return pinOut && Rect.at(pinOut.point.plus(offsetBeside(pinOut.side, FOLD_SIGN)), FOLD_SIGN);
  }

  /**
   * Whether the point is on the sign or within `reach` of it, also while the sign is not drawn. Without a reach, a larger area
   * around and below the sign counts, where no dot appears on ties.
   */
  isFoldSignHit(point: MapPoint, reach?: number): boolean {
    const sign = this.topic.isVisible ? this.#foldSignArea() : null;
    if (!sign) return false;
    const { x, y, width, height } = sign;
    const area = reach === undefined ? new Rect(x - width, y, 3 * width, 3 * height) : sign.grownBy(reach);
    return area.contains(point);
  }

  /** The indicator under a point, or the image. */
  indicatorAt(point: MapPoint): IndicatorType {
    const { indicators, indicatorKinds, image } = this.measures;
    const inside = point.minus(this.position);
    if (indicators?.contains(inside)) {
      const slot = Math.floor((inside.x - indicators.x) / INDICATOR_SIZE);
      return indicatorKinds[Math.min(slot, indicatorKinds.length - 1)] ?? IndicatorType.none;
    }
    return image?.contains(inside) ? IndicatorType.image : IndicatorType.none;
  }
}
