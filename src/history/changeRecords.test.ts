import { expect, test } from 'vitest';
import { isMain, recordFromJson, recordFromText, recordText, type TRMain } from './changeRecords.ts';
import { inverseOf } from './inversion.ts';

const ID = '11111111-1111-1111-1111-111111111111';
const OTHER = '22222222-2222-2222-2222-222222222222';

const WIRE =
  `{"guid":"${ID}","trType":2,"userGuid":"${OTHER}","userName":"Ann \\"A\\"","userColor":"gray","dateCreated":1700000000000,` +
  `"gluedBackward":false,"gluedForward":true,"mainName":5001,"actions":[` +
  `{"guid":"${ID}","trType":5,"itemGuid":"${OTHER}","itemType":1,"methodType":2,"alias":195,"values":["1,2","0","3,4"]},` +
  `{"guid":"${ID}","trType":4,"itemGuid":"${OTHER}","itemType":1,"value":{"guid":"${ID}","trType":6,"propertyName":1009,` +
  `"propertyType":0,"oldIsAuto":true,"isAuto":false,"oldValue":"","value":"0x112233\\n"}}]}`;

const read = (json: object) => recordFromJson(json);
const mainOf = (json: object): TRMain => {
  const record = read({ trType: 2, dateCreated: 5, ...json });
  if (!isMain(record)) throw new Error('no edit');
  return record;
};

test('a record keeps its text, member for member', () => {
  expect(recordText(recordFromText(WIRE))).toBe(WIRE);
});

test('a received record carries only what it was sent with', () => {
  expect(recordText(mainOf({ mainName: 777 }))).toBe('{"trType":2,"dateCreated":5,"mainName":777}');
  expect(mainOf({ dateCreated: ' 42 ms' }).dateCreated).toBe(42);
  expect(recordText(read({ trType: 7, userName: 'Ann' }))).toBe('{"trType":7}');
  expect(recordText(recordFromJson(12))).toBe('{}');
  expect(read({ trType: 4, value: { value: 'x' } })).toEqual({ trType: 4 });
  expect(read({ trType: 6, isAuto: 'no', oldIsAuto: null })).toEqual({ trType: 6, isAuto: true });
});

test('only actions stand among the actions', () => {
  const actions = [{ trType: 2, dateCreated: 1 }, { trType: 6 }, 'x', null, { trType: 5 }, { trType: 3 }];
  expect(mainOf({ actions }).actions.map((action) => action.trType)).toEqual([5, 3]);
});

test.each([
  { trType: '2' },
  { trType: 1.5 },
  { guid: 5 },
  { trType: 2 },
  { trType: 5, values: 'x' },
  { trType: 6, propertyName: 'x' },
  { trType: 2, dateCreated: 1, actions: [{ trType: 4, value: { trType: 6, value: 3 } }] },
])('a record with a member of a wrong type is refused: %j', (json) => {
  expect(() => read(json)).toThrow();
});

const method = (alias: number, values: string[] = [], methodType = 1) => ({
  trType: 5,
  alias,
  methodType,
  values,
});
const property = (propertyName: number, value = {}) => ({
  trType: 4,
  value: { trType: 6, propertyName, ...value },
});
const namesOf = ({ mainName, actions }: TRMain) => [
  mainName,
  ...actions.map((action) =>
    'alias' in action ? action.alias : 'value' in action && action.value?.propertyName,
  ),
];

test('the inverse exchanges old and new, and runs backwards', () => {
  const change = { oldValue: 'a', value: 'b', oldIsAuto: true, isAuto: false };
  const swapped = { oldValue: 'b', value: 'a', oldIsAuto: false, isAuto: true };
  const edit = mainOf({ mainName: 1009, gluedForward: true, actions: [property(1009, change)] });
  const inverse = inverseOf(edit);
  expect(inverse).toMatchObject({ mainName: 1009, gluedBackward: true, actions: [{ value: swapped }] });
  expect(edit.actions).toMatchObject([{ value: change }]);

  const move = inverseOf(mainOf({ mainName: 197, actions: [method(195, ['1,1', '0', '2,2'], 2)] }));
  expect(move).toMatchObject({ mainName: 198, actions: [{ alias: 196, values: ['2,2', '0', '1,1'] }] });

  const deletion = mainOf({ mainName: 144, actions: [method(142, ['r']), method(141, ['t', 'true'])] });
  expect(inverseOf(deletion)).toMatchObject({
    mainName: 164,
    actions: [
      { alias: 161, methodType: 0, values: ['t', 'true'] },
      { alias: 162, methodType: 0, values: ['r'] },
    ],
  });
});

test('two edits are undone in an order of their own', () => {
  const creation = mainOf({ mainName: 101, actions: [method(101, [], 0), property(1002), property(1006)] });
  expect(namesOf(inverseOf(creation))).toEqual([121, 1006, 121, 1002]);
  const style = mainOf({ mainName: 6006, actions: [property(1006), property(1006), property(6006)] });
  expect(namesOf(inverseOf(style))).toEqual([6006, 1006, 1006, 6006]);
});
