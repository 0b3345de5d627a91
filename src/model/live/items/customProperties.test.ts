import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import type { CustomPropertyRecord } from '../../records/smallRecords.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { select } from '../testing/commands.ts';
import type { RecordingStack } from '../testing/fakePorts.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import type { CustomProperty, CustomPropertyList } from './customProperties.ts';

function sample(...names: string[]) {
  const { map, topic, stack, ui: page } = openTestMap('C');
  const editor = topic('C').propertyList;
  const made = names.map((name) => editor.create(name)) as CustomProperty[];
  return { map, C: topic('C'), editor, made, stack, page };
}

/** The record that the action of the last step holds. */
function recorded(stack: RecordingStack): unknown {
  const action = stack.last?.actions[0];
  return JSON.parse((action && 'values' in action && action.values[1]) || '');
}

const order = ({ items }: CustomPropertyList) => {
  const indices = items.map(({ orderIndex }) => orderIndex.getValue());
  expect(indices).toEqual(indices.map((_, index) => index));
  return items.map(({ name }) => name.getValue()).join('');
};

test('a new property is recorded with its topic, and with all that undo and redo need to restore it', () => {
  const { map, C, editor, made, stack, page } = sample('A');
  const [A] = made;
  expect(stack.steps).toMatchObject([
    { kind: 291, isOpen: false, actions: [{ item: A, values: [C.id, expect.any(String)] }] },
  ]);
  expect(recorded(stack)).toMatchObject({
    name: 'A',
    type: 10,
    orderIndex: 0,
    basic: true,
  });
  expect(A && map.getCustomProperty(A.id)).toBe(A);
  expect(page.events.at(-1)).toEqual({
    name: 'onChangedCustomProperties',
    value: editor.forUi(),
  });
  expect([editor.create('A'), stack.steps.length]).toEqual([null, 1]);
});

test('a deleted topic takes no new property', () => {
  const { map, editor, stack } = sample();
  select(map, 'C');
  deleteSelected(map);
  expect([editor.create('A'), stack.steps.length]).toEqual([null, 1]);
});

test('values are stored in Base64, and reach the page as text', () => {
  const { editor, made, stack } = sample('A');
  const id = made[0]?.id ?? Guid.empty;
  expect(editor.changeValue(id, 'Über')).toBe(true);
  expect(stack.last).toMatchObject({ kind: 1903, actions: [{ property: { value: 'w5xiZXI=' } }] });
  expect(editor.forUi()).toEqual([{ guid: id, name: 'A', data: 'Über', type: 10 }]);
  expect(editor.changeValue(id, null)).toBe(true);
  expect(editor.forUi()[0]?.data).toBe('');
  expect(editor.changeType(Guid.create(), 1)).toBe(false);
});

test('properties that other programs stored under one identifier, or without one, get their own: the same on all pages', () => {
  const stored = mapOf('C\n  A\n  B');
  const [guid, name] = [Guid.create(), 'P'];
  for (const topic of stored.topics) topic.customProperties = [{ guid, name }, { name }];
  const [first = [], second] = [1, 2].map(() =>
    openTestMap(stored).map.topics.flatMap(({ customProperties }) => customProperties.map(({ id }) => id)),
  );
  expect(first).toEqual(second);
  expect(first[0]).toBe(guid);
  expect(new Set(first).size).toBe(6);
});

test('a deleted property comes back to its place, whatever the others are called by now', () => {
  const { editor, made, stack, page } = sample('A', 'B', 'C');
  const B = made[1] as CustomProperty;
  editor.remove(B.id);
  expect([order(editor), page.events.length]).toEqual(['AC', 4]);
  const record = recorded(stack) as CustomPropertyRecord;
  editor.changeName(made[0]?.id ?? Guid.empty, 'B');
  expect(editor.restore(record)?.id).toBe(B.id);
  expect([order(editor), editor.restore(record)]).toEqual(['BBC', null]);
});

test.each<[string, string, string | null, string]>([
  ['to the front', 'C', Guid.empty, 'CAB'],
  ['to the end', 'A', null, 'BCA'],
  ['behind another one', 'C', 'A', 'ACB'],
  ['behind one that is gone', 'B', Guid.create(), 'ACB'],
  ['behind itself', 'B', 'B', 'ABC'],
])('a replayed move goes %s', (_name, moved, after, expected) => {
  const { editor, made } = sample('A', 'B', 'C');
  // `moved` and `after` are names of properties, or identifiers.
  const idOf = (name: string) =>
    made.find((property) => property.name.getValue() === name)?.id ?? Guid.from(name);
  editor.move(idOf(moved), after === null ? null : idOf(after));
  expect(order(editor)).toBe(expected);
});

test('moves of the user are recorded with the place before and after, and only when something moves', () => {
  const { editor, made, stack } = sample('A', 'B', 'C');
  const [a, b, c] = made.map(({ id }) => id) as [Guid, Guid, Guid];
  expect([
    editor.movePosition(a, true),
    editor.movePosition(c, false),
    editor.movePositionBeforeOrAfter(a, b, true),
    editor.movePositionBeforeOrAfter(b, b, true),
  ]).toEqual([false, false, false, false]);
  expect(stack.steps.length).toBe(3);
  expect([editor.movePosition(b, true), order(editor)]).toEqual([true, 'BAC']);
  expect(stack.last).toMatchObject({
    kind: 1904,
    actions: [{ property: { oldValue: a, value: Guid.empty } }],
  });
  expect([editor.movePosition(b, false), order(editor)]).toEqual([true, 'ABC']);
  expect([editor.movePositionBeforeOrAfter(c, b, true), order(editor)]).toEqual([true, 'ACB']);
  expect(stack.last).toMatchObject({ actions: [{ property: { oldValue: b, value: a } }] });
});
