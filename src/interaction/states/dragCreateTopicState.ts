import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { DragOutState } from './dragOutState.ts';

/** Creates a subtopic where the pointer is released; with Shift, a callout. */
export class DragCreateTopicState extends DragOutState {
  protected preview(end: SurfacePoint | null): void {
    this.view.setTiePreview(this.start, end);
  }

  protected create(place: SurfacePoint): Topic | null {
    const topic = this.view.createTopic(this.keys.shift ? NewTopicKind.callout : NewTopicKind.child, place);
    selectOnly(this.map, topic);
    return topic;
  }
}
