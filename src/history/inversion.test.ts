import { expect, test } from 'vitest';
import { RecordType } from '../model/properties/editEnums.ts';
import type { EditRecord, MethodAction, PropertyAction } from './changeRecords.ts';
import { inverseOf } from './inversion.ts';

const mainOf = (edit: Partial<EditRecord>): EditRecord => ({
  trType: RecordType.trMain,
  dateCreated: 5,
  actions: [],
  ...edit,
});

const method = (kind: number, values: string[] = [], methodType = 1): MethodAction => ({
  trType: RecordType.trMethod,
  kind,
  methodType,
  values,
});
const property = (kind: number, value = {}): PropertyAction => ({
  trType: RecordType.trProperty,
  value: { trType: RecordType.trPropertyValue, kind, ...value },
});
const kindsOf = ({ kind, actions }: EditRecord) => [
  kind,
  ...actions.map((action) => ('kind' in action ? action.kind : 'value' in action && action.value?.kind)),
];

test('the inverse exchanges old and new, and runs backwards', () => {
  const change = { oldValue: 'a', value: 'b', oldIsAuto: true, isAuto: false };
  const swapped = { oldValue: 'b', value: 'a', oldIsAuto: false, isAuto: true };
  const edit = mainOf({ kind: 1009, gluedForward: true, actions: [property(1009, change)] });
  const inverse = inverseOf(edit);
  expect(inverse).toMatchObject({ kind: 1009, gluedBackward: true, actions: [{ value: swapped }] });
  expect(edit.actions).toMatchObject([{ value: change }]);

  const move = inverseOf(mainOf({ kind: 197, actions: [method(195, ['1,1', '0', '2,2'], 2)] }));
  expect(move).toMatchObject({ kind: 198, actions: [{ kind: 196, values: ['2,2', '0', '1,1'] }] });

  const deletion = mainOf({ kind: 144, actions: [method(142, ['r']), method(141, ['t', 'true'])] });
  expect(inverseOf(deletion)).toMatchObject({
    kind: 164,
    actions: [
      { kind: 161, methodType: 0, values: ['t', 'true'] },
      { kind: 162, methodType: 0, values: ['r'] },
    ],
  });
});

test('two edits are undone in an order of their own', () => {
  const creation = mainOf({ kind: 101, actions: [method(101, [], 0), property(1002), property(1006)] });
  expect(kindsOf(inverseOf(creation))).toEqual([121, 1006, 121, 1002]);
  const style = mainOf({ kind: 6006, actions: [property(1006), property(1006), property(6006)] });
  expect(kindsOf(inverseOf(style))).toEqual([6006, 1006, 1006, 6006]);
});
