import { type Fadable, type Opacity, setOpacities } from '../../animation/fades.ts';
import type { MapPoint, PolarPoint } from '../../foundation/geometry/point.ts';
import { isTopic, type MapItem } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { IconResource } from '../../model/live/pictures/resources.ts';
import type { Cell } from '../../model/properties/cell.ts';
import type { PassingFrame } from '../passing.ts';

/**
 * Writes into the items the values that only one frame shows. To be used inside `temporarily` of the map's journal, which
 * restores everything except opacities and the ends of growing lines. Only drawing reads those, and `clear` resets them.
 */
export class PassingValues implements PassingFrame {
  /** Items that look different because of values that the map's change notes don't include. */
  readonly changed = new Set<object>();
  /** Those of them that are faded out completely. */
  readonly invisible = new Set<object>();
  readonly #faded = new Set<Opacity[]>();
  readonly #growing = new Set<Relationship | Topic>();

  place(topic: Topic, center: MapPoint): void {
    topic.box.setCenter(center);
  }

  fade(item: Fadable, rest: Opacity, tie: Opacity): void {
    setOpacities(item, rest, tie);
    this.changed.add(item);
    if (rest === 0 && tie === 0) this.invisible.add(item);
    else this.invisible.delete(item);
    this.#faded.add(item.opacities);
  }

  fadeLayer(item: Fadable, layer: number, alpha: Opacity): void {
    const { opacities } = item;
    this.changed.add(item);
    this.invisible.delete(item);
    opacities[layer] = alpha;
    this.#faded.add(opacities);
  }

  /** How much of the icon shows, from 0 to 1. */
  revealIcon({ visibleParts }: IconResource, alpha: Opacity): void {
    visibleParts[0] = alpha;
    this.#faded.add(visibleParts);
  }

  hide(item: MapItem): void {
    this.value(item.visible, false);
  }

  bend(relationship: Relationship, point1: PolarPoint, point2: PolarPoint): void {
    relationship.setControlOffset(1, point1);
    relationship.setControlOffset(2, point2);
  }

  reach(item: Relationship | Topic, end: MapPoint): void {
    setEnd(item, end);
    this.#growing.add(item);
    this.changed.add(item);
  }

  value<T>(cell: Cell<T>, value: T): void {
    // The journal only restores values that have been read before.
    cell.getValue();
    cell.setValue(value, cell.isAutomatic(), false);
  }

  clear(): void {
    for (const alphas of this.#faded) alphas.fill(null);
    for (const item of this.#growing) setEnd(item, null);
  }
}

function setEnd(item: Relationship | Topic, end: MapPoint | null): void {
  if (isTopic(item)) item.box.forcedTieEnd = end;
  else item.forcedEndPoint = end;
}
