import type { MapPoint } from '../../foundation/geometry/point.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { createFloatingNear } from '../../model/live/commands/createTopics.ts';
import { group } from '../../model/live/edit.ts';
import { isRelationship, type MapItem } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { setRelationshipPreview } from '../../model/live/overlays.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { DragOutState } from './dragOutState.ts';
import { itemAt } from './itemAt.ts';

/**
 * Creates a relationship to the item under the pointer, or else to a new floating topic. With Shift, also creates one in the
 * other direction. Selects the new topic, or else the relationship, so that its text can be typed.
 */
export class DragCreateRelationshipState extends DragOutState {
  protected preview(end: MapPoint | null): void {
    setRelationshipPreview(this.map, this.start, end);
  }

  protected create(place: MapPoint): void {
    const { map } = this;
    const target = this.#targetAt(place);
    if (target) selectOnly(map, group(map, () => this.#connect(target)) ?? target);
    else this.machine.addForUser(() => group(map, () => this.#connectNew(place)), { isPointedAt: true });
  }

  #connectNew(place: MapPoint): Topic {
    const floating = createFloatingNear(this.map, place);
    this.#connect(floating);
    return floating;
  }

  #connect(end: MapItem): Relationship | null {
    const relationship = createRelationship(this.map, this.start, end);
    if (this.keys.shift) createRelationship(this.map, end, this.start);
    return relationship;
  }

  #targetAt(place: MapPoint): MapItem | null {
    const item = itemAt(this.map, place);
    return isRelationship(item) && !this.settings.advancedRelationships ? null : item;
  }
}
