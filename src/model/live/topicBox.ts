import { type MapPoint, Size } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import { TopicOutline } from '../../foundation/topicOutline.ts';
import type { PTopic } from './topic.ts';

/** Where a topic stands and how large it is; all in map units. */
export class TopicBox {
  readonly rect = new RectF(0, 0, 150, 50);
  outline = new TopicOutline(0, new Size(10, 10), 1);
  /** The tie from the parent enters on the left. */
  pinInLeft = true;

  constructor(readonly topic: PTopic) {}

  get center(): MapPoint {
    return this.rect.getCenter();
  }

  /** The top left corner. */
  get position(): MapPoint {
    return this.rect.LT;
  }

  get size(): Size {
    return this.rect.getSize();
  }

  setPosition(position: MapPoint): void {
    this.rect.setPosition(position);
  }

  setCenter(center: MapPoint): void {
    this.rect.setCenter(center);
  }

  getClosestPoint(angle: number): MapPoint {
    return this.outline.getClosestPoint(this.center, angle);
  }

  getQMenuPoint(right: boolean): MapPoint {
    return this.outline.getQMenuPoint(this.center, right);
  }
}
