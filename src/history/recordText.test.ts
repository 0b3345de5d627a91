import { expect, test } from 'vitest';
import { Guid } from '../foundation/guid.ts';
import { clipboard } from '../model/live/clipboard/clipboard.ts';
import { createRelationship } from '../model/live/commands/createLines.ts';
import { reparentInPlace } from '../model/live/commands/reparent.ts';
import { changeLineColor } from '../model/live/formats/formats.ts';
import { select } from '../model/live/testing/commands.ts';
import { toJsonText } from '../model/records/schema.ts';
import { topicSchema } from '../model/records/topicRecord.ts';
import {
  type EditRecord,
  getCopy,
  type HistoryRecord,
  isMain,
  swap,
  type ValueChange,
} from './changeRecords.ts';
import { recordParser, writeJson } from './recordText.ts';
import { COMMANDS } from './testing/commands.ts';
import { SeededRandom } from './testing/draw.ts';
import { differences, stateOf } from './testing/mapState.ts';
import { styledMap } from './testing/maps.ts';
import { openShared, openWithHistory } from './testing/openWithHistory.ts';

const ID = '11111111-1111-1111-1111-111111111111';
const OTHER = '22222222-2222-2222-2222-222222222222';

const TEXT =
  `{"guid":"${ID}","trType":2,"userGuid":"${OTHER}","userName":"Ann \\"A\\"","userColor":"gray","dateCreated":1700000000000,` +
  `"gluedBackward":false,"gluedForward":true,"mainName":5001,"actions":[` +
  `{"guid":"${ID}","trType":5,"itemGuid":"${OTHER}","itemType":1,"methodType":2,"alias":195,"values":["1,2","0","3,4"]},` +
  `{"guid":"${ID}","trType":4,"itemGuid":"${OTHER}","itemType":1,"value":{"guid":"${ID}","trType":6,"propertyName":1009,` +
  `"propertyType":0,"oldIsAuto":true,"isAuto":false,"oldValue":"","value":"0x112233\\n"}}]}`;

const read = (json: unknown) => recordParser.fromJsonObject(json);

test('a record keeps its text, member for member', () => {
  expect(writeJson(recordParser.fromJson(TEXT))).toBe(TEXT);
  const chat = `{"guid":"${ID}","trType":1,"mapKey":"k","userName":"Ann","dateCreated":5,"content":"Hello"}`;
  expect(writeJson(getCopy(recordParser.fromJson(chat)))).toBe(chat);
});

test('a record that was read carries only what its text holds', () => {
  const edit = { trType: 2, dateCreated: ' 42 ms', mainName: 777 };
  expect(writeJson(read(edit))).toBe('{"trType":2,"dateCreated":42,"mainName":777}');
  expect(writeJson(read({ trType: 7, userName: 'Ann' }))).toBe('{"trType":7}');
  expect(writeJson(read(12))).toBe('{}');
  expect(read({ trType: 4, value: { value: 'x' } })).toEqual({ trType: 4 });
  expect(read({ trType: 6, isAuto: 'no', oldIsAuto: null })).toEqual({ trType: 6, isAuto: true });
  expect(read({ trType: 5, values: ['1,2', 0] })).toEqual({ trType: 5, values: ['1,2', '0'] });
  const actions = [{ trType: 2, dateCreated: 1 }, { trType: 6 }, 'x', null, { trType: 5 }, { trType: 3 }];
  expect(read({ ...edit, actions })).toMatchObject({ actions: [{ trType: 5 }, { trType: 3 }] });
  expect(recordParser.fromJsonArray([edit, ...actions], isMain)).toHaveLength(2);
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

test('a copy shares nothing with its record, and values that are swapped twice are as before', () => {
  const edit = recordParser.fromJson(TEXT);
  const copy = getCopy(edit);
  const changeOf = (record: HistoryRecord) => {
    const [, action] = isMain(record) ? record.actions : [];
    return (action && 'value' in action ? action.value : undefined) as ValueChange;
  };
  expect(changeOf(copy).guid).not.toBe(changeOf(edit).guid);
  swap(changeOf(copy));
  expect(changeOf(copy)).toMatchObject({ oldValue: '0x112233\n', value: '', oldIsAuto: false, isAuto: true });
  expect(writeJson(edit)).toBe(TEXT);
  swap(changeOf(copy));
  expect(changeOf(copy)).toEqual({ ...changeOf(edit), guid: changeOf(copy).guid });
});

test.each(Object.keys(COMMANDS))('%s, told as text, does the same to a copy of the map', (name) => {
  clipboard.object = null;
  const told: string[] = [];
  const mine = openWithHistory(styledMap(27), {
    isOngoing: false,
    send: (edits) => told.push(...edits.map(writeJson)),
  });
  const theirs = openWithHistory(styledMap(27));
  const compare = () => {
    for (const text of told.splice(0)) expect(theirs.stack.replay(recordParser.fromJson(text))).toBe(true);
    for (const opened of [mine, theirs]) opened.comeToRest();
    const [here, there] = [mine, theirs].map(({ map }) => stateOf(map, { withOrder: false }));
    expect(here && there && differences(here, there, 3)).toEqual([]);
  };
  // Lines, pictures and the like have to be there before they can be changed.
  const before = ['createRelation', 'createBoundary', 'addIcon', 'createProperty', 'recordSlide', 'copy'];
  for (const [seed, command] of [...before, name, name, name].entries()) {
    COMMANDS[command]?.(mine, new SeededRandom(seed));
    compare();
  }
  for (const way of ['undo', 'redo'] as const) {
    mine.stack[way]();
    compare();
  }
  expect(theirs.stack.isAtStart).toBe(true);
});

test('an edit that was made elsewhere reaches those who share the map', () => {
  const { mine, theirs } = openShared('C\n  A\n  B');
  const told: EditRecord[] = [];
  const elsewhere = openWithHistory('C\n  A\n  B', {
    isOngoing: false,
    send: (edits) => told.push(...edits),
  });
  COMMANDS.moveSeveral?.(elsewhere, new SeededRandom(3));
  COMMANDS.createTopic?.(elsewhere, new SeededRandom(3));
  for (const edit of told) mine.stack.replay(edit);
  const [here, there, source] = [mine, theirs, elsewhere].map(({ map }) =>
    stateOf(map, { withOrder: false }),
  );
  expect(here && there && differences(here, there)).toEqual([]);
  expect(here && source && differences(here, source, 2)).toEqual([]);
  expect(mine.stack.replay({ trType: 0 })).toBe(false);
});

const editOf = (action: { alias?: number }) =>
  recordParser.fromJsonObject({ trType: 2, dateCreated: 1, mainName: action.alias ?? 0, actions: [action] });

test('what cannot be read in an edit from elsewhere leaves the map whole', () => {
  const { map, stack, topic } = openWithHistory('C\n  A\nF');
  const line = createRelationship(map, topic('A'), topic('F'));
  const before = stateOf(map);
  const ofTopic = { itemGuid: topic('A').id, itemType: 1 };
  const ofLine = { itemGuid: line?.id, itemType: 2 };
  const actions: object[] = ['x', ',', '99999999999999999999,5'].flatMap((place) => [
    { trType: 5, ...ofTopic, alias: 195, values: ['0,0', '0', place] },
    { trType: 5, ...ofTopic, alias: 191, values: ['', '2', place, '0,0', '4', ''] },
    { trType: 4, ...ofTopic, value: { trType: 6, propertyName: 1004, oldValue: '0,0', value: place } },
    { trType: 4, ...ofLine, value: { trType: 6, propertyName: 3001, value: place, isAuto: true } },
  ]);
  // Both items exist, but not under these types.
  const wrong = [...[2, 3, 4, 103].map((itemType) => ({ ...ofTopic, itemType })), { ...ofLine, itemType: 1 }];
  for (const item of wrong) actions.push({ trType: 5, ...item, alias: 101, values: ['', '4', '0', '0,0'] });
  for (const action of actions) stack.replay(editOf(action));
  expect(differences(before, stateOf(map))).toEqual([]);
});

test('a topic that exists stays as it is when an edit from elsewhere restores it', () => {
  const { map, stack, topic } = openWithHistory('C\n  A\n  B');
  const moved = topic('A');
  const values = [toJsonText(topicSchema, moved.toRecord())];
  select(map, 'A');
  changeLineColor(map, '0x123456');
  reparentInPlace(moved, topic('B'));
  const before = stateOf(map);
  const action = { trType: 5, itemGuid: moved.id, itemType: 1, alias: 161, values };
  stack.replay(editOf(action));
  expect(differences(before, stateOf(map))).toEqual([]);
});

test('a central topic from elsewhere floats where there is one', () => {
  const { map, stack, topic } = openWithHistory('C\n  A');
  const values = [Guid.empty, '1', '0', '300,200'];
  const action = { trType: 5, itemGuid: ID, itemType: 1, alias: 101, values };
  stack.replay(editOf(action));
  expect(map.central).toBe(topic('C'));
  expect(map.floats.map(({ id }) => id)).toEqual([ID]);
});
