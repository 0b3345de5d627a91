import type { MapPoint } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { type CellsOf, defineCells } from '../../properties/cell.ts';
import { type TieShape, TopicType } from '../../properties/enums.ts';
import { TOPIC_FIELDS } from '../../properties/fields.ts';
import { isTopic, MapObject, type TopicParent } from '../item.ts';
import type { MindMap } from '../map.ts';
import type { TopicBox } from '../measures/topicBox.ts';
import type { Boundary } from './boundary.ts';
import type { Relationship } from './relationship.ts';
import type { Topic } from './topic.ts';

export interface TopicNode extends CellsOf<typeof TOPIC_FIELDS> {}

/** The part of a topic that knows its parent, children and callouts, and tells ties and relationships where to meet it. */
export abstract class TopicNode extends MapObject {
  /** Its place and measures. */
  abstract readonly box: TopicBox;

  /** Changed by `setParent` of `topicTree.ts` only, as are the lists of children and callouts. */
  parent: TopicParent | null = null;
  readonly children: Topic[] = [];
  readonly callouts: Topic[] = [];
  /** Kept by the boundaries and relationships themselves. */
  readonly boundaries: Boundary[] = [];
  readonly relationships: Relationship[] = [];
  /** Type of the topic that its tree starts with, and the number of steps below that one. */
  rootType = TopicType.centralElement;
  depth = 0;

  constructor(readonly map: MindMap) {
    super();
  }

  get parentTopic(): Topic | null {
    return isTopic(this.parent) ? this.parent : null;
  }

  /** A callout of a relationship or a boundary. */
  protected get hangsOnLine(): boolean {
    return this.parent?.hasOnlyCallouts ?? false;
  }

  get isVisible(): boolean {
    return this.visible.getValue();
  }

  get isCentral(): boolean {
    return this.topicType.getValue() === TopicType.centralElement;
  }

  get isSubtopic(): boolean {
    return this.topicType.getValue() === TopicType.topicElement;
  }

  get isCallout(): boolean {
    return this.topicType.getValue() === TopicType.calloutElement;
  }

  get isFloating(): boolean {
    return this.topicType.getValue() === TopicType.floatingElement;
  }

  get hasOnlyCallouts(): boolean {
    return false;
  }

  get tieShapeOfChildren(): TieShape {
    return this.tieShape.getValue();
  }

  getHeightRatio(): number {
    return this.box.size.height / this.box.size.width;
  }

  hasOutline(): boolean {
    return true;
  }

  getAnchorRect(): Rect {
    return this.box.rect.getCopy();
  }

  getAnchor(): MapPoint {
    return this.box.center;
  }

  getOutgoingCenter(): MapPoint {
    return this.box.center;
  }

  getIncomingCenter(): MapPoint {
    return this.box.center;
  }

  getAnchorAt(angle: number): MapPoint {
    return this.box.getClosestPoint(angle);
  }

  getOutgoingPoint(angle: number): MapPoint {
    return this.box.getClosestPoint(angle);
  }

  getIncomingPoint(angle: number): MapPoint {
    return this.box.getClosestPoint(angle);
  }

  getQuickMenuPoint(right: boolean): MapPoint {
    return this.box.getQuickMenuPoint(right);
  }

  /** The upper half of a square around the corner at which the quick menu opens. */
  quickMenuZone(radius: number, right: boolean): Rect {
    const { x, y } = this.getQuickMenuPoint(right);
    return new Rect(x - radius, y - radius, 2 * radius, radius);
  }

  isInQuickMenuZone(point: MapPoint, radius: number, right: boolean): boolean {
    return this.quickMenuZone(radius, right).contains(point);
  }
}
defineCells(TopicNode.prototype, TOPIC_FIELDS);
