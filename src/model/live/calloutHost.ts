import type { MapPoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Alpha } from '../../presentation/liveliness/fades.ts';
import { TieShape } from '../properties/enums.ts';
import type { Property } from '../properties/property.ts';
import { MapObject, newAlphas } from './item.ts';
import type { Relationship } from './items/relationship.ts';
import type { Topic } from './items/topic.ts';

export interface CalloutHost {
  readonly visible: Property<boolean>;
}

/** A relationship or a boundary: it carries callouts, but no subtopics, and belongs to no tree itself. */
export abstract class CalloutHost extends MapObject {
  readonly alphas: Alpha[] = newAlphas();
  readonly betas: Alpha[] = [null];
  readonly callouts: Topic[] = [];
  readonly relationships: Relationship[] = [];

  readonly isCentral = false;
  readonly isFloat = false;
  readonly isNormalTopic = false;
  readonly isCallout = false;
  readonly mustHostCallouts = true;
  readonly level = 0;
  readonly tieShapeOfChildren = TieShape.straightTieShape;

  /** The point from which callouts are placed, and at which the quick menu opens. */
  abstract getRefCenter(): MapPoint;
  /** Where the tie to a callout in this direction starts. */
  abstract getRefPoint(angle: number): MapPoint;

  get isVisible(): boolean {
    return this.visible.getValue();
  }

  getYaspect(): number {
    return 1;
  }

  getQMenuPoint(): MapPoint {
    return this.getRefCenter();
  }

  isInQuickMenuZone(point: MapPoint, radius: number): boolean {
    return point.insideCircle(this.getRefCenter(), radius);
  }

  getRefPointPinOut(angle: number): MapPoint {
    return this.getRefPoint(angle);
  }

  getRefPointPinIn(angle: number): MapPoint {
    return this.getRefPoint(angle);
  }

  getRefRect(): Rect {
    return Rect.around(this.getRefCenter());
  }
}
