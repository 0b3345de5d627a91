/*
 * A boundary is both an item of the map and something that callouts and relationships can be
 * attached to. Its stored properties come from the cells for `BOUNDARY_FIELDS`, while the class
 * body answers the questions that a parent of callouts is asked. All reference points lead back to
 * `center`, so a change of that one field moves every place where something is attached.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { type MapPoint, Point } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import type { Alpha } from '../../presentation/liveliness/fades.ts';
import { automaticValue, BOUNDARY_DEFAULTS } from '../properties/defaults.ts';
import { TRItemTypeEnum } from '../properties/editEnums.ts';
import { ETieShape } from '../properties/enums.ts';
import type { Field } from '../properties/fieldKinds.ts';
import { BOUNDARY_FIELDS } from '../properties/fields.ts';
import { type CellsOf, defineCells } from '../properties/property.ts';
import { type IBalloonable, IMapItem, newAlphas } from './item.ts';
import type { PMapDocument } from './map.ts';
import type { PRelationship } from './relationship.ts';
import type { PTopic } from './topic.ts';

/**
 * Merges with the class below, which makes the cells known to the type checker. It adds nothing at
 * run time; `defineCells` at the end does that part.
 */
export interface PBoundary extends CellsOf<typeof BOUNDARY_FIELDS> {}

/** An outline around a topic, or around siblings, and everything visible below them. */
export class PBoundary extends IMapItem implements IBalloonable {
  readonly alphas: Alpha[] = newAlphas();
  /** The first one decides the automatic colours. */
  parents: readonly PTopic[] = [];
  readonly callouts: PTopic[] = [];
  readonly relationships: PRelationship[] = [];
  center: MapPoint = new Point();

  constructor(readonly map: PMapDocument) {
    super();
  }

  get guID(): GuidD {
    return this.guid.getValue();
  }

  override get itemType(): TRItemTypeEnum {
    return TRItemTypeEnum.boundary;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(BOUNDARY_DEFAULTS, this, name, field);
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

  useAdditionalRelCalc(): boolean {
    return true;
  }

  /**
   * Asks for a copy instead of handing out `center` itself. The methods below that return a point
   * end here, too.
   */
  getRefCenter(): MapPoint {
    return this.center.getCopy();
  }

  getRef1Center(): MapPoint {
    return this.getRefCenter();
  }

  getRef2Center(): MapPoint {
    return this.getRefCenter();
  }

  /**
   * The angle has no effect: 0 and 90 degrees give the same point.
   */
  getRefPoint(_angle: number): MapPoint {
    return this.getRefCenter();
  }

  getRef1Point(angle: number): MapPoint {
    return this.getRefPoint(angle);
  }

  getRef2Point(angle: number): MapPoint {
    return this.getRefPoint(angle);
  }

  getRefPointPinOut(angle: number): MapPoint {
    return this.getRefPoint(angle);
  }

  getQMenuPoint(): MapPoint {
    return this.getRefCenter();
  }

  getRefRect(): RectF {
    return RectF.around(this.center);
  }
}
// Works on the prototype when the module is loaded, so one call serves all boundaries.
defineCells(PBoundary.prototype, BOUNDARY_FIELDS);
