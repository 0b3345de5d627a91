import type { Guid } from '../../../foundation/guid.ts';

/** Takes the first occurrence out of a list; false when there was none. */
export function removeFrom<T>(list: T[], item: T): boolean {
  const index = list.indexOf(item);
  if (index >= 0) list.splice(index, 1);
  return index >= 0;
}

/** Undo may have brought back another item under the same identifier; that one stays registered. */
export function unregister<T extends { readonly id: Guid }>(registry: Map<Guid, T>, item: T): void {
  if (registry.get(item.id) === item) registry.delete(item.id);
}
