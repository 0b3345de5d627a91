import type { Opacity } from '../../animation/fades.ts';
import type { MapPoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Cell } from '../properties/cell.ts';
import { TieShape } from '../properties/enums.ts';
import { MapObject, newOpacities } from './item.ts';
import type { Relationship } from './items/relationship.ts';
import type { Topic } from './items/topic.ts';

export interface CalloutParent {
  readonly visible: Cell<boolean>;
}

/** A relationship or a boundary: it carries callouts, but no subtopics, and belongs to no tree itself. */
export abstract class CalloutParent extends MapObject {
  readonly opacities: Opacity[] = newOpacities();
  readonly extraOpacities: Opacity[] = [null];
  readonly callouts: Topic[] = [];
  readonly relationships: Relationship[] = [];

  readonly isCentral = false;
  readonly isFloating = false;
  readonly isSubtopic = false;
  readonly isCallout = false;
  readonly hasOnlyCallouts = true;
  readonly depth = 0;
  readonly tieShapeOfChildren = TieShape.straightTieShape;

  /** The point from which callouts are placed, and at which the quick menu opens. */
  abstract getAnchor(): MapPoint;
  /** Where the tie to a callout in this direction starts. */
  abstract getAnchorAt(angle: number): MapPoint;

  get isVisible(): boolean {
    return this.visible.getValue();
  }

  getHeightRatio(): number {
    return 1;
  }

  getQuickMenuPoint(): MapPoint {
    return this.getAnchor();
  }

  isInQuickMenuZone(point: MapPoint, radius: number): boolean {
    return point.insideCircle(this.getAnchor(), radius);
  }

  getTieStart(angle: number): MapPoint {
    return this.getAnchorAt(angle);
  }

  getTieEnd(angle: number): MapPoint {
    return this.getAnchorAt(angle);
  }

  getAnchorRect(): Rect {
    return Rect.around(this.getAnchor());
  }
}
