/** For tests of commands: what they act on, and what they record. */
import { defined } from '../../../foundation/testing/defined.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import type { MapItem } from '../item.ts';
import type { MindMap } from '../map.ts';
import { selectionAdd, selectOnly } from '../selection.ts';
import type { RecordingStack } from './fakePorts.ts';

/** The item that `mapOf` or `fullMap` made under this name. */
export function itemOf(map: MindMap, name: string): MapItem {
  const found = defined(map.getItem(idOf(name)), `item ${name}`);
  return found;
}

/** Selects these items alone; in order, since the last one counts most. */
export function select(map: MindMap, ...items: (string | MapItem)[]): void {
  selectOnly(map, null);
  for (const item of items) selectionAdd(map, typeof item === 'string' ? itemOf(map, item) : item);
}

/** The last step: its kind, then for each action the kind and the values; of a property the old and the new one. */
export function lastStep({ last }: RecordingStack): unknown[] {
  const actions = last?.actions.map((action) => {
    if (!('property' in action)) return [action.kind, ...action.values];
    const { kind, oldValue, value } = action.property;
    return [kind, oldValue, value];
  });
  return [last?.kind, ...(actions ?? [])];
}
