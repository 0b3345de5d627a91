/*
 * Models a line between two items that can itself be an end of other lines and a host of callouts.
 * Its properties are cells described by a field table, while its geometry is read from one Bezier
 * curve. Whatever asks for an anchor gets a point of that curve, so the answers are only as
 * current as the curve.
 */
import { Bezier } from '../../foundation/bezier.ts';
import type { GuidD } from '../../foundation/guid.ts';
import type { MapPoint } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import type { Alpha } from '../../presentation/liveliness/fades.ts';
import { automaticValue, RELATIONSHIP_DEFAULTS } from '../properties/defaults.ts';
import { TRItemTypeEnum } from '../properties/editEnums.ts';
import { ETieShape } from '../properties/enums.ts';
import type { Field } from '../properties/fieldKinds.ts';
import { RELATIONSHIP_FIELDS } from '../properties/fields.ts';
import { type CellsOf, defineCells } from '../properties/property.ts';
import { type IBalloonable, type IConnectable, IMapItem, newAlphas } from './item.ts';
import type { PMapDocument } from './map.ts';
import type { PTopic } from './topic.ts';

/**
 * Merges with the class below, so that the cells added to the prototype at the end are typed as
 * members.
 */
export interface PRelationship extends CellsOf<typeof RELATIONSHIP_FIELDS> {}

/** A line that the user drew between two items, or from an item to itself. */
export class PRelationship extends IMapItem implements IBalloonable {
  readonly alphas: Alpha[] = newAlphas();
  /**
   * Shared by all the anchor methods below; the object is never replaced, only its contents can
   * change.
   */
  readonly bezier = new Bezier();
  readonly callouts: PTopic[] = [];
  readonly relationships: PRelationship[] = [];

  constructor(
    readonly map: PMapDocument,
    readonly ref1: IConnectable,
    readonly ref2: IConnectable,
  ) {
    super();
  }

  get guID(): GuidD {
    return this.guid.getValue();
  }

  override get itemType(): TRItemTypeEnum {
    return TRItemTypeEnum.relation;
  }

  /**
   * The call inside goes to the imported function, not back to this method.
   */
  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(RELATIONSHIP_DEFAULTS, this, name, field);
  }

  /**
   * Compares by identity: true only if both ends are the very same object.
   */
  get isReflection(): boolean {
    return this.ref1 === this.ref2;
  }

  get isVisible(): boolean {
    return this.visible.getValue();
  }

  get bA_Parent(): IBalloonable {
    return this;
  }

  readonly isCentral = false;
  readonly isFloat = false;
  readonly isNormalTopic = false;
  readonly isCallout = false;
  readonly mustHostCallouts = true;
  readonly level = 0;
  readonly tieShapeOfChildren = ETieShape.straightTieShape;

  getYaspect(): number {
    return 1;
  }

  /** A relationship that ends here ends in a point of this line. */
  useAdditionalRelCalc(): boolean {
    return false;
  }

  /**
   * The two ends use different points, a quarter and three quarters along, while the general
   * anchor is the middle.
   */
  getRef1Center(): MapPoint {
    return this.bezier.middlePoint25;
  }

  getRef2Center(): MapPoint {
    return this.bezier.middlePoint75;
  }

  getRef1Point(): MapPoint {
    return this.getRef1Center();
  }

  getRef2Point(): MapPoint {
    return this.getRef2Center();
  }

  getRefCenter(): MapPoint {
    return this.bezier.middlePoint50;
  }

  getRefPoint(): MapPoint {
    return this.getRefCenter();
  }

  getRefPointPinOut(): MapPoint {
    return this.getRefCenter();
  }

  getQMenuPoint(): MapPoint {
    return this.getRefCenter();
  }

  /**
   * Surrounds just the middle point, not the extent of the line.
   */
  getRefRect(): RectF {
    return RectF.around(this.getRefCenter());
  }
}
// Runs once when the module loads, and has to come before the first instance is used.
defineCells(PRelationship.prototype, RELATIONSHIP_FIELDS);
