import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { DrawOutState } from './drawOutState.ts';

/** Creates a subtopic where the pointer is released; with Shift, a callout. */
export class DragCreateTopicState extends DrawOutState {
  protected preview(end: SurfacePoint | null): void {
    this.mapVC.setTiePreview(this.start, end);
  }

  protected create(place: SurfacePoint): Topic | null {
    const { child, callout } = NewTopicKind;
    const topic = this.mapVC.createTopic(this.keys.shift ? callout : child, place);
    selectOnly(this.map, topic);
    return topic;
  }
}
