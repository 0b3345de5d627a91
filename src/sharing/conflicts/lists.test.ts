/*
 * Lets several people change the same list at once, and checks that all pages end with one list
 * that keeps the work of each. The links of a topic get the most cases: each entry of `CASES` is a
 * piece of work for two guests and the links expected afterwards, and one test runs them all.
 * Icons on a topic and topics in a boundary follow with tests of their own. Pages exchange their
 * values through a `Party`, so what a guest knows depends on when lines break, come back and
 * settle.
 */
import { expect, test } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { type MapWithHistory, openWithHistory } from '../../history/testing/openWithHistory.ts';
import { createBoundary } from '../../model/live/commands/createLines.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { addIcon } from '../../model/live/commands/icons.ts';
import { changeLinks } from '../../model/live/commands/notesAndLinks.ts';
import { detachSelectedTopics } from '../../model/live/commands/reparent.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { select } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { pictureLibraries } from '../../model/properties/library/libraries.ts';
import { joinLinkParts, linkParts } from '../../model/records/links.ts';
import { type Guest, Party } from '../testing/party.ts';

const linksOf = ({ topic }: MapWithHistory) => linkParts(topic('A').link.getValue());

/** Changes the links that a page shows. */
const changes = (opened: MapWithHistory, change: (links: string[]) => string[]) =>
  changeLinks(opened.map, joinLinkParts(change(linksOf(opened))), [opened.topic('A')]);
/**
 * The new list is built from what this page shows at that moment and written as a whole, so a link
 * that has not arrived yet is missing from it without having been removed.
 */
const add = ({ opened }: Guest, link: string) => changes(opened, (links) => [...links, link]);
const remove = ({ opened }: Guest, link: string) =>
  changes(opened, (links) => links.filter((other) => other !== link));

interface People {
  readonly ada: Guest;
  readonly ben: Guest;
  readonly party: Party;
}

const bothAdd = ({ ada, ben }: People) => {
  add(ada, 'ada');
  add(ben, 'ben');
};

/** Ben's page joins both lists while it is offline, and is reloaded when Ada has gone on. */
const joinBeforeReload = (goOn: (ada: Guest) => unknown) => (people: People) => {
  const { ada, ben, party } = people;
  ben.breakLine();
  bothAdd(people);
  ada.comeBack();
  ada.breakLine();
  goOn(ada);
  // Ada's line broke before she went on, so Ben's document takes only her first list from the room
  // here. Her later change gets there when she comes back, just before Ben's page is reloaded.
  ben.document.apply(party.room.since());
  ada.comeBack();
  party.reload(ben);
};

/** What people do, beginning with the links "old" and "other", and the links that all pages have at the end. */
const CASES: Readonly<Record<string, readonly [work: (people: People) => unknown, links: string]>> = {
  'at once': [bothAdd, 'ada ben old other'],
  'while one is offline': [
    ({ ada, ben }) => {
      // Ada's first link is added and removed again before anybody hears of it, so only "ada 2"
      // may turn up at the end.
      ada.breakLine();
      for (const link of ['ada', 'ada 2']) add(ada, link);
      remove(ada, 'ada');
      for (const link of ['ben', 'ben 2']) {
        add(ben, link);
        ben.comeBack();
      }
    },
    'ada 2 ben ben 2 old other',
  ],
  'while both are offline, and one takes out what the other keeps': [
    (people) => {
      for (const guest of people.party.guests) guest.breakLine();
      // Ada's list becomes "other ada" and Ben's "old other ben". "old" is gone from one of them,
      // and that removal counts although Ben's list still has it.
      remove(people.ada, 'old');
      bothAdd(people);
    },
    'ada ben other',
  ],
  'one knows only the first of two': [
    ({ ada, ben, party }) => {
      add(ada, 'ada');
      // Now both pages know "ada". Ben's list without it is therefore a removal, while "ada 2",
      // which he has not seen, has to stay.
      party.settle();
      add(ada, 'ada 2');
      remove(ben, 'ada');
    },
    'ada 2 old other',
  ],
  'one arrives during a drag': [
    ({ ada, ben }) => {
      ada.isDragging = true;
      add(ben, 'ben');
      ben.comeBack();
      ada.comeBack();
      add(ada, 'ada');
    },
    'ada ben old other',
  ],
  'each undoes a step': [
    (people) => {
      bothAdd(people);
      people.party.settle();
      // The undo takes back Ada's own link only: "ben", which was joined to her list meanwhile,
      // stays. Ben's undo below likewise brings back "old" but not "ada".
      people.ada.opened.stack.undo();
      remove(people.ben, 'old');
      people.party.settle();
      people.ben.opened.stack.undo();
    },
    'ben old other',
  ],
  'both undo a step, and one redoes it': [
    (people) => {
      bothAdd(people);
      people.party.settle();
      for (const { opened } of people.party.guests) opened.stack.undo();
      people.party.settle();
      people.ada.opened.stack.redo();
    },
    'ada old other',
  ],
  'one deletes the topic meanwhile, and undoes that': [
    ({ ada, ben }) => {
      ada.breakLine();
      select(ada.map, 'A');
      deleteSelected(ada.map);
      add(ben, 'ben');
      ben.comeBack();
      ada.comeBack();
      // The topic returns with the link that Ben gave it while it was deleted on Ada's page.
      ada.opened.stack.undo();
    },
    'ben old other',
  ],
  'a page is reloaded with unsent links': [
    (people) => {
      people.ada.breakLine();
      remove(people.ada, 'old');
      bothAdd(people);
      people.ben.comeBack();
      people.party.reload(people.ada);
    },
    'ada ben other',
  ],
  'a page that is offline joins both lists, and is reloaded after the other has added more': [
    joinBeforeReload((ada) => add(ada, 'ada 2')),
    'ada ada 2 ben old other',
  ],
  'a page that is offline joins both lists, and is reloaded after the other has taken out its own again': [
    joinBeforeReload((ada) => remove(ada, 'ada')),
    'ben old other',
  ],
  'the room has ended meanwhile': [
    (people) => {
      people.ada.breakLine();
      remove(people.ada, 'old');
      bothAdd(people);
      remove(people.ben, 'other');
      // The reopened party is handed back, because the test has to go on with its guests instead
      // of the former ones.
      return people.party.reopen(people.ben);
    },
    'ada ben',
  ],
  'somebody else saves the map before they hear of each other, and the room ends': [
    ({ ada, ben, party }) => {
      const cara = party.join();
      ben.breakLine();
      add(ada, 'ada');
      for (const guest of [ada, cara]) guest.comeBack();
      add(ben, 'ben');
      // Ben's change enters the room straight from his document, while his line is still broken.
      party.room.apply(ben.document.since(party.room.state));
      return party.reopen(cara);
    },
    'ada ben old other',
  ],
};

test.each(Object.entries(CASES))(
  'links that two people add to a topic are both kept: %s',
  (_, [work, links]) => {
    // Which of two simultaneous values holds is a matter of chance, so each case runs once with
    // either person winning, and the links must come out the same.
    for (const isAda of [true, false]) {
      const stored = openWithHistory(mapOf('C\n  A'));
      changes(stored, () => ['old', 'other']);
      const party = new Party(mapRecord(stored.map));
      const [ada, ben] = [party.join(), party.join()];
      party.letWin(isAda ? ada : ben);
      const next = work({ ada, ben, party });
      const last = next instanceof Party ? next : party;
      last.settle();
      // A guest who joins last checks that the shared state alone yields the same list, without
      // having lived through the changes.
      last.join();
      const lists = last.guests.map(({ opened }) => linksOf(opened));
      // The order has to agree between pages, but `CASES` does not fix it, so the links are sorted
      // before they are compared with the expected ones.
      expect(lists).toEqual(lists.map(() => lists[0]));
      expect(lists[0]?.toSorted().join(' ')).toBe(links);
    }
  },
);

const [one, other] = pictureLibraries().ovglobal_IconsLibrary.iconMarkers ?? [];

test.each([
  ['of different markers', [one?.iconIds[0], other?.iconIds[0]], 2],
  ['of one marker, which shows one', one?.iconIds.slice(0, 2) ?? [], 1],
])('icons that two people put on a topic at once: %s', (_, chosen, count) => {
  const party = new Party(mapOf('C\n  A'));
  const guests = [party.join(), party.join()];
  guests.forEach(({ opened: { map } }, at) => {
    select(map, 'A');
    addIcon(map, Guid.from(chosen[at] ?? ''));
  });
  party.settle();
  const seen = guests.map(({ opened }) => opened.topic('A').icons.map(({ id }) => id));
  expect(seen[0]).toHaveLength(count);
  expect(seen[1]).toEqual(seen[0]);
  guests[0]?.opened.stack.undo();
  party.settle();
  // Whichever icon was showing before, the second guest's is the one left once the first guest has
  // undone theirs.
  expect(guests.map(({ opened }) => opened.topic('A').icons.map(({ id }) => id))).toEqual(
    guests.map(() => [Guid.from(chosen[1] ?? '')]),
  );
});

test('two people can each take a topic out of a boundary at once', () => {
  const stored = openWithHistory(mapOf('C\n  A\n  B\n  D'));
  createBoundary(stored.map, ['A', 'B', 'D'].map(stored.topic));
  const party = new Party(mapRecord(stored.map));
  const guests = [party.join(), party.join()];
  guests.forEach(({ opened: { map } }, at) => {
    select(map, ['A', 'B'][at] ?? '');
    detachSelectedTopics(map);
  });
  party.settle();
  const inside = () =>
    guests.map(({ opened }) => opened.map.boundaries[0]?.enclosed.map(({ text }) => text.getValue()));
  // One page wrote the boundary without A, the other without B, and both removals count: of A, B
  // and D only D is left.
  expect(inside()).toEqual([['D'], ['D']]);
  // This brings back A alone, since taking out B was the other guest's step.
  guests[0]?.opened.stack.undo();
  party.settle();
  expect(inside().map((names) => names?.sort())).toEqual([
    ['A', 'D'],
    ['A', 'D'],
  ]);
});

// Applying both removals as above would leave the boundary empty, so here one of the two has to
// give way. Either topic may remain, but both guests and a newcomer must see the same one.
test('a boundary keeps one of its two topics when two people each take out one', () => {
  const stored = openWithHistory(mapOf('C\n  A\n  B'));
  createBoundary(stored.map, ['A', 'B'].map(stored.topic));
  const party = new Party(mapRecord(stored.map));
  const guests = [party.join(), party.join()];
  guests.forEach(({ opened: { map } }, at) => {
    select(map, ['A', 'B'][at] ?? '');
    detachSelectedTopics(map);
  });
  party.settle();
  const inside = [...guests, party.join()].map(({ opened }) => opened.map.boundaries[0]?.enclosed);
  const names = inside.map((topics) => topics?.map(({ text }) => text.getValue()).join());
  expect(names[0]).toMatch(/^[AB]$/);
  expect(new Set(names).size).toBe(1);
});
