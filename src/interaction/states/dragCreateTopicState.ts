/*
 * Supplies the two parts that DragOutState leaves open: a tie line from the start item to the
 * pointer, and the topic made on release.
 */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import { createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { setTiePreview } from '../../model/live/overlays.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { DragOutState } from './dragOutState.ts';

/** Creates a subtopic where the pointer is released; with Shift, a callout. */
export class DragCreateTopicState extends DragOutState {
  protected preview(end: MapPoint | null): void {
    setTiePreview(this.map, this.start, end);
  }

  protected create(place: MapPoint): void {
    // Shift counts at the release, so it can still be pressed or let go during the drag.
    const kind = this.keys.shift ? NewTopicKind.callout : NewTopicKind.child;
    this.machine.addForUser(() => createTopicForUser(this.map, kind, place), { isPointedAt: true });
  }
}
