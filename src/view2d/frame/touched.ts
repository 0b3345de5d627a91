import type { ChangeNotes } from '../../model/live/changeNotes.ts';
import { isBoundary, isMapItem, type MapItem, MapObject } from '../../model/live/item.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { CellOwner } from '../../model/properties/cell.ts';

/** Names of the map's properties that don't change how its items look. */
const BEHIND_ITEMS = /^fg|^bg(?!Color$|imageTransparency$)|^name$/;

/** The items that may look different from the last frame. Those that only depend on them are added by `dependents.ts`. */
export class Touched {
  readonly items = new Set<MapItem>();
  /** Items were added or removed, or are drawn in another order. */
  isReordered = false;
  /** Set if it can't be told what has changed: everything counts as touched. */
  isAll = false;

  constructor(notes: Iterable<ChangeNotes> = []) {
    for (const each of notes) this.addNotes(each);
  }

  add(item: object | null): void {
    if (item instanceof MapObject && isMapItem(item)) this.items.add(item);
  }

  join({ items, isReordered, isAll }: Touched): void {
    for (const item of items) this.items.add(item);
    this.isReordered ||= isReordered;
    this.isAll ||= isAll;
  }

  addNotes(notes: ChangeNotes): void {
    for (const { owner, name } of notes.cells.keys()) {
      this.#addOwner(owner.recordOwner ?? owner, name);
      if (name === 'visible') this.isReordered = true;
    }
    for (const topic of notes.boxes.keys()) this.items.add(topic);
    for (const [topic, parent] of notes.parents) {
      this.items.add(topic);
      this.add(parent);
    }
    for (const item of [...notes.created, ...notes.deleted]) {
      this.items.add(item);
      if (isBoundary(item) && !item.fillColor.isAutomatic()) this.isAll = true;
    }
    for (const owner of notes.changedObjects) {
      this.add(owner);
      if (isBoundary(owner as MapObject)) this.#addEnclosed(owner as Boundary, notes);
    }
    if (notes.lists.size + notes.parents.size + notes.created.size + notes.deleted.size > 0)
      this.isReordered = true;
  }

  /** Adds the topics that a boundary no longer or newly encloses, since other boundaries around these change too. */
  #addEnclosed(boundary: Boundary, notes: ChangeNotes): void {
    this.isReordered = true;
    const { enclosed = [] } = notes.formerFieldsOf(boundary);
    if (enclosed === boundary.enclosed) return;
    for (const topic of [...enclosed, ...boundary.enclosed]) this.items.add(topic);
  }

  #addOwner(owner: CellOwner, name: string): void {
    if (owner instanceof MapObject && isMapItem(owner)) {
      this.items.add(owner);
      // Texts on the boundary may need another colour to stay readable.
      if (isBoundary(owner) && name === 'fillColor') this.isAll = true;
    } else if (!isMap(owner) || !BEHIND_ITEMS.test(name)) this.isAll = true;
  }
}

const isMap = (owner: CellOwner): owner is MindMap => 'journal' in owner;
