/** For tests of commands: what they act on, and what they record. */
import { defined } from '../../../foundation/testing/defined.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { changeText } from '../commands/changeText.ts';
import { createTopicForUser } from '../commands/createTopics.ts';
import type { MapItem } from '../item.ts';
import type { Topic } from '../items/topic.ts';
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

/** Adds a topic to an item, as a key does, and types its text. */
export function typeTopic(on: MapItem, text: string, kind = NewTopicKind.child): Topic {
  select(on.map, on);
  const typed = defined(createTopicForUser(on.map, kind), 'new topic');
  changeText(typed, text);
  return typed;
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
