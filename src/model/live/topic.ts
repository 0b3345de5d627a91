/*
 * Models one topic as a node in the tree of a map, with links to its parent, children, callouts,
 * boundaries and relationships. Its stored properties are cells that `defineCells` puts on the
 * prototype, and the getters read them afresh at each call. Everything about place and size is
 * left to `box`, which measures the topic when asked; the methods for reference points only pass
 * its answers on.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { MapPoint } from '../../foundation/point.ts';
import type { RectF } from '../../foundation/rect.ts';
import { Uid } from '../../foundation/timers.ts';
import type { Alpha } from '../../presentation/liveliness/fades.ts';
import { automaticValue, TOPIC_DEFAULTS } from '../properties/defaults.ts';
import { TRItemTypeEnum } from '../properties/editEnums.ts';
import { type ETieShape, ETopicType } from '../properties/enums.ts';
import type { Field } from '../properties/fieldKinds.ts';
import { TOPIC_FIELDS } from '../properties/fields.ts';
import { type CellsOf, defineCells } from '../properties/property.ts';
import type { PBoundary } from './boundary.ts';
import { type IBalloonable, IMapItem, isTopic, newAlphas } from './item.ts';
import type { PMapDocument } from './map.ts';
import type { PRelationship } from './relationship.ts';
import { TopicBox } from './topicBox.ts';

/**
 * Merges with the class of the same name, so that the compiler knows the cells that are added at
 * run time.
 */
export interface PTopic extends CellsOf<typeof TOPIC_FIELDS> {}

/** A central topic, subtopic, floating topic or callout. */
export class PTopic extends IMapItem implements IBalloonable {
  /** The topic under the pointer, by its `int_UID`; it shows its collapse sign. */
  static hoveredTopic = -1;

  readonly int_UID = Uid.newUid();
  readonly alphas: Alpha[] = newAlphas();
  /** Its place and measures. */
  readonly box: TopicBox = new TopicBox(this);

  /**
   * Null for a topic without a parent. It may also be something other than a topic, which is why
   * `pTarent` exists.
   */
  parent: IBalloonable | null = null;
  readonly children: PTopic[] = [];
  readonly callouts: PTopic[] = [];
  /** Kept by the boundaries and relationships themselves. */
  readonly boundaries: PBoundary[] = [];
  readonly relationships: PRelationship[] = [];
  /** Type of the topic that its tree starts with, and the number of steps below that one. */
  grandpaType = ETopicType.centralElement;
  /**
   * 0 for the topic that starts the tree, 1 for its children.
   */
  level = 0;

  constructor(readonly map: PMapDocument) {
    super();
  }

  get guID(): GuidD {
    return this.guid.getValue();
  }

  override get itemType(): TRItemTypeEnum {
    return TRItemTypeEnum.topic;
  }

  /**
   * Gives the rules the topic itself, so that a default can depend on its other properties.
   */
  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(TOPIC_DEFAULTS, this, name, field);
  }

  /**
   * Null as well when the parent is not a topic. The box relies on this to tell the parent topic's
   * box that a child has moved.
   */
  get pTarent(): PTopic | null {
    return isTopic(this.parent) ? this.parent : null;
  }

  get bA_Parent(): IBalloonable | null {
    return this.parent;
  }

  get isVisible(): boolean {
    return this.visible.getValue();
  }

  /**
   * This and the three getters like it compare one cell with different values, so at most one of
   * them is true.
   */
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

  /**
   * Height for each unit of width: 50 by 150 gives a third.
   */
  getYaspect(): number {
    return this.box.size.height / this.box.size.width;
  }

  useAdditionalRelCalc(): boolean {
    return true;
  }

  /**
   * A copy, since `box.rect` is the live area: changing that directly would move the topic without
   * its ties noticing.
   */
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

  /**
   * The angle is in radians from the centre, clockwise as on the screen. Both ends of a
   * relationship get the same answer for the same angle.
   */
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

  /**
   * The child and its centre make no difference here; the angle alone decides.
   */
  getRefPointPinOut(angle: number, _child: PTopic, _childCenter: MapPoint): MapPoint {
    return this.getRefPoint(angle);
  }
}
// Runs once as the module loads. Without it `guid`, `visible` and `topicType` would be undefined
// and the getters above would throw.
defineCells(PTopic.prototype, TOPIC_FIELDS);
