import type { MapItem } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { selectionRemove, selectThese } from '../../model/live/selection.ts';
import type { IsInHand } from '../sharingPorts.ts';

/**
 * Selected items that others delete are selected again when they come back, as after a cut and paste or an undo, unless the user
 * has selected anything else meanwhile, or cleared the selection.
 */
export class KeptSelection {
  readonly #gone = new Set<MapItem>();

  constructor(
    private readonly map: MindMap,
    private readonly isInHand: IsInHand,
  ) {}

  /** Called when others delete this item. */
  deselectDeleted(item: MapItem): void {
    if (!item.isSelected) return;
    const { selectedItems, userState } = this.map;
    const { selectedBefore } = userState;
    const selected = selectedBefore.length > 0 ? selectedBefore : selectedItems.map(({ id }) => id);
    selectionRemove(this.map, item);
    userState.selectedBefore = selected;
    this.#gone.add(item);
  }

  /** Selects again what is back. */
  selectReturned(): void {
    const { map } = this;
    const { userState } = map;
    // As nothing was selected, a panel may be open for the map itself.
    if (this.isInHand(map)) userState.selectedBefore = [];
    const { selectedBefore } = userState;
    const items = selectedBefore.map((id) => map.getItem(id)).filter((item) => item !== null);
    const visible = items.filter(({ isVisible }) => isVisible);
    if (visible.length <= map.selectedItems.length) return;
    selectThese(map, visible);
    userState.selectedBefore = selectedBefore;
  }

  /** Returns the selected items that others have deleted since the last call. */
  takeDeleted(): MapItem[] {
    const gone = [...this.#gone].filter(({ id }) => !this.map.getItem(id));
    this.#gone.clear();
    return gone;
  }
}
