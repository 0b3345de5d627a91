import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { group } from '../../model/live/edit.ts';
import { isRelationship, type MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { DragOutState } from './dragOutState.ts';
import { itemAt } from './itemAt.ts';

/**
 * Creates a relationship to the item under the pointer, or else to a new floating topic. With Shift, also creates one in the
 * other direction. Selects the new topic, or else the relationship, so that its text can be typed.
 */
export class DragCreateRelationshipState extends DragOutState {
  protected preview(end: SurfacePoint | null): void {
    this.view.setRelationshipPreview(this.start, end);
  }

  protected create(place: SurfacePoint): Topic | null {
    const { view, start } = this;
    const target = this.#targetAt(place);
    return group(this.map, () => {
      const floating = target ? null : view.createFloating(place);
      const end = target ?? floating;
      const relationship = createRelationship(this.map, start, end);
      if (this.keys.shift) createRelationship(this.map, end, start);
      selectOnly(this.map, floating ?? relationship ?? end);
      return floating;
    });
  }

  #targetAt(place: SurfacePoint): MapItem | null {
    const item = itemAt(this.view, place);
    return isRelationship(item) && !this.settings.advancedRelationships ? null : item;
  }
}
