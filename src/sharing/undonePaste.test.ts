/*
 * Checks what stays on shared maps when cuts, copies and pastes are undone or redone, alone or
 * while others work in the same branch. A test builds a `Party` from an outline, lets guests act
 * on their own maps, and compares texts, parents, colours or places afterwards. Calling
 * `party.settle()` brings the guests' maps up to date with each other, so leaving it out lets work
 * overlap. The clipboard is one object shared by all guests and tests, so each test empties it
 * after its last paste.
 */
import { expect, test } from 'vitest';
import { Guid } from '../foundation/guid.ts';
import { defined } from '../foundation/testing/defined.ts';
import { styledMap } from '../history/testing/maps.ts';
import { clipboard } from '../model/live/clipboard/clipboard.ts';
import { copySelected, cutSelected } from '../model/live/clipboard/copyTree.ts';
import { paste } from '../model/live/clipboard/paste.ts';
import { changeText } from '../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../model/live/commands/createLines.ts';
import { createSubtopic, createTopicForUser } from '../model/live/commands/createTopics.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { addIcon } from '../model/live/commands/icons.ts';
import { writeNote } from '../model/live/commands/notesAndLinks.ts';
import { reparentInPlace } from '../model/live/commands/reparent.ts';
import { selectOnly } from '../model/live/selection.ts';
import { select } from '../model/live/testing/commands.ts';
import { mapOf } from '../model/live/testing/outline.ts';
import { pictureLibraries } from '../model/properties/library/libraries.ts';
import { NewTopicKind } from '../model/properties/viewEnums.ts';
import { idOf } from '../model/records/testing/fullMap.ts';
import { type Guest, Party } from './testing/party.ts';

/**
 * Rounding keeps tiny remainders of the layout arithmetic from failing a comparison. With the id
 * in front, two lists can be sorted and compared even if the maps hold their topics in another
 * order.
 */
const placesOn = ({ map }: Guest) =>
  map.topics.map(({ id, box: { position } }) => `${id} ${Math.round(position.x)},${Math.round(position.y)}`);

// In both cases `begin` leaves selected what is to be cut, and `onto` names the topic to paste on.
// Undefined means pasting with nothing selected.
test.each([
  {
    name: 'the callout of a line',
    begin({ map, opened: { topic } }: Guest) {
      const line = createRelationship(map, topic('A'), topic('B'));
      selectOnly(map, line);
      createTopicForUser(map, NewTopicKind.callout);
      // The cut takes what is selected, and that has to be the line with its callout, not the
      // callout alone.
      selectOnly(map, line);
    },
    onto: 'F',
  },
  {
    name: 'a topic that has floated when the map was opened',
    // F stands unindented in the outline, so it floats at first. Hanging it on A is a step of its
    // own, which gives the test two former places: beneath A before the cut, and floating at the
    // opening.
    begin({ map, opened: { topic } }: Guest) {
      reparentInPlace(topic('F'), topic('A'));
      select(map, 'F');
    },
    onto: undefined,
  },
])('$name stands where it was when a cut and paste is undone', ({ begin, onto }) => {
  const party = new Party(mapOf('C\n  A\n  B\n  D\nF'));
  const ada = party.join();
  const { map, opened } = ada;
  const opening = placesOn(ada);
  begin(ada);
  party.settle();
  const before = placesOn(ada);
  cutSelected(map);
  party.settle();
  if (onto) select(map, onto);
  else selectOnly(map, null);
  paste(map);
  clipboard.object = null;
  party.settle();
  // The first undo takes back the paste, the second the cut. Settling in between also sends the
  // state in which the topic is gone.
  for (let i = 0; i < 2; i++) {
    opened.stack.undo();
    party.settle();
  }
  expect(placesOn(ada).sort()).toEqual(before.sort());
  // A guest who joins now has taken part in none of the steps, so its map shows whether what was
  // sent describes the same places.
  expect(placesOn(party.join()).sort()).toEqual(before.sort());
  // Goes on to the steps of `begin`, whose number differs between the cases.
  while (!opened.stack.isAtStart) opened.stack.undo();
  party.settle();
  expect(placesOn(ada).sort()).toEqual(opening.sort());
});

test('a branch that is pasted, undone and pasted elsewhere returns to its place when all is undone', () => {
  const party = new Party(styledMap(8));
  const ada = party.join();
  const { map, opened } = ada;
  const before = placesOn(ada).sort();
  select(map, 'A2');
  cutSelected(map);
  const pasteOn = (name: string) => {
    select(map, name);
    paste(map);
    party.settle();
  };
  const undo = () => {
    opened.stack.undo();
    party.settle();
  };
  // Main topics have larger text, so their subtopics stand at other places.
  pasteOn('C');
  // Only the paste is taken back. The cut still stands and the clipboard is still filled, so the
  // branch can be pasted elsewhere.
  undo();
  pasteOn('B1');
  undo();
  // The undo before took back the paste on B1, this one takes back the cut.
  undo();
  clipboard.object = null;
  expect(placesOn(ada).sort()).toEqual(before);
});

test('undo removes a pasted topic that has got the colour of a new branch', () => {
  const party = new Party(mapOf('C\n  A\n    A1', { hasRainbowStyle: true }));
  const { map, opened } = party.join();
  select(map, 'A1');
  cutSelected(map);
  party.settle();
  select(map, 'C');
  paste(map);
  clipboard.object = null;
  party.settle();
  // A single undo leaves the cut in force, so A1 is expected neither on C nor back on A.
  opened.stack.undo();
  party.settle();
  expect(map.topics.map(({ text }) => text.getValue())).toEqual(['C', 'A']);
});

test('a branch has its own colour again when a cut and paste is undone while somebody else writes there', () => {
  const party = new Party(mapOf('C\n  A\n    A1', { hasRainbowStyle: true }));
  const [ada, ben] = [party.join(), party.join()];
  const colors = () => party.guests.map(({ opened }) => opened.topic('A1').lineColor.isAutomatic());
  select(ada.map, 'A1');
  cutSelected(ada.map);
  select(ada.map, 'C');
  paste(ada.map);
  clipboard.object = null;
  // Nothing has been settled since the cut, so Ben still has A1 beneath A and writes without
  // knowing of Ada's steps.
  changeText(ben.opened.topic('A1'), 'changed');
  for (let i = 0; i < 2; i++) {
    ada.opened.stack.undo();
    party.settle();
  }
  expect(colors()).toEqual([true, true]);
});

// With one undo the branch is still cut, so the next paste moves it and a single A hangs on D.
// With two, the cut is taken back as well: A is on C again, and the paste adds a second one on D.
test.each([
  { work: 'after the paste', undone: 'paste', steps: 1, next: 'moves', parents: ['D'] },
  { work: 'before hearing of the cut', undone: 'paste', steps: 1, next: 'moves', parents: ['D'] },
  { work: 'after the paste', undone: 'cut', steps: 2, next: 'copies', parents: ['C', 'D'] },
])('where others write $work of a branch, and the $undone is undone, the next paste $next it', (each) => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B\n  D'));
  const [ada, ben] = [party.join(), party.join()];
  const pasteOn = (name: string) => {
    select(ada.map, name);
    paste(ada.map);
    party.settle();
  };
  const write = () => {
    changeText(ben.opened.topic('A1'), 'changed');
    party.settle();
  };
  select(ada.map, 'A');
  cutSelected(ada.map);
  // Here Ben writes before the cut has been settled, so his change and the cut meet in the
  // `settle` inside `write`.
  if (each.work !== 'after the paste') write();
  pasteOn('B');
  if (each.work === 'after the paste') write();
  for (let i = 0; i < each.steps; i++) ada.opened.stack.undo();
  pasteOn('D');
  clipboard.object = null;
  // Searches by text, because a lookup by id would not find both the branch and its copy.
  const branches = ben.map.topics.filter(({ text }) => text.getValue() === 'A');
  expect(branches.map(({ parentTopic }) => parentTopic?.text.getValue())).toEqual(each.parents);
  expect(ben.opened.topic('A1').text.getValue()).toBe('changed');
});

test('a branch that was cut before the map was reopened is moved by the paste, with what others have written there', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  select(ada.map, 'A');
  cutSelected(ada.map);
  changeText(ben.opened.topic('A1'), 'changed');
  party.settle();
  // The clipboard belongs to no map, so it still holds the branch when the map is opened anew.
  const { map } = defined(party.reopen(ada).guests[0]);
  select(map, 'B');
  paste(map);
  clipboard.object = null;
  // A single A shows that the branch was moved, not copied, and "changed" in place of A1 that
  // Ben's text came along.
  expect(map.topics.map(({ text }) => text.getValue()).sort()).toEqual(['A', 'B', 'C', 'changed']);
});

test('a topic is pasted again as it was cut, although it was changed and deleted since, also by redo', () => {
  const party = new Party(mapOf('C\n  A\n  B\n  D'));
  const { map, opened } = party.join();
  const pasteOn = (name: string) => {
    select(map, name);
    paste(map);
    party.settle();
  };
  const contentOn = ({ opened }: Pick<Guest, 'opened'>) => {
    const { text, note, icons } = opened.topic('A');
    return [text.getValue(), note.html.getValue(), icons.length];
  };
  select(map, 'A');
  cutSelected(map);
  pasteOn('B');
  changeText(opened.topic('A'), 'changed');
  writeNote(map, '<p>changed</p>', opened.topic('A'));
  select(map, 'A');
  // Any icon will do, as only the number of icons is compared.
  addIcon(map, Guid.from(pictureLibraries().ovglobal_IconsLibrary.icons[0]?.guid ?? ''));
  deleteSelected(map);
  party.settle();
  pasteOn('D');
  clipboard.object = null;
  const contents = [contentOn({ opened })];
  opened.stack.undo();
  party.settle();
  opened.stack.redo();
  party.settle();
  // The same content is expected three times: after the paste, after its undo and redo, and for a
  // guest who joins later.
  contents.push(contentOn({ opened }), contentOn(party.join()));
  expect(contents).toEqual([
    ['A', '', 0],
    ['A', '', 0],
    ['A', '', 0],
  ]);
});

test('a boundary that was cut and pasted onto another topic encloses only that one, and the former one after undo', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const { map, opened } = party.join();
  const enclosed = () => map.boundaries.map((boundary) => boundary.enclosed.map(({ id }) => id));
  createBoundary(map, [opened.topic('A')]);
  select(map, ...map.boundaries);
  cutSelected(map);
  select(map, 'B');
  paste(map);
  clipboard.object = null;
  expect(enclosed()).toEqual([[idOf('B')]]);
  // Takes back the paste and the cut, but not the making of the boundary, which therefore has to
  // enclose A again.
  for (let i = 0; i < 2; i++) opened.stack.undo();
  expect(enclosed()).toEqual([[idOf('A')]]);
});

test('a branch that somebody else has cut and pasted since stays whole when the paste before that is undone', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B\n  D', { hasRainbowStyle: true }));
  const [ada, ben] = [party.join(), party.join()];
  const move = ({ map }: Guest, onto: string) => {
    select(map, 'A');
    cutSelected(map);
    party.settle();
    select(map, onto);
    paste(map);
    clipboard.object = null;
    party.settle();
  };
  // Looks the topics up by their first ids, so this also relies on a cut and paste keeping them.
  const parents = () => ['A', 'A1'].map((name) => ben.map.getTopic(idOf(name))?.parentTopic?.id);
  move(ada, 'B');
  move(ben, 'C');
  // Ada's last step is her paste on B, but A has hung on C since Ben's move. Her undo must neither
  // remove A nor part it from A1.
  ada.opened.stack.undo();
  party.settle();
  expect(parents()).toEqual([idOf('C'), idOf('A')]);
});

test('what one has made in a branch can be undone after somebody else has cut and pasted the branch', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B\n  D'));
  const [ada, ben] = [party.join(), party.join()];
  const { map, topic, stack } = ada.opened;
  createBoundary(map, [topic('A1')]);
  select(map, 'D');
  copySelected(map);
  select(map, 'A');
  paste(map);
  createTopicForUser(map, NewTopicKind.child);
  party.settle();
  select(ben.map, 'A');
  cutSelected(ben.map);
  select(ben.map, 'B');
  paste(ben.map);
  clipboard.object = null;
  party.settle();
  // One undo each for the new child, the pasted copy of D and the boundary, latest first. All
  // three were made before Ben moved the branch.
  for (let i = 0; i < 3; i++) stack.undo();
  party.settle();
  expect(ben.map.topics.map(({ text }) => text.getValue()).sort()).toEqual(['A', 'A1', 'B', 'C', 'D']);
  expect(ben.map.boundaries).toEqual([]);
});

test('of a pasted branch, only the part that somebody else has cut and pasted since stays when the paste is undone', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2\n  B\n  D'));
  const [ada, ben] = [party.join(), party.join()];
  // The line joins the two parts that separate later: the undo removes A2, while A1 stays where
  // Ben has put it.
  createRelationship(ada.map, ada.opened.topic('A1'), ada.opened.topic('A2'));
  party.settle();
  for (const [{ map }, name, onto] of [
    [ada, 'A', 'B'],
    [ben, 'A1', 'D'],
  ] as const) {
    select(map, name);
    cutSelected(map);
    select(map, onto);
    paste(map);
    party.settle();
  }
  clipboard.object = null;
  ada.opened.stack.undo();
  party.settle();
  // A and A2 are gone because Ada's cut still stands after the undo of her paste.
  expect(ben.map.topics.map(({ text }) => text.getValue()).sort()).toEqual(['A1', 'B', 'C', 'D']);
});

test('all see the same map when the paste of a branch is undone in which somebody wrote while it was cut', () => {
  const party = new Party(mapOf('C\n  B'));
  const first = party.join();
  const branch = createSubtopic(first.opened.topic('C'));
  const below = createSubtopic(branch);
  const { id } = createSubtopic(below);
  party.settle();
  const [ada, ben] = [party.join(), party.join()];
  const written = ben.map.getTopic(id);
  // Ben holds the topic while the cut arrives, so that he can still write in it. What has arrived
  // is shown once he lets go.
  ben.inHand = written ?? undefined;
  selectOnly(ada.map, ada.map.getTopic(branch.id));
  cutSelected(ada.map);
  party.settle();
  // If the topic were not found, nothing would be written and the last check would fail for want
  // of "Soup".
  if (written) changeText(written, 'Soup');
  ben.inHand = undefined;
  ben.shared.showArrived();
  party.settle();
  select(ada.map, 'B');
  paste(ada.map);
  clipboard.object = null;
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  // Only the topic with Ben's text outlasts the undo. The two above it stay cut, and this has to
  // hold for the first guest's map, too.
  for (const { map } of party.guests)
    expect(map.topics.map(({ text }) => text.getValue()).sort()).toEqual(['B', 'C', 'Soup']);
});
