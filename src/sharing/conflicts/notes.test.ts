import { expect, test } from 'vitest';
import { noteOf } from '../../foundation/texts/noteLines.ts';
import { gameSeeds, SeededRandom } from '../../history/testing/draw.ts';
import { playRandomly } from '../../history/testing/randomGame.ts';
import { changeLinks, writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { joinLinkParts } from '../../model/records/links.ts';
import { type Guest, Party } from '../testing/party.ts';
import { wordsIn } from '../testing/writer.ts';

const wordsOn = ({ opened }: Guest) => wordsIn(opened.topic('A').note.html.getValue());

/** Writes a note with a paragraph for each word. */
function write({ map, opened }: Guest, ...words: string[]): void {
  writeNote(map, noteOf(words.map((word) => `0 <p>${word}</p>`)), opened.topic('A'));
}

/** The note on all pages at the end, and on one that opens the map only now. */
function readBy(party: Party): string {
  party.settle();
  const notes = new Set([...party.guests, party.join()].map((guest) => wordsOn(guest).join(' ')));
  party.guests.pop();
  return [...notes].join(' or ');
}

function meet(): [Party, Guest, Guest, Guest] {
  const party = new Party(mapOf('C\n  A'));
  return [party, party.join('ada'), party.join('ben'), party.join('cara')];
}

const leave = (...guests: Guest[]) => {
  for (const guest of guests) guest.breakLine();
};

test('lines that several people write offline are all in the note, and each undo removes only the user’s own', () => {
  const [party, ada, ben, cara] = meet();
  write(ada, 'Plan', 'end');
  party.settle();
  leave(ada, ben, cara);
  write(ada, 'Ada', 'Plan', 'end');
  write(ben, 'Plan', 'draft', 'end');
  write(ben, 'Plan', 'Ben', 'end');
  write(cara, 'Plan', 'end', 'Cara');
  expect(readBy(party)).toBe('Ada Plan Ben end Cara');
  leave(ada);
  ada.opened.stack.undo();
  ben.opened.stack.undo();
  expect(readBy(party)).toBe('Plan draft end Cara');
  ben.opened.stack.redo();
  expect(readBy(party)).toBe('Plan Ben end Cara');
});

test('a removed line does not come back when others go on in the note without knowing of it', () => {
  const [party, ada, ben, cara] = meet();
  write(ada, 'Cake', 'Tea', 'Plates');
  party.settle();
  leave(ada, ben, cara);
  write(ada, 'Cake', 'Plates');
  write(ada, 'Cake', 'Plates', 'Cups');
  write(ben, 'Cake', 'Tea', 'Spoons');
  expect(readBy(party)).toBe('Cake Spoons Cups');
  leave(cara);
  write(ben, 'Cake', 'Spoons', 'Cups', 'Ben');
  write(cara, 'Spoons', 'Cups');
  party.guests.splice(party.guests.indexOf(cara), 1);
  party.settle();
  write(ada, 'Cake', 'Spoons', 'Cups', 'Ben', 'Ada');
  party.settle();
  party.guests.push(cara);
  expect(readBy(party)).toBe('Spoons Cups Ben Ada');
});

test('a removed line does not come back from its writer, who did not know yet that it had arrived', () => {
  const [party, ada, ben] = meet();
  write(ada, 'Cake', 'Tea');
  while (wordsOn(ben).length === 0)
    for (const each of party.guests) party.handOn(each.deliver(new SeededRandom(2)), each);
  expect(ada.unsent.size).toBeGreaterThan(0);
  write(ben, 'Cake');
  expect(readBy(party.reopen(ben))).toBe('Cake');
});

test('a user who changes a line before a change by others shows there is told that both versions are kept', () => {
  const [party, ada, ben] = meet();
  write(ada, 'Cake', 'Tea');
  party.settle();
  leave(ada, ben);
  write(ben, 'Cake', 'Coffee');
  ada.isDragging = true;
  for (const guest of [ben, ada]) guest.comeBack();
  write(ada, 'Cake', 'Water');
  expect(readBy(party).split(' ').sort()).toEqual(['Cake', 'Coffee', 'Water']);
  expect([ada.lineConflicts, ben.lineConflicts]).toEqual([['A'], []]);
});

test('a line or link that somebody else has changed is there once after its writer undoes and redoes it', () => {
  const [party, ada, ben] = meet();
  const link = (guest: Guest, ...links: string[]) =>
    changeLinks(guest.map, joinLinkParts(links), [guest.opened.topic('A')]);
  const read = () => `${readBy(party)} ${ada.opened.topic('A').link.getValue()}`.trim();
  const [{ stack }, theirs] = [ada.opened, ben.opened];
  write(ada, 'Cake', 'Tea');
  link(ada, 'a.example', 'b.example');
  party.settle();
  write(ben, 'Cakes', 'Tea');
  link(ben, 'a.example/more', 'b.example');
  party.settle();
  for (let time = 0; time < 2; time++) {
    for (let step = 0; step < 2; step++) stack.undo();
    expect(read()).toBe('Cakes a.example/more;');
    for (let step = 0; step < 2; step++) stack.redo();
    expect(read()).toBe('Cakes Tea a.example/more;b.example;');
  }
  for (let step = 0; step < 2; step++) theirs.stack.undo();
  party.settle();
  for (let step = 0; step < 2; step++) stack.undo();
  expect(read()).toBe('');
});

test('a table row stays one row when two people write in different cells of it, also the second time', () => {
  const [party, ada, ben] = meet();
  const writeRow = ({ map, opened }: Guest, ...cells: string[]) =>
    writeNote(
      map,
      noteOf(['0 <table>', `1 <tr><td>${cells.join('</td><td>')}</td></tr>`]),
      opened.topic('A'),
    );
  writeRow(ada, 'Cake', '?', '?');
  party.settle();
  for (const [who, much] of [
    ['Ada', 'two'],
    ['Eve', 'three'],
  ] as const) {
    const [, , before = ''] = wordsOn(ada);
    leave(ada, ben);
    writeRow(ada, 'Cake', who, before);
    writeRow(ben, 'Cake', wordsOn(ben)[1] ?? '', much);
    expect(readBy(party)).toBe(`Cake ${who} ${much}`);
  }
  expect([ada.lineConflicts, ben.lineConflicts]).toEqual([[], []]);
});

test.each(['while apart', 'on a page that has closed since'])(
  'one of two people who have changed the same line is told once that both versions are kept: %s',
  (how) => {
    const [party, ada, ben, cara] = meet();
    write(ada, 'Cake', 'Tea');
    party.settle();
    leave(ada, ben);
    write(ada, 'Cake', 'Water');
    write(ben, 'Cake', 'Coffee');
    const both = [ben, how === 'while apart' ? ada : party.reload(ada)];
    expect(readBy(party).split(' ').sort()).toEqual(['Cake', 'Coffee', 'Water']);
    const told = both.flatMap(({ lineConflicts }) => lineConflicts);
    expect(new Set(told)).toEqual(new Set(['A']));
    leave(...both);
    for (const guest of both) write(guest, guest.name, ...wordsOn(guest));
    party.settle();
    expect([both.flatMap(({ lineConflicts }) => lineConflicts), cara.lineConflicts]).toEqual([told, []]);
  },
);

const ACTS: Readonly<Record<string, (words: string[], at: number, word: string) => string[]>> = {
  add: (words, at, word) => words.toSpliced(at, 0, word),
  correct: (words, at, word) => words.toSpliced(at, 1, word),
  takeOut: (words, at) => words.toSpliced(at, 1),
};

test.each(gameSeeds(0, 5))(
  'no line of a note is lost, comes back or stands there twice, whoever is offline or reloads: seed %i',
  { timeout: 60_000 },
  (seed) =>
    playRandomly({
      seed,
      turns: 30,
      names: [...Object.keys(ACTS), 'add', 'leave', 'comeBack', 'reload'],
      async play(turns) {
        const [party] = meet();
        const [typed, takenOut] = [new Set<string>(), new Set<string>()];
        for (const { name, seed: drawn } of turns) {
          const draw = new SeededRandom(drawn);
          const guest = draw.oneOf(party.guests) as Guest;
          const before = wordsOn(guest);
          const after = ACTS[name]?.(before, draw.below(before.length + 1), `${name}${typed.size}`);
          if (after) write(guest, ...after);
          else if (name === 'leave') guest.breakLine();
          else if (name === 'reload') party.reload(guest);
          else if (name === 'comeBack' && !guest.isOnline) party.handOn([guest.comeBack()], guest);
          for (const word of after ?? []) typed.add(word);
          for (const word of before) if (after && !after.includes(word)) takenOut.add(word);
          for (let i = draw.below(4); i > 0; i--)
            for (const each of party.guests) party.handOn(each.deliver(draw), each);
        }
        const staying = [...typed].filter((word) => !takenOut.has(word));
        expect(readBy(party).split(' ').filter(Boolean).sort()).toEqual(staying.sort());
      },
    }),
);
