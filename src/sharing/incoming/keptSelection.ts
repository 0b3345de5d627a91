import type { Guid } from '../../foundation/guid.ts';
import type { MapItem, MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { selectionRemove, selectThese } from '../../model/live/selection.ts';
import type { IsInHand } from '../sharingPorts.ts';

/**
 * Selected items that others delete are selected again when they come back, as after a cut and paste or an undo, unless the user
 * has selected anything else meanwhile.
 */
export class KeptSelection {
  /** What the user had selected before others deleted some of it. */
  #selected: readonly Guid[] = [];
  /** The selected items that are left. */
  #left: readonly MapObject[] = [];
  readonly #gone = new Set<MapItem>();

  constructor(
    private readonly map: MindMap,
    private readonly isInHand: IsInHand,
  ) {}

  /** Called when others delete this item. */
  deselectDeleted(item: MapItem): void {
    if (!item.isSelected) return;
    const { selectedItems } = this.map;
    if (!this.#isUntouched) this.#selected = selectedItems.map(({ id }) => id);
    selectionRemove(this.map, item);
    this.#left = [...selectedItems];
    this.#gone.add(item);
  }

  /** Selects again what is back. */
  selectReturned(): void {
    if (this.#selected.length === 0) return;
    // As nothing was selected, a panel may be open for the map itself.
    if (!this.#isUntouched || this.isInHand(this.map)) {
      this.#selected = [];
      return;
    }
    const items = this.#selected.map((id) => this.map.getItem(id)).filter((item) => item !== null);
    const visible = items.filter(({ isVisible }) => isVisible);
    if (visible.length > this.#left.length) selectThese(this.map, visible);
    this.#left = [...this.map.selectedItems];
  }

  /** Returns the selected items that others have deleted since the last call. */
  takeDeleted(): MapItem[] {
    const gone = [...this.#gone].filter(({ id }) => !this.map.getItem(id));
    this.#gone.clear();
    return gone;
  }

  get #isUntouched(): boolean {
    const { selectedItems } = this.map;
    return (
      selectedItems.length === this.#left.length &&
      selectedItems.every((item, index) => item === this.#left[index])
    );
  }
}
