/*
 * Plays random games in which three people write, delete and move words that occur only once,
 * while their pages close, lose their line or start over from a saved map. Each person keeps
 * account of the words they typed, those they know to be gone, and those their last page showed.
 * In the end all pages close and open again. Then a typed word must be on some page or known to be
 * gone, and no word may be found that was on nobody's last page.
 */
import { expect, test } from 'vitest';
import { clipboard } from '../../model/live/clipboard/clipboard.ts';
import { cutSelected } from '../../model/live/clipboard/copyTree.ts';
import { pasteSelected } from '../../model/live/clipboard/paste.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createSubtopic } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { changeLinks, writeNote } from '../../model/live/commands/formats.ts';
import { canHangOn, full_Switch_Topic_Parent } from '../../model/live/commands/reparent.ts';
import { isAlive } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { select } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import {
  EMPTY_ROW,
  isSameLink,
  type LinkRow,
  readRows,
  withAddress,
  writeRows,
} from '../../page/links/linkRows.ts';
import { Draw } from '../testing/draw.ts';
import { playRandomly, type Turn } from '../testing/randomGame.ts';
import type { Written } from './replaced.ts';
import { type Guest, Party } from './testing/party.ts';

/** To look for rare faults, play more games: GAMES=1000-1300. */
const [first = 4, last = 9] = (process.env.GAMES ?? '').split('-').filter(Boolean).map(Number);
/**
 * The second number is left out: by default the seeds are 4 to 8.
 */
const seeds = Array.from({ length: last - first }, (_, game) => first + game);

/**
 * A tag becomes a space, not nothing, or the words of two neighbouring paragraphs would run
 * together into one.
 */
const wordsIn = (html: string) =>
  html
    .replace(/<[^>]*>/g, ' ')
    .split(/\s+/)
    .filter(Boolean);

const linksOf = ({ link }: PTopic) => readRows(link.getValue());

/**
 * Texts and notes are cut into words, but the text of a link counts whole. A word that stands in
 * several places counts once, so it is gone only when the last of them is.
 */
const wordsOn = ({ topics }: PMapDocument) =>
  new Set(
    topics.flatMap((topic) => [
      ...wordsIn(`${topic.text.getValue()} ${topic.note.html.getValue()}`),
      ...linksOf(topic).map(({ text }) => text),
    ]),
  );

/** Somebody with a browser, who opens one page after the other. */
class Person {
  guest: Guest | undefined;
  /** What the browser keeps of closed pages. */
  #left: ReadonlyMap<string, Written> = new Map();
  /**
   * The clipboard of the module is one for the whole process. Each person keeps a copy here, which
   * act() puts in place before the work and takes back afterwards, so nobody pastes what another
   * has cut.
   */
  #clipboard = { ...clipboard };
  /**
   * Goes on counting when a page closes, so a person never makes the same word twice.
   */
  #count = 0;
  /** The row of a links panel in which the person types, if one is open; an empty one is for a new link. */
  row: LinkRow | undefined;
  /** What stood on the last page when it closed. */
  seen: ReadonlySet<string> = new Set();
  readonly typed = new Set<string>();
  /** What vanished by an own step, or with a word. */
  readonly known = new Set<string>();

  constructor(readonly name: string) {}

  /**
   * What closed pages had not sent is handed to the new guest and then forgotten here, so it is
   * taken up once only.
   */
  open(party: Party): Guest {
    this.guest = party.join();
    this.guest.takeUp(this.#left);
    this.#left = new Map();
    return this.guest;
  }

  close(party: Party): void {
    const { guest } = this;
    if (!guest) return;
    // What was begun is dropped without being written. No word is lost by that, as finish() makes
    // the word only when it writes it.
    guest.inHand = undefined;
    guest.letGo();
    party.guests.splice(party.guests.indexOf(guest), 1);
    // Added to what is left from before; for the same key the later page wins. The words and
    // messages below must be read before the guest is cleared, since listen() reads from it.
    this.#left = new Map([...this.#left, ...guest.unsent]);
    this.seen = wordsOn(guest.opened.map);
    this.listen();
    this.guest = undefined;
  }

  /** Reads what the page tells. */
  listen(): void {
    const { givenWay = [], replaced = [] } = this.guest ?? {};
    for (const word of [...givenWay, ...replaced].flatMap(wordsIn)) this.known.add(word);
  }

  /**
   * The name in front keeps people apart: ada0, ada1 and ben0 can't be confused in the final
   * count.
   */
  newWord(): string {
    return `${this.name}${this.#count++}`;
  }

  act(work: (map: PMapDocument) => void): void {
    if (!this.guest) return;
    const { map } = this.guest.opened;
    Object.assign(clipboard, this.#clipboard);
    // Only the difference between before and after counts. Replacing ada0 by ada1 makes ada0 known
    // and ada1 typed, if ada0 stands nowhere else. A topic that is cut and pasted within one work
    // changes neither list.
    const before = wordsOn(map);
    work(map);
    const after = wordsOn(map);
    for (const word of before) if (!after.has(word)) this.known.add(word);
    for (const word of after) if (!before.has(word)) this.typed.add(word);
    this.#clipboard = { ...clipboard };
  }
}

type Act = (topic: PTopic, person: Person, draw: Draw) => void;

const noteWith = (word: string) => `<html><body><p>${word}</p></body></html>`;

/** As the links panel does it: the row in which somebody types stays with its link, whatever others do to the list. */
function writeLink(topic: PTopic, row: LinkRow, address: string): void {
  const rows = linksOf(topic);
  // A row that is no longer in the list is added at the end: with two rows and no match, the
  // splice starts at 2 and removes nothing. An empty address puts nothing in place of the row, so
  // it deletes the link.
  const place = rows.findIndex((other) => isSameLink(other, row));
  const typed = address ? [withAddress(row, address)] : [];
  changeLinks(topic.map, writeRows(rows.toSpliced(place < 0 ? rows.length : place, 1, ...typed)), [topic]);
}

/** On a topic that is not the central one. */
const onBranch =
  (act: Act): Act =>
  (topic, person, draw) => {
    // The limit on the branch keeps a single act from taking away a large part of the map.
    if (!topic.isCentral && branchWithCallouts(topic).length < 4) act(topic, person, draw);
  };

/** Each on some topic. */
const ACTS: Readonly<Record<string, Act>> = {
  text: (topic, person) => changeText(topic, person.newWord()),
  note: (topic, person) => writeNote(topic.map, noteWith(person.newWord()), topic),
  topic: (topic, person) => changeText(createSubtopic(topic), person.newWord()),
  link: (topic, person) => writeLink(topic, EMPTY_ROW, person.newWord()),
  unlink(topic, _, draw) {
    const row = draw.oneOf(linksOf(topic));
    if (row) writeLink(topic, row, '');
  },
  /** A text box, a note or the links panel is open until the person does something else. */
  begin(topic, person, draw) {
    const { guest } = person;
    if (!guest) return;
    // Nothing is written yet. The text is remembered as it was at the start, and others may change
    // the topic until finish() runs at this person's next turn. Without a row, finish() writes a
    // text or a note.
    guest.inHand = topic;
    guest.seenText = topic.text.getValue();
    person.row = draw.below(2) ? draw.oneOf([EMPTY_ROW, ...linksOf(topic)]) : undefined;
  },
  delete: onBranch((topic) => {
    select(topic.map, topic);
    deleteSelected(topic.map);
  }),
  move: onBranch((topic, _, draw) => {
    const { map } = topic;
    select(map, topic);
    cutSelected(map);
    // Drawn after the cut, from the topics that the map has then.
    const target = draw.oneOf(map.topics);
    if (target) select(map, target);
    pasteSelected(map);
  }),
  hang: onBranch((topic, _, draw) => {
    const parent = draw.oneOf(topic.map.topics);
    if (parent && topic.parent !== parent && canHangOn(topic, parent))
      full_Switch_Topic_Parent(topic, parent);
  }),
};

/** These are done most. */
const TWICE = ['text', 'note', 'topic', 'link', 'begin', 'delete'];

/** Ends what the person has begun, as whoever turns to something else does. */
function finish(person: Person, draw: Draw): void {
  const { guest } = person;
  const topic = guest?.inHand as PTopic | undefined;
  if (!guest || !topic) return;
  // Others may have deleted the topic in the meantime. Then nothing is written, and no word is
  // made that could count as lost, but the guest still lets go.
  if (isAlive(topic)) {
    if (person.row) writeLink(topic, person.row, person.newWord());
    else if (draw.below(2)) changeText(topic, person.newWord());
    else writeNote(topic.map, noteWith(person.newWord()), topic);
  }
  guest.inHand = undefined;
  guest.letGo();
}

function takeTurn(person: Person, { name }: Turn, draw: Draw): void {
  // What was begun ends in an act of its own, so its words are counted before the new turn changes
  // anything, even when that turn is an undo.
  person.act(() => finish(person, draw));
  person.act((map) => {
    const topic = draw.oneOf(map.topics);
    if (name === 'undo') person.guest?.opened.stack.undo();
    else if (name === 'redo') person.guest?.opened.stack.redo();
    else if (topic) ACTS[name]?.(topic, person, draw);
  });
}

/** What happens to a page and its line after a turn. Gives the party that goes on. */
function letHappen(party: Party, person: Person, people: readonly Person[], draw: Draw): Party {
  const { guest } = person;
  if (!guest) return party;
  for (let i = draw.below(3); i > 0; i--)
    for (const each of party.guests) party.handOn(each.deliver(draw), each);
  // Of the numbers from 0 to 15, 0 breaks the line, 1 leaves the guest unheard, 2 and 3 close the
  // page, and 4 ends the party. From 12 on, a guest who is offline or unheard comes back.
  const happening = draw.below(16);
  if (happening === 0) guest.breakLine();
  if (happening === 1) guest.isUnheard = true;
  if (happening === 2 || happening === 3) person.close(party);
  if (happening === 4) {
    // The map is saved, and everybody leaves.
    guest.comeBack();
    guest.shared.settle();
    guest.comeBack();
    // The next party is made from this guest before the pages close. Closing leaves nobody with a
    // guest, so each person joins the new party at their next turn.
    const next = party.next(guest);
    for (const each of people) each.close(party);
    return next;
  }
  if (happening > 11 && !(guest.isOnline && !guest.isUnheard)) party.handOn([guest.comeBack()], guest);
  return party;
}

test.each(seeds)(
  'no word goes without a word, and none comes back that everybody has given up: seed %i',
  { timeout: 120_000 },
  (seed) =>
    playRandomly({
      seed,
      turns: 100,
      names: [...TWICE, ...TWICE, 'unlink', 'move', 'hang'],
      async play(turns) {
        let party = new Party(mapOf('C\n  A\n    A1\n  B\n    B1'));
        const people = ['ada', 'ben', 'cara'].map((name) => new Person(name));
        for (const person of people) person.open(party);
        for (const turn of turns) {
          const draw = new Draw(turn.seed);
          const person = draw.oneOf(people);
          if (!person) continue;
          // A page that was closed in an earlier turn opens again in the party that is going on
          // now.
          if (!person.guest) person.open(party);
          takeTurn(person, turn, draw);
          party = letHappen(party, person, people, draw);
        }
        for (const person of people) person.close(party);
        // Whoever had closed their page earlier still counts with what it showed then. So a word
        // is given up only if none of the last pages had it.
        const given = new Set(people.flatMap(({ seen }) => [...seen]));
        const guests = people.map((person) => person.open(party));
        party.settle();
        for (const person of people) person.listen();

        const found = new Set(guests.flatMap(({ opened }) => [...wordsOn(opened.map)]));
        // A word may be missing from all maps as long as somebody removed it by an own step or was
        // told of it. If ada3 is typed and then vanishes without either, it is listed as lost.
        const accounted = new Set([...found, ...people.flatMap(({ known }) => [...known])]);
        const typed = people.flatMap((person) => [...person.typed]);
        expect({
          lost: typed.filter((word) => !accounted.has(word)),
          back: [...found].filter((word) => !given.has(word)),
        }).toEqual({ lost: [], back: [] });
      },
    }),
);
