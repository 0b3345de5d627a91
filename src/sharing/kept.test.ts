/** What becomes of the work of others when somebody undoes or redoes a step. */
import { afterEach, expect, test, vi } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { defined } from '../foundation/testing/defined.ts';
import { openWithHistory } from '../history/testing/openWithHistory.ts';
import { clipboard } from '../model/live/clipboard/clipboard.ts';
import { cutSelected } from '../model/live/clipboard/copyTree.ts';
import { paste } from '../model/live/clipboard/paste.ts';
import { changeText } from '../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../model/live/commands/createLines.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { toggleFolded } from '../model/live/commands/fold.ts';
import { addIcon } from '../model/live/commands/icons.ts';
import { changeLinks, writeNote } from '../model/live/commands/notesAndLinks.ts';
import { reparentInPlace } from '../model/live/commands/reparent.ts';
import { changeTopicImage } from '../model/live/commands/topicImages.ts';
import { edit } from '../model/live/edit.ts';
import { changeFillColor } from '../model/live/formats/formats.ts';
import { changeHasRainbowStyle } from '../model/live/formats/mapFormats.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { shiftSelected } from '../model/live/placement/shiftSelected.ts';
import { mapRecord } from '../model/live/storage/saveMap.ts';
import { itemOf, select, typeTopic } from '../model/live/testing/commands.ts';
import { mapOf } from '../model/live/testing/outline.ts';
import { EditKind } from '../model/properties/edits.ts';
import { pictureLibraries } from '../model/properties/library/libraries.ts';
import type { MapRecord } from '../model/records/mapDocument.ts';
import { type Guest, Party } from './testing/party.ts';

afterEach(() => {
  clipboard.object = null;
});

const { ovglobal_IconsLibrary, ovglobal_ImagesLibrary } = pictureLibraries();
const [ICON = Guid.empty, IMAGE = Guid.empty] = [
  ovglobal_IconsLibrary.icons.at(-1),
  ovglobal_ImagesLibrary.images[0],
].map((picture) => Guid.from(picture?.guid ?? ''));

function meet(stored: MapRecord = mapOf('C\n  A\n    A1\n  B')) {
  const party = new Party(stored);
  return { party, ada: party.join(), ben: party.join() };
}

const make = ({ map }: Pick<Guest, 'map'>, on: string | Topic, text: string): Guid =>
  typeTopic(typeof on === 'string' ? itemOf(map, on) : on, text).id;

function topicOf({ map }: Guest, id: Guid): Topic {
  const topic = defined(map.getTopic(id));
  return topic;
}

function take(way: 'undo' | 'redo', times: number, party: Party, { opened: { stack } }: Guest): void {
  for (let i = 0; i < times; i++) {
    stack[way]();
    party.settle();
  }
}

/** What all pages show, and one that opens the map only now: each topic with its parent and the work on it. */
function seen(party: Party): string[] {
  party.settle();
  party.join();
  const all = party.guests.map(({ map }) => {
    const topics = map.topics.map(({ parentTopic, text, note, link, icons, imageId }) => {
      const words = [note.html.getValue().replace(/<[^>]*>/g, ''), link.getValue()];
      const pictures = [icons.length > 0 && 'icon', !Guid.isEmpty(imageId.getValue()) && 'image'];
      const work = [...words, ...pictures].filter(Boolean).join(' ');
      return `${text.getValue()} on ${parentTopic?.text.getValue() ?? 'the map'}${work && `: ${work}`}`;
    });
    return topics.sort().join('\n');
  });
  expect(new Set(all).size).toBe(1);
  return all[0]?.split('\n') ?? [];
}

const WORK: Readonly<Record<string, (topic: Topic) => void>> = {
  text: (topic) => changeText(topic, 'by Ben'),
  note: (topic) => writeNote(topic.map, '<p>by Ben</p>', topic),
  link: (topic) => changeLinks(topic.map, 'http://ben.example;', [topic]),
  icon(topic) {
    select(topic.map, topic);
    addIcon(topic.map, ICON);
  },
  image(topic) {
    select(topic.map, topic);
    changeTopicImage(topic.map, IMAGE);
  },
  property: (topic) => topic.propertyList.create('by Ben'),
  color(topic) {
    select(topic.map, topic);
    changeFillColor(topic.map, '0x00ff00');
  },
  subtopic: (topic) => make({ map: topic.map }, topic, 'by Ben'),
  relationship: (topic) => createRelationship(topic.map, topic, topic.map.central ?? topic),
  boundary: (topic) => createBoundary(topic.map, [topic]),
};

const EACH_WORK = Object.entries(WORK);

test.each([
  ...EACH_WORK.map((work) => ['heard of it', ...work] as const),
  ...EACH_WORK.map((work) => ['not heard of it', ...work] as const),
])(
  'undoing a new topic keeps it when somebody else has added something; whoever undoes it has %s: a %s',
  (how, _, work) => {
    const { party, ada, ben } = meet();
    const id = make(ada, 'A', 'new');
    party.settle();
    const theirs = topicOf(ben, id);
    ada.breakLine();
    work(theirs);
    if (how === 'heard of it') party.settle();
    for (let i = 0; i < 2; i++) ada.opened.stack.undo();
    const after = seen(party);
    expect(new Set([...ada.kept, ...ada.returned]).size).toBe(1);
    // The item was never gone, so a message that it stays is still true.
    expect(ada.undeleted).not.toContain(id);
    // On the page where the work was done, it was not even replaced by a new item.
    expect(topicOf(ben, id)).toBe(theirs);
    take('redo', 2, party, ada);
    take('undo', 2, party, ada);
    expect(seen(party)).toEqual(after);

    take('redo', 2, party, ada);
    while (!ben.opened.stack.isAtStart) take('undo', 1, party, ben);
    take('undo', 2, party, ada);
    expect(seen(party)).toEqual(['A on C', 'A1 on A', 'B on C', 'C on the map']);
  },
);

test('a new topic that is redone while its parent is deleted hangs on the parent as soon as that is back', () => {
  const { party, ada, ben } = meet();
  make(ada, 'A', 'by Ada');
  take('undo', 2, party, ada);
  select(ben.map, 'A');
  deleteSelected(ben.map);
  party.settle();
  take('redo', 2, party, ada);
  expect(seen(party)).toContain('by Ada on the map');
  take('undo', 1, party, ben);
  expect(seen(party)).toContain('by Ada on A');
});

test('a new topic keeps its text when it is undone and redone while its branch is deleted', () => {
  const { party, ada, ben } = meet();
  make(ben, 'A', 'by Ben');
  party.settle();
  select(ada.map, 'A');
  deleteSelected(ada.map);
  party.settle();
  take('undo', 2, party, ben);
  take('redo', 2, party, ben);
  take('undo', 1, party, ada);
  expect(seen(party)).toContain('by Ben on A');
});

test('undo removes a new topic that somebody else has deleted and restored since', () => {
  const { party, ada, ben } = meet();
  const id = make(ada, 'A', 'new');
  party.settle();
  select(ben.map, topicOf(ben, id));
  deleteSelected(ben.map);
  party.settle();
  take('undo', 1, party, ben);
  take('undo', 2, party, ada);
  expect(seen(party)).toEqual(['A on C', 'A1 on A', 'B on C', 'C on the map']);
});

/** Closes a page without a last message. */
function close(party: Party, guest: Guest): void {
  party.guests.splice(party.guests.indexOf(guest), 1);
}

test.each(['is there', 'has left', 'has left like the other one', 'comes again with it'])(
  'a branch whose creation is undone comes back for an icon that had not arrived yet; whoever has added the icon %s',
  (who) => {
    const { party, ada, ben } = meet();
    const branch = make(ada, 'A', 'new');
    const inside = make(ada, topicOf(ada, branch), 'inside');
    const cara = party.join();
    party.settle();
    for (const guest of [ada, ben]) guest.breakLine();
    WORK.icon?.(topicOf(ben, inside));
    for (let i = 0; i < 4; i++) ada.opened.stack.undo();
    if (who.startsWith('has left')) {
      ben.comeBack();
      close(party, ben);
    }
    if (who.includes('other')) {
      ada.comeBack();
      close(party, ada);
    }
    if (who.includes('again')) {
      close(party, ben);
      party.settle();
      party.join().takeUp(ben.unsent);
    }
    party.settle();
    for (const { map } of [cara, ...party.guests]) {
      const topic = map.getTopic(inside);
      expect([
        topic?.icons.length,
        topic?.parentTopic?.id,
        topic?.parentTopic?.parentTopic?.text.getValue(),
      ]).toEqual([1, branch, 'A']);
    }
  },
);

const NO_WORK: Readonly<Record<string, (topic: Topic) => void>> = {
  moved: ({ map }) => shiftSelected(map, new Point(200, 150)),
  folded: toggleFolded,
  'coloured with the whole map': ({ map }) => changeHasRainbowStyle(map, true),
  'coloured and taken that back': ({ map }) => {
    changeFillColor(map, '0x00ff00');
    map.stack.undo();
  },
  'coloured and deleted': ({ map }) => {
    changeFillColor(map, '0x00ff00');
    deleteSelected(map);
  },
};

test.each(
  Object.entries(NO_WORK).flatMap((act) => [['stays', ...act] as const, ['comes again', ...act] as const]),
)('undoing a new topic removes it: somebody who %s has only %s it', (how, _, act) => {
  const { party, ada, ben } = meet();
  const id = make(ada, 'C', 'new');
  make(ada, topicOf(ada, id), 'inside');
  party.settle();
  for (const guest of [ada, ben]) guest.breakLine();
  select(ben.map, topicOf(ben, id));
  act(topicOf(ben, id));
  for (let i = 0; i < 4; i++) ada.opened.stack.undo();
  if (how === 'comes again') {
    close(party, ben);
    party.settle();
    party.join().takeUp(ben.unsent);
  }
  expect(seen(party)).toEqual(['A on C', 'A1 on A', 'B on C', 'C on the map']);
  expect(ada.returned).toEqual([]);
});

test('a main topic that an undo has kept for others has its colour, and is not marked as deleted', () => {
  const { party, ada, ben } = meet({ ...mapOf('C\n  A\n  B'), hasRainbowStyle: true });
  const id = make(ada, 'C', 'new');
  party.settle();
  const theirs = topicOf(ben, id);
  const color = theirs.lineColor.getValue();
  make(ben, theirs, 'by Ben');
  party.settle();
  take('undo', 2, party, ada);
  for (const guest of [ada, ben]) {
    const { lineColor, lastUserAction } = topicOf(guest, id);
    expect([lineColor.getValue(), lastUserAction]).toEqual([color, 'text']);
  }
});

test.each(Object.entries(WORK))(
  'a deletion is redone unless somebody else has added a %s since',
  (_, work) => {
    const { party, ada, ben } = meet();
    const [a, below] = [ben.opened.topic('A'), ben.opened.topic('A1')];
    work(below);
    party.settle();
    select(ada.map, 'A');
    deleteSelected(ada.map);
    take('undo', 1, party, ada);
    take('redo', 1, party, ada);
    expect(seen(party)).toEqual(['B on C', 'C on the map']);
    take('undo', 1, party, ada);
    work(topicOf(ben, a.id));
    party.settle();
    take('redo', 1, party, ada);
    expect([a, below].map(({ id }) => ada.map.getTopic(id) !== null)).toEqual([true, false]);
  },
);

test.each([
  ['deleted again', deleteSelected, 'redo'],
  ['cut again', cutSelected, 'redo'],
  [
    'pasted, and that is undone',
    (map: MindMap) => {
      cutSelected(map);
      select(map, 'B');
      paste(map);
    },
    'undo',
  ],
] as const)(
  'a topic that somebody else has moved out of a branch stays when the branch is %s',
  (_, act, way) => {
    const { party, ada, ben } = meet(mapOf('C\n  A\n    A1\n      A2\n    A3\n  B\n  D'));
    select(ada.map, 'A');
    act(ada.map);
    const back = way === 'undo' ? 'redo' : 'undo';
    if (way === 'redo') take(back, 1, party, ada);
    party.settle();
    reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('D'));
    const before = seen(party);
    take(way, 1, party, ada);
    expect(seen(party)).toEqual(['A1 on D', 'A2 on A1', 'B on C', 'C on the map', 'D on C']);
    expect(ada.kept).toContain('A1');
    take(back, 1, party, ada);
    expect(seen(party)).toEqual(before);
  },
);

test('a deletion is redone when somebody else has only moved the topics since', () => {
  const { party, ada, ben } = meet(mapOf('C\n  A\n    A1\n    A2\n  B'));
  select(ada.map, 'A');
  deleteSelected(ada.map);
  take('undo', 1, party, ada);
  reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('A2'));
  reparentInPlace(ben.opened.topic('A'), ben.opened.topic('B'));
  party.settle();
  take('redo', 1, party, ada);
  expect(seen(party)).toEqual(['B on C', 'C on the map']);
});

test('redoing the deletion of a branch does not read its long note again for each subtopic', () => {
  const timesRead = (...below: readonly string[]) => {
    const { party, ada, ben } = meet(mapOf(`C\n  B\n  A\n    ${below.join('\n    ')}`));
    reparentInPlace(ben.opened.topic('A'), ben.opened.topic('B'));
    writeNote(ben.map, '<p>long</p>', ben.opened.topic('A'));
    party.settle();
    select(ada.map, 'A');
    deleteSelected(ada.map);
    ada.opened.stack.undo();
    const parse = vi.spyOn(JSON, 'parse');
    ada.opened.stack.redo();
    const texts = parse.mock.calls.map(([text]) => text);
    parse.mockRestore();
    return texts.filter((text) => text.includes('<p>long</p>')).length;
  };
  expect(timesRead('A1', 'A2', 'A3')).toBe(timesRead('A1'));
});

test('a user can undo and redo all of their own steps', () => {
  const { party, ada, ben } = meet();
  const before = seen(party);
  const { stack } = ada.opened;
  const id = make(ada, 'A', 'new');
  for (const work of Object.values(WORK)) work(topicOf(ada, id));
  party.settle();
  // The rainbow style colours every main branch, which is no work on any of them.
  changeHasRainbowStyle(ben.map, true);
  const after = seen(party);
  for (let time = 0; time < 2; time++) {
    let steps = 0;
    for (; stack.undoState.canUndo; steps++) take('undo', 1, party, ada);
    expect(seen(party)).toEqual(before);
    take('redo', steps, party, ada);
    expect(seen(party)).toEqual(after);
  }
  expect(ada.kept).toEqual([]);
});

test.each(EACH_WORK)(
  'a %s that is redone while somebody else has deleted its topic can be undone and redone when that is back',
  (_, work) => {
    const { party, ada, ben } = meet();
    work(ben.opened.topic('A'));
    const after = seen(party);
    take('undo', 1, party, ben);
    select(ada.map, 'A');
    deleteSelected(ada.map);
    party.settle();
    take('redo', 1, party, ben);
    take('undo', 1, party, ada);
    take('undo', 1, party, ben);
    take('redo', 1, party, ben);
    expect(seen(party)).toEqual(after);
  },
);

/** Values of custom properties are stored like this. */
const VALUE = btoa('by Ben');

test.each(['has heard of it', 'has not heard of it', 'hears of it when the other one has left'])(
  'undoing a custom property keeps it when somebody else has given it a value; whoever undoes it %s',
  (how) => {
    const { party, ada, ben } = meet();
    const property = ada.opened.topic('A').propertyList.create('cost');
    party.settle();
    if (how !== 'has heard of it') ada.breakLine();
    const theirs = ben.opened.topic('A').propertyList;
    theirs.changeValue(property?.id ?? Guid.empty, 'by Ben');
    if (how.includes('left')) {
      ben.comeBack();
      close(party, ben);
    } else if (how === 'has heard of it') party.settle();
    take('undo', 1, party, ada);
    party.join();
    for (const { opened } of party.guests)
      expect(opened.topic('A').customProperties.map(({ data }) => data.getValue())).toEqual([VALUE]);
    expect([...ada.kept, ...ada.returned]).toEqual(['A']);
  },
);

test('undoing two texts keeps the one that somebody else has written between them', () => {
  const { party, ada, ben } = meet();
  const write = (guest: Guest, text: string) => {
    changeText(guest.opened.topic('A1'), text);
    party.settle();
  };
  write(ada, 'first');
  write(ben, 'by Ben');
  write(ada, 'second');
  take('undo', 2, party, ada);
  expect(seen(party)).toContain('by Ben on A');
  // The second undo has changed nothing on the map, so the user is told why.
  expect(ada.kept).toEqual(['by Ben']);
  take('redo', 2, party, ada);
  expect(seen(party)).toContain('second on A');
});

test('a pasted topic is marked as pasted, and the one beside it is not', () => {
  const { party, ada, ben } = meet();
  const beside = make(ada, 'B', 'new');
  party.settle();
  select(ada.map, 'A');
  cutSelected(ada.map);
  select(ada.map, 'B');
  paste(ada.map);
  party.settle();
  const words = [ben.opened.topic('A').id, beside].map((id) => topicOf(ben, id).lastUserAction);
  expect(words).toEqual(['pasted', 'text']);
});

test('undoing cut and paste returns a branch with all that others have added to it since', () => {
  const { party, ada, ben } = meet();
  select(ada.map, 'A');
  cutSelected(ada.map);
  select(ada.map, 'B');
  paste(ada.map);
  party.settle();
  for (const name of ['note', 'link', 'icon', 'image']) WORK[name]?.(ben.opened.topic('A'));
  party.settle();
  const branch = 'A on C: by Ben http://ben.example; icon image';
  take('undo', 1, party, ada);
  expect(seen(party)).toContain(branch.replace('C', 'B'));
  take('undo', 1, party, ada);
  expect(seen(party)).toEqual([branch, 'A1 on A', 'B on C', 'C on the map']);
  take('redo', 2, party, ada);
  expect(seen(party)).toEqual([branch.replace('C', 'B'), 'A1 on A', 'B on C', 'C on the map']);
});

/** A relationship with a label from A to B. */
function relatedMap(): MapRecord {
  const { map, topic } = openWithHistory(mapOf('C\n  A\n  B\n  P\n  Q'));
  const line = createRelationship(map, topic('A'), topic('B'));
  edit(map, EditKind.property_Change_Relation_Text, () => line?.textNode.text.editValue('label'));
  return mapRecord(map);
}

const cut = (name: string) => (map: MindMap) => {
  select(map, name);
  cutSelected(map);
};
const pasteOn = (name: string) => (map: MindMap) => {
  select(map, name);
  paste(map);
};

test.each([
  ['paste it', pasteOn('P')],
  ['undo that', (_: MindMap, { opened }: Guest) => opened.stack.undo()],
])('a relationship comes back when two people have each cut one of its ends, and both %s', (_, bringBack) => {
  const { party, ada, ben } = meet(relatedMap());
  // Each has a clipboard of their own.
  const boards = new Map<Guest, typeof clipboard>();
  const act = (guest: Guest, work: (map: MindMap, guest: Guest) => void) => {
    Object.assign(clipboard, { cut: undefined, object: null }, boards.get(guest));
    work(guest.map, guest);
    boards.set(guest, { ...clipboard });
    party.settle();
  };
  act(ada, cut('A'));
  act(ben, cut('B'));
  act(ada, bringBack);
  act(ben, bringBack);
  party.join();
  const labels = party.guests.map(({ map }) =>
    map.relationships.map(({ textNode }) => textNode.text.getValue()),
  );
  expect(labels).toEqual([['label'], ['label'], ['label']]);
});
