import { expect, test } from 'vitest';
import { changeLinks, writeNote } from '../model/live/commands/notesAndLinks.ts';
import { detachSelectedTopics, reparentInPlace } from '../model/live/commands/reparent.ts';
import { select } from '../model/live/testing/commands.ts';
import { type EditRecord, getCopy, isMain } from './changeRecords.ts';
import { SingleChange, singleChangesOf } from './latestChanges.ts';
import { recordParser, writeJson } from './recordText.ts';
import { COMMANDS } from './testing/commands.ts';
import { SeededRandom } from './testing/draw.ts';
import { differences, stateOf } from './testing/mapState.ts';
import { type MapWithHistory, openWithHistory } from './testing/openWithHistory.ts';

const ID = '11111111-1111-1111-1111-111111111111';
const OTHER = '22222222-2222-2222-2222-222222222222';

const textOf = (...change: Parameters<typeof SingleChange.fromAction>) =>
  SingleChange.toJSON(SingleChange.fromAction(...change));

test('a changed property is one flat text, and comes back from it', () => {
  const value = { trType: 6, propertyName: 1009, propertyType: 0, value: '0xff0000', oldIsAuto: true };
  const actions = [{ trType: 4, guid: ID, itemGuid: OTHER, itemType: 1, value }];
  const read = { trType: 2, userGuid: OTHER, dateCreated: 5, mainName: 5001, actions };
  const edit = recordParser.fromJsonObject(read, isMain);
  const [told] = edit ? singleChangesOf(getCopy(edit)).map((change) => textOf(edit, change)) : [];
  expect(told).toBe(
    `{"userGuid":"${OTHER}","userName":null,"userColor":null,"mainName":5001,"dateCreated":5,"itemGuid":"${OTHER}",` +
      `"itemType":1,"guid":"${ID}","propertyName":1009,"propertyType":0,"value":"0xff0000","isAuto":false,` +
      `"oldValue":null,"oldIsAuto":true}`,
  );
  const change = SingleChange.fromJSON(told ?? '');
  expect(change && JSON.parse(writeJson(SingleChange.toTR(change)))).toMatchObject(read);
  expect(change && SingleChange.toJSON(change)).toBe(told);
  expect(['', '{', 'null', '{"value":5}'].map(SingleChange.fromJSON)).toEqual([null, null, null, null]);
});

test('maps become alike when the changes of properties are told apart from all else', () => {
  const outline = 'C\n  A\n    A1\n  B\nF';
  const told: EditRecord[] = [];
  const mine = openWithHistory(outline, {
    isOngoing: false,
    send: (edits) => told.push(...edits),
  });
  reparentInPlace(mine.topic('A'), mine.topic('F'));
  select(mine.map, 'B');
  detachSelectedTopics(mine.map);
  COMMANDS.createBoundary?.(mine, new SeededRandom(1));
  const theirs = openWithHistory(outline);
  for (const edit of told) {
    const rest = getCopy(edit);
    const changes = singleChangesOf(rest).map((change) => textOf(edit, change));
    theirs.stack.replay(recordParser.fromJson(writeJson(rest)));
    for (const change of changes) {
      const read = SingleChange.fromJSON(change);
      if (read) theirs.stack.replay(SingleChange.toTR(read));
    }
  }
  expect(differences(stateOf(mine.map), stateOf(theirs.map), 2)).toEqual([]);
});

test('notes and links are whole for whoever gets only their latest change', () => {
  const latest = new Map<unknown, EditRecord>();
  const open = () =>
    openWithHistory('C\n  A', {
      isOngoing: false,
      send(edits) {
        for (const edit of edits) latest.set(edit.kind, edit);
      },
    });
  const [mine, theirs] = [open(), open()];
  const textsOf = ({ topic }: MapWithHistory) => [
    topic('A').note.html.getValue(),
    topic('A').link.getValue(),
  ];
  const add = (opened: MapWithHistory, text: string) => {
    const [note = '', links = ''] = textsOf(opened);
    writeNote(opened.map, `${note}<p>${text}</p>`, opened.topic('A'));
    changeLinks(opened.map, `${links}${text};`, [opened.topic('A')]);
  };
  const bringTo = (opened: MapWithHistory) => {
    for (const edit of latest.values()) opened.stack.replay(edit);
    return textsOf(opened);
  };
  add(mine, 'one');
  bringTo(theirs);
  add(theirs, 'two');
  bringTo(mine);
  expect(bringTo(open())).toEqual(['<p>one</p><p>two</p>', 'one;two;']);
  for (const way of ['undo', 'redo'] as const) {
    for (let i = 0; i < 2; i++) mine.stack[way]();
    expect(bringTo(open())).toEqual(textsOf(mine));
  }
});
