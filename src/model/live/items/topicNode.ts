import type { MapPoint } from '../../../foundation/geometry/point.ts';
import { RectF } from '../../../foundation/geometry/rect.ts';
import { type ETieShape, ETopicType } from '../../properties/enums.ts';
import { TOPIC_FIELDS } from '../../properties/fields.ts';
import { type CellsOf, defineCells } from '../../properties/property.ts';
import { type IBalloonable, IMapItem, isTopic } from '../item.ts';
import type { PMapDocument } from '../map.ts';
import type { TopicBox } from '../measures/topicBox.ts';
import type { PBoundary } from './boundary.ts';
import type { PRelationship } from './relationship.ts';
import type { PTopic } from './topic.ts';

export interface TopicNode extends CellsOf<typeof TOPIC_FIELDS> {}

/** The part of a topic that knows its parent, children and callouts, and tells ties and relationships where to meet it. */
export abstract class TopicNode extends IMapItem {
  /** Its place and measures. */
  abstract readonly box: TopicBox;

  /** Changed by `setParent` of `topicTree.ts` only, as are the lists of children and callouts. */
  parent: IBalloonable | null = null;
  readonly children: PTopic[] = [];
  readonly callouts: PTopic[] = [];
  /** Kept by the boundaries and relationships themselves. */
  readonly boundaries: PBoundary[] = [];
  readonly relationships: PRelationship[] = [];
  /** Type of the topic that its tree starts with, and the number of steps below that one. */
  grandpaType = ETopicType.centralElement;
  level = 0;

  constructor(readonly map: PMapDocument) {
    super();
  }

  get pTarent(): PTopic | null {
    return isTopic(this.parent) ? this.parent : null;
  }

  /** A callout of a relationship or a boundary. */
  protected get hangsOnLine(): boolean {
    return this.parent?.mustHostCallouts ?? false;
  }

  get isVisible(): boolean {
    return this.visible.getValue();
  }

  get isCentral(): boolean {
    return this.topicType.getValue() === ETopicType.centralElement;
  }

  get isNormalTopic(): boolean {
    return this.topicType.getValue() === ETopicType.topicElement;
  }

  get isCallout(): boolean {
    return this.topicType.getValue() === ETopicType.calloutElement;
  }

  get isFloat(): boolean {
    return this.topicType.getValue() === ETopicType.floatingElement;
  }

  get mustHostCallouts(): boolean {
    return false;
  }

  get tieShapeOfChildren(): ETieShape {
    return this.tieShape.getValue();
  }

  getYaspect(): number {
    return this.box.size.height / this.box.size.width;
  }

  useAdditionalRelCalc(): boolean {
    return true;
  }

  getRefRect(): RectF {
    return this.box.rect.getCopy();
  }

  getRefCenter(): MapPoint {
    return this.box.center;
  }

  getRef1Center(): MapPoint {
    return this.box.center;
  }

  getRef2Center(): MapPoint {
    return this.box.center;
  }

  getRefPoint(angle: number): MapPoint {
    return this.box.getClosestPoint(angle);
  }

  getRef1Point(angle: number): MapPoint {
    return this.box.getClosestPoint(angle);
  }

  getRef2Point(angle: number): MapPoint {
    return this.box.getClosestPoint(angle);
  }

  getQMenuPoint(right: boolean): MapPoint {
    return this.box.getQMenuPoint(right);
  }

  /** The upper half of a square around the corner at which the quick menu opens. */
  quickMenuZone(radius: number, right: boolean): RectF {
    const { x, y } = this.getQMenuPoint(right);
    return new RectF(x - radius, y - radius, 2 * radius, radius);
  }

  isInQuickMenuZone(point: MapPoint, radius: number, right: boolean): boolean {
    return this.quickMenuZone(radius, right).contains(point);
  }
}
defineCells(TopicNode.prototype, TOPIC_FIELDS);
