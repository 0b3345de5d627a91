import { expect, test } from 'vitest';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { createSubtopic } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { edit } from '../../model/live/edit.ts';
import { recordedSlides, recordSlide } from '../../model/live/items/presentations.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { coveredTopics } from '../../model/live/testing/tidiness.ts';
import { EditKind } from '../../model/properties/edits.ts';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { SharedMap } from '../sharedMap.ts';
import { asStored } from '../testing/party.ts';
import { ASPECT, textOfKey } from '../values.ts';
import type { UnsentValue, UnsentValues } from './unsentInMemory.ts';

const HOUR = 3_600_000;

/** Opens a page without a connection: `sent` keeps what it would send. */
function open(record: MapRecord, page: string, now: number) {
  const opened = openWithHistory(record);
  const sent = new Map<string, UnsentValue>();
  const ownTextsReplaced: string[] = [];
  const shared = new SharedMap(opened.map, {
    page,
    isOngoing: false,
    readOnly: false,
    now: () => now,
    send(values, replaced) {
      for (const [key, text] of values) {
        const earlier = sent.get(key);
        sent.set(key, { text, replaced: earlier ? earlier.replaced : replaced.get(key) });
      }
    },
    whoIs: () => undefined,
    news: {
      onOwnTextsReplaced: (texts) => ownTextsReplaced.push(...texts),
      onOthersTextReplaced() {},
      onLineConflicts() {},
      onReturned() {},
      onKept() {},
      onUndeleted() {},
      onSavedWords() {},
      onDeletedUnread() {},
      onSelectionDeleted() {},
    },
  });
  opened.stack.channel = shared;
  const texts = () => opened.map.topics.map(({ text }) => text.getValue());
  return { ...opened, shared, sent, texts, ownTextsReplaced };
}

const told = (sent: UnsentValues) => Array.from(sent, ([key, { text }]) => [key, text] as const);

test('work that is sent again days later replaces nothing newer', () => {
  const outline = 'C\n  A\n  B\n  D\n  E';
  const ada = open(asStored(mapOf(outline)), 'ada 1', HOUR);
  for (const name of ['A', 'B']) changeText(ada.topic(name), `${name} by Ada`);
  changeText(createSubtopic(ada.topic('C')), 'new');
  for (const name of ['D', 'E']) {
    selectOnly(ada.map, ada.topic(name));
    deleteSelected(ada.map);
  }

  // Others have gone on, and stored the map.
  const stored = mapOf(outline);
  for (const topic of stored.topics) {
    if (topic.guid === idOf('A') || topic.guid === idOf('D')) topic.text += ' by Ben';
  }
  const later = open(asStored(stored), 'ada 2', 50 * HOUR);
  later.shared.resender.resend(ada.sent);
  expect(later.texts()).toEqual(['C', 'A by Ben', 'B by Ada', 'D by Ben', 'new']);

  // All of it has arrived in the room, and Ben has changed some of it there.
  const next = open(asStored(stored), 'ada 3', 90 * HOUR);
  next.shared.receive(told(later.sent));
  changeText(next.topic('B'), 'B by Ben');
  next.sent.clear();
  for (const written of [later.sent, ada.sent]) next.shared.resender.resend(written);
  expect(next.texts()).toEqual(['C', 'A by Ben', 'B by Ben', 'D by Ben', 'new']);
});

test('a topic with an unsent text comes back when the stored map lacks it', () => {
  const ada = open(asStored(mapOf('C\n  A\n  B')), 'ada 1', HOUR);
  changeText(ada.topic('A'), 'by Ada');
  const later = open(asStored(mapOf('C\n  B')), 'ada 2', 2 * HOUR);
  later.shared.resender.resendFromCopy(ada.shared.resender, ada.sent);
  expect(later.texts().sort()).toEqual(['B', 'C', 'by Ada']);
  expect(later.topic('A').parent).toBe(later.topic('C'));
});

test('an unsent label comes back when the stored map lacks its line, and the topic at the end of that', () => {
  const ada = open(asStored(mapOf('C\n  A\n  B')), 'ada 1', HOUR);
  const line = createRelationship(ada.map, ada.topic('A'), ada.topic('B'));
  ada.sent.clear();
  edit(ada.map, EditKind.property_Change_Relation_Text, () => line?.textNode.text.editValue('by Ada'));
  const later = open(asStored(mapOf('C\n  B')), 'ada 2', 2 * HOUR);
  later.shared.resender.resendFromCopy(ada.shared.resender, ada.sent);
  expect(later.map.relationships.map(({ textNode }) => textNode.text.getValue())).toEqual(['by Ada']);
});

test('a topic that was deleted and brought back is not sent again to a map that still has it', () => {
  const ada = open(asStored(mapOf('C\n  A')), 'ada 1', HOUR);
  selectOnly(ada.map, ada.topic('A'));
  deleteSelected(ada.map);
  ada.stack.undo();
  const later = open(asStored(mapOf('C\n  A')), 'ada 2', 2 * HOUR);
  later.shared.resender.resend(ada.sent);
  expect([...later.sent.keys()]).not.toContain(textOfKey({ id: later.topic('A').id, aspect: ASPECT.record }));
});

test('a deletion that others have undone is not repeated in a later copy of the map', () => {
  const stored = asStored(mapOf('C\n  A'));
  const [ada, ben] = [open(stored, 'ada 1', HOUR), open(stored, 'ben', 2 * HOUR)];
  for (const { map, topic } of [ada, ben]) {
    selectOnly(map, topic('A'));
    deleteSelected(map);
  }
  ben.stack.undo();
  ada.shared.receive(told(ben.sent));
  expect(ada.texts()).toEqual(['C', 'A']);
  const later = open(stored, 'ada 2', 3 * HOUR);
  later.shared.resender.resendFromCopy(ada.shared.resender, ada.sent);
  expect([...later.sent.keys()]).not.toContain(textOfKey({ id: later.topic('A').id, aspect: ASPECT.record }));
});

const noteOf = (...texts: string[]) =>
  `<html><body>${texts.map((text) => `<p>${text}</p>`).join('')}</body></html>`;

test.each([
  ['shared', 1.5],
  ['shared', 3],
  ['stored', 3],
])(
  'changes that others have %s meanwhile stay, and notes of both are joined: after %s hours',
  (how, hours) => {
    const { map, topic } = open(asStored(mapOf('C\n  A\n  B')), 'first', HOUR);
    writeNote(map, noteOf('Plan', 'old'), topic('A'));
    const before = mapRecord(map);
    const ada = open(before, 'ada 1', 2 * HOUR);
    writeNote(ada.map, noteOf('Plan', 'old', 'by Ada', 'finished'), ada.topic('A'));
    changeText(ada.topic('B'), 'B by Ada');
    const ben = open(before, 'ben', hours * HOUR);
    writeNote(ben.map, noteOf('Plan', 'by Ben', 'finished by Ben'), ben.topic('A'));
    changeText(ben.topic('B'), 'B by Ben');

    const later = open(how === 'stored' ? mapRecord(ben.map) : before, 'ada 2', 4 * HOUR);
    if (how === 'shared') later.shared.receive(told(ben.sent));
    later.shared.resender.resend(ada.sent);
    const both = noteOf('Plan', 'by Ben', 'finished by Ben', 'by Ada', 'finished');
    expect(later.topic('A').note.html.getValue()).toBe(both);
    expect(later.texts()).toContain('B by Ben');
    expect(later.ownTextsReplaced).toEqual(['B by Ada']);
  },
);

test.each(['shared', 'stored'])(
  'an unsent text comes back on a new topic when others have deleted its own: the deletion is %s',
  (how) => {
    const before = asStored(mapOf('C\n  A\n  B'));
    const ada = open(before, 'ada 1', HOUR);
    changeText(ada.topic('A'), 'by Ada');
    writeNote(ada.map, noteOf('Plan'), ada.topic('A'));
    const ben = open(before, 'ben', 2 * HOUR);
    selectOnly(ben.map, ben.topic('A'));
    deleteSelected(ben.map);

    const later = open(how === 'stored' ? mapRecord(ben.map) : before, 'ada 2', 3 * HOUR);
    if (how === 'shared') later.shared.receive(told(ben.sent));
    later.shared.resender.resendFromClosedPage(ada.sent);
    const found = later.map.topics.find(({ text }) => text.getValue() === 'by Ada');
    expect(found?.note.html.getValue()).toBe(noteOf('Plan'));
    expect(coveredTopics(later.map)).toEqual([]);
    const next = open(mapRecord(later.map), 'ada 3', 4 * HOUR);
    next.shared.resender.resendFromClosedPage(later.sent);
    expect(next.texts().sort()).toEqual(['B', 'C', 'by Ada']);
  },
);

test('a text that its own writer has deleted does not come back from a second page that closes early', () => {
  const before = asStored(mapOf('C\n  A\n  B'));
  const [ada, ben] = [open(before, 'ada 1', HOUR), open(before, 'ben', 2 * HOUR)];
  changeText(ada.topic('A'), 'by Ada');
  for (const { map, topic } of [ada, ben]) {
    selectOnly(map, topic('A'));
    deleteSelected(map);
  }
  let left = ada.sent;
  for (const page of ['ada 2', 'ada 3']) {
    const later = open(before, page, 3 * HOUR);
    later.shared.receive(told(ben.sent));
    later.shared.resender.resendFromClosedPage(left);
    expect(later.texts()).toEqual(['C', 'B']);
    left = later.sent;
  }
});

test.each(['shared', 'stored', 'stored under an open page'])(
  'a deletion that arrives late leaves a topic on which others have written a note: %s',
  (how) => {
    const stored = asStored(mapOf('C'));
    const first = open(stored, 'first', HOUR);
    for (const name of ['A', 'B']) changeText(createSubtopic(first.topic('C')), name);
    const find = ({ map }: typeof first, name: string) =>
      map.topics.find(({ text }) => text.getValue() === name) as Topic;
    writeNote(first.map, noteOf('Plan', 'long '.repeat(500)), find(first, 'B'));
    const [ada, ben] = [open(stored, 'ada', 2 * HOUR), open(stored, 'ben 1', 3 * HOUR)];
    for (const { shared } of [ada, ben]) shared.receive(told(first.sent));
    for (const name of ['A', 'B']) {
      selectOnly(ben.map, find(ben, name));
      deleteSelected(ben.map);
    }
    writeNote(ada.map, noteOf('by Ada'), find(ada, 'A'));

    const later = open(how === 'shared' ? stored : mapRecord(ada.map), 'ben 2', 4 * HOUR);
    if (how === 'shared') later.shared.receive(told(new Map([...first.sent, ...ada.sent])));
    if (how.endsWith('page')) later.shared.resender.resendFromCopy(ben.shared.resender, ben.sent);
    else later.shared.resender.resendFromClosedPage(ben.sent);
    expect(later.texts()).toEqual(['C', 'A']);
  },
);

test('a topic stays deleted when others send a text again that its deletion knew', () => {
  const stored = asStored(mapOf('C\n  A\n  B'));
  const [ada, ben] = [open(stored, 'ada 1', HOUR), open(stored, 'ben 1', 2 * HOUR)];
  changeText(ada.topic('A'), 'by Ada');
  ben.shared.receive(told(ada.sent));
  selectOnly(ben.map, ben.topic('A'));
  deleteSelected(ben.map);
  const [next, later] = [open(stored, 'ada 2', 3 * HOUR), open(stored, 'ben 2', 4 * HOUR)];
  next.shared.resender.resendFromCopy(ada.shared.resender, ada.sent);
  later.shared.receive(told(next.sent));
  later.shared.resender.resendFromCopy(ben.shared.resender, ben.sent);
  next.shared.receive(told(later.sent));
  for (const { texts } of [next, later]) expect(texts()).toEqual(['C', 'B']);
});

test('an older stored map gets back all that it lacks, and keeps what others have written there since', () => {
  const old = 'C\n  A\n  B\n  D\n  E\n  X';
  const first = open(asStored(mapOf(`${old}\n  F\n    H\n  G`)), 'first', HOUR);
  writeNote(first.map, noteOf('Plan'), first.topic('B'));
  createRelationship(first.map, first.topic('A'), first.topic('H'));
  recordSlide(first.map);
  const [ada, ben] = ['ada 1', 'ben 1'].map((page) => open(mapRecord(first.map), page, 2 * HOUR));
  if (!ada || !ben) throw new Error('Nobody is there');
  for (const text of ['A early', 'A by Ada']) changeText(ada.topic('A'), text);
  changeText(ada.topic('D'), 'D by Ada');
  selectOnly(ada.map, ada.topic('E'));
  deleteSelected(ada.map);
  ben.shared.receive(told(ada.sent));
  changeText(ben.topic('A'), 'A by Ben');

  // Meanwhile somebody has put an older map back, and others have gone on with that.
  const cara = open(asStored(mapOf(old)), 'cara', 3 * HOUR);
  changeText(cara.topic('A'), 'A early');
  changeText(cara.topic('D'), 'D by Cara');
  writeNote(cara.map, noteOf('by Cara'), cara.topic('B'));
  changeText(createSubtopic(cara.topic('C')), 'new');
  const [one, two] = ['ada 2', 'ben 2'].map((page) => open(mapRecord(cara.map), page, 4 * HOUR));
  if (!one || !two) throw new Error('Nobody is there');
  selectOnly(one.map, one.topic('X'));
  deleteSelected(one.map);
  one.shared.resender.resendFromCopy(ada.shared.resender, ada.sent, true);
  two.shared.receive(told(one.sent));
  two.shared.resender.resendFromCopy(ben.shared.resender, new Map([...ada.sent, ...ben.sent]), true);
  one.shared.receive(told(two.sent));

  for (const { map, texts, topic } of [one, two]) {
    expect(texts().sort()).toEqual(['A by Ben', 'B', 'C', 'D by Cara', 'F', 'G', 'H', 'new']);
    expect(topic('H').parent).toBe(topic('F'));
    expect(topic('B').note.html.getValue()).toBe(noteOf('by Cara', 'Plan'));
    expect(map.relationships).toHaveLength(1);
    expect(recordedSlides(map)).toHaveLength(1);
  }
  expect([one.ownTextsReplaced, two.ownTextsReplaced]).toEqual([['D by Ada'], ['D by Ada']]);
});

test('a note replaces an older version that its writer has seen, also in an older stored map', () => {
  const { map, topic } = open(asStored(mapOf('C\n  A')), 'first', HOUR);
  writeNote(map, noteOf('Plan', 'old'), topic('A'));
  const stored = mapRecord(map);
  const ada = open(stored, 'ada 1', 2 * HOUR);
  writeNote(ada.map, noteOf('Plan'), ada.topic('A'));
  // The others have received the note.
  ada.sent.clear();
  writeNote(ada.map, noteOf('Plan', 'new'), ada.topic('A'));
  const later = open(stored, 'ada 2', 3 * HOUR);
  later.shared.resender.resendFromCopy(ada.shared.resender, ada.sent);
  expect(later.topic('A').note.html.getValue()).toBe(noteOf('Plan', 'new'));
});
