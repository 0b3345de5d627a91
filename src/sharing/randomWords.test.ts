import { expect, test } from 'vitest';
import { gameSeeds, SeededRandom } from '../history/testing/draw.ts';
import { playRandomly } from '../history/testing/randomGame.ts';
import { mapOf } from '../model/live/testing/outline.ts';
import type { UnsentValues } from './recovery/unsentInMemory.ts';
import { type Guest, Party } from './testing/party.ts';
import { type ActName, ALL_ACTS, RandomWriter, wordsIn, wordsOn } from './testing/writer.ts';

const seeds = gameSeeds(4, 9);

/** A person with a browser, who opens one page after the other. */
class Person extends RandomWriter {
  guest: Guest | undefined;
  /** Unsent work of closed pages, which the browser keeps. */
  #left: UnsentValues = new Map();
  /** The words on the last page when it closed. */
  seen: ReadonlySet<string> = new Set();

  join(party: Party): Guest {
    const guest = party.join(this.name);
    this.goOn(guest);
    guest.takeUp(this.#left);
    this.#left = new Map();
    return guest;
  }

  /** Continues on this page, also when the map had to be opened again while something was being edited. */
  goOn(guest: Guest | undefined): void {
    this.listen();
    this.guest = guest;
    this.openPage = guest;
  }

  leave(party: Party): void {
    const { guest } = this;
    if (!guest) return;
    this.finish();
    party.guests.splice(party.guests.indexOf(guest), 1);
    this.#left = new Map([...this.#left, ...guest.unsent]);
    this.seen = wordsOn(guest.map);
    this.listen();
    this.guest = undefined;
    this.openPage = undefined;
  }

  /** Notes the words of which the page has told this person that they were replaced. */
  listen(): void {
    const { ownTextsReplaced = [], othersTextsReplaced = [] } = this.guest ?? {};
    for (const word of [...ownTextsReplaced, ...othersTextsReplaced].flatMap(wordsIn)) this.known.add(word);
  }
}
/** Lets something happen to a page and its connection after a turn. Returns the party that goes on. */
function letHappen(party: Party, person: Person, people: readonly Person[], draw: SeededRandom): Party {
  const { guest } = person;
  if (!guest) return party;
  for (let i = draw.below(3); i > 0; i--)
    for (const each of party.guests) party.handOn(each.deliver(draw), each);
  const happening = draw.below(20);
  if (happening === 0) guest.breakLine();
  if (happening === 1) guest.isUnheard = true;
  if (happening === 2 || happening === 3) person.leave(party);
  if (happening === 4) {
    // The map is saved, and everybody leaves.
    guest.comeBack();
    guest.shared.prepareToStore();
    guest.comeBack();
    const next = party.next(guest);
    for (const each of people) each.leave(party);
    return next;
  }
  if (happening === 5) {
    // The map is saved, and its room ends while they are there.
    for (const each of people) each.finish();
    const next = party.reopen(guest);
    for (const each of people) if (each.guest) each.goOn(next.guests[party.guests.indexOf(each.guest)]);
    return next;
  }
  if (happening > 13 && !(guest.isOnline && !guest.isUnheard)) party.handOn([guest.comeBack()], guest);
  return party;
}

test.each(seeds)(
  'no word is lost without a message, and none comes back that was gone from all pages: seed %i',
  { timeout: 120_000 },
  (seed) =>
    playRandomly({
      seed,
      turns: 100,
      names: ALL_ACTS,
      async play(turns) {
        let party = new Party(mapOf('C\n  A\n    A1\n  B\n    B1'));
        const people = ['ada', 'ben', 'cara'].map((name) => new Person(name));
        for (const person of people) person.join(party);
        for (const turn of turns) {
          const draw = new SeededRandom(turn.seed);
          const person = draw.oneOf(people);
          if (!person) continue;
          if (!person.guest) person.join(party);
          person.act(turn.name as ActName, draw);
          party = letHappen(party, person, people, draw);
        }
        for (const person of people) person.leave(party);
        const lastSeen = new Set(people.flatMap(({ seen }) => [...seen]));
        const guests = people.map((person) => person.join(party));
        party.settle();
        for (const person of people) person.listen();

        const found = new Set(guests.flatMap(({ map }) => [...wordsOn(map)]));
        const accounted = new Set([...found, ...people.flatMap(({ known }) => [...known])]);
        const typed = people.flatMap((person) => [...person.typed]);
        expect({
          lost: typed.filter((word) => !accounted.has(word)),
          back: [...found].filter((word) => !lastSeen.has(word)),
        }).toEqual({ lost: [], back: [] });
      },
    }),
);
