import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Guid } from '../../foundation/guid.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { SeededRandom } from '../../history/testing/draw.ts';
import { differences, stateOf } from '../../history/testing/mapState.ts';
import { styledMap } from '../../history/testing/maps.ts';
import type { MapWithHistory } from '../../history/testing/openWithHistory.ts';
import { letTimePass } from '../../history/testing/randomGame.ts';
import { coversOthers } from '../../model/live/clearance/offsetToFreePlace.ts';
import { cutSelected } from '../../model/live/clipboard/copyTree.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { createSubtopic, createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { reparentInPlace } from '../../model/live/commands/reparent.ts';
import { changeTopicImage } from '../../model/live/commands/topicImages.ts';
import { edit } from '../../model/live/edit.ts';
import { changeImagePosition, fontCommands } from '../../model/live/formats/formats.ts';
import { changeMapStyle } from '../../model/live/formats/mapStyle.ts';
import { moveAndRecord } from '../../model/live/placement/moveBranch.ts';
import { passSiblings } from '../../model/live/placement/passSiblings.ts';
import { shiftSelected } from '../../model/live/placement/shiftSelected.ts';
import { sortedByHeight } from '../../model/live/placement/siblingOrder.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { select, typeTopic } from '../../model/live/testing/commands.ts';
import { lettersOf } from '../../model/live/testing/fakePorts.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { ImagePosition } from '../../model/properties/enums.ts';
import { pictureLibraries } from '../../model/properties/library/libraries.ts';
import { MoveType, NewTopicKind } from '../../model/properties/viewEnums.ts';
import { type Guest, Party } from '../testing/party.ts';
import { ASPECT, isPlace, placeAspect, readKey, textOfKey, textOfValue } from '../values.ts';
import { cornerAt, ORIGIN, offsetBetween, readCorner, readOffset, spotAt, textOfOffset } from './offsets.ts';

const RIGHT = { x: 100, y: 20, isLeft: false, isRightEdge: false, reach: 60 };
const LEFT = { x: -100, y: 20, isLeft: true, isRightEdge: true, reach: 60 };
const WIDE = 50;

test.each([
  { name: 'further out', text: '80,-30,60', right: [180, -10], left: [-230, -10] },
  { name: 'above the parent', text: '20,-30', right: [120, -10], left: [-170, -10] },
  { name: 'back towards the centre', text: '-40,0,back', right: [10, 20], left: [-60, 20] },
  { name: 'by the edge that is further out', text: '80,5.5,far,60', right: [130, 25.5], left: [-180, 25.5] },
])('an offset leads to the same place on either side of the map: $name', ({ text, right, left }) => {
  const offset = readOffset(text) ?? expect.fail('cannot be read');
  for (const [parent, [x, y]] of [[RIGHT, right] as const, [LEFT, left] as const]) {
    const spot = spotAt(parent, offset);
    const corner = cornerAt(spot, WIDE);
    expect([corner.x, corner.y]).toEqual([x, y]);
    expect(textOfOffset(offsetBetween(parent, spot))).toBe(text);
    // The same offset on a page where the parent is wider.
    const further = spotAt({ ...parent, reach: 90 }, offset).x - spot.x;
    expect(Math.abs(further)).toBe(text.endsWith('60') ? 30 : 0);
  }
});

test('a text that cannot be read gives no place', () => {
  for (const text of [undefined, '', 'out,down', '12', 'NaN,3']) expect(readOffset(text)).toBeUndefined();
  expect([readCorner('4,5'), readCorner('-90,5,-40'), readCorner('x')]).toEqual([
    { x: 4, y: 5, isLeft: false, isRightEdge: false },
    { x: -40, y: 5, isLeft: true, isRightEdge: true },
    undefined,
  ]);
  expect(spotAt(ORIGIN, offsetBetween(ORIGIN, LEFT), LEFT.reach)).toEqual(LEFT);
});

const PICTURE = Guid.from(pictureLibraries().ovglobal_ImagesLibrary.images[0]?.guid ?? '');
const OUTLINE = 'C\n  A\n    A1\n      A11\n  B\n    B1';

/** A topic's distance from its parent, or its place on the map if it has none. */
function wayOf({ topic }: MapWithHistory, name: string): Point {
  const { box, parentTopic } = topic(name);
  return box.center.minus(parentTopic?.box.center ?? new Point());
}

const move = ({ opened: { map } }: Guest, name: string, way: Point) => {
  select(map, name);
  shiftSelected(map, way);
};

/** What Ada and Ben do while their connections are broken, and where topics have to stand afterwards. */
test.each([
  {
    name: 'moved',
    ada: (ada: Guest) => move(ada, 'A', new Point(50, 300)),
    ben: (ben: Guest) => move(ben, 'A1', new Point(0, 40)),
    expected: (before: Point) => before.plus(new Point(0, 40)),
  },
  {
    name: 'moved to the other side',
    ada: (ada: Guest) => move(ada, 'A', new Point(-2 * ada.opened.topic('A').box.center.x, 0)),
    ben: (ben: Guest) => move(ben, 'A1', new Point(30, 40)),
    expected: ({ x, y }: Point) => new Point(-x - 30, y + 40),
  },
  {
    name: 'deleted',
    ada({ opened: { map } }: Guest) {
      select(map, 'A');
      deleteSelected(map);
    },
    ben: (ben: Guest) => reparentInPlace(ben.opened.topic('B1'), ben.opened.topic('A1')),
    topic: 'B1',
  },
  {
    name: 'hung on a topic of its own branch',
    ada: ({ opened: { topic } }: Guest) => reparentInPlace(topic('A'), topic('B1')),
    ben: ({ opened: { topic } }: Guest) => reparentInPlace(topic('B'), topic('A1')),
  },
])('everybody sees a topic at the same place when its parent is $name', ({ ada, ben, expected, topic }) => {
  const party = new Party(mapOf(OUTLINE));
  const [one, other] = [party.join(), party.join()];
  const before = wayOf(one.opened, 'A1');
  for (const guest of party.guests) guest.breakLine();
  ada(one);
  ben(other);
  party.settle();
  const late = party.join();
  for (const name of topic ? [topic] : ['A', 'A1', 'A11', 'B', 'B1']) {
    const places = party.guests.map(({ opened }) => String(opened.topic(name).box.center));
    expect(new Set(places).size, `${name}: ${places.join(' ')}`).toBe(1);
  }
  if (expected) expect(wayOf(late.opened, 'A1').distanceTo(expected(before))).toBeLessThan(1);
});

test('everybody sees a topic at the same place when the deleted topics above it hung on each other in a circle', () => {
  const party = new Party(mapOf('C\n  X\n    A\n    B'));
  const [ada, ben] = [party.join(), party.join()];
  const below = (name: string) => typeTopic(ada.opened.topic(name), `${name}1`);
  const [a1, b1] = [below('A'), below('B')];
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  const { id } = typeTopic(ben.opened.topic('A'), 'A2');
  move(ben, 'X', new Point(0, 300));
  reparentInPlace(ben.opened.topic('B'), defined(ben.map.getTopic(a1.id)));
  reparentInPlace(ada.opened.topic('A'), b1);
  select(ada.map, 'X');
  deleteSelected(ada.map);
  party.settle();
  party.join();
  const places = party.guests.map(({ map }) => String(map.getTopic(id)?.box.position));
  expect(new Set(places).size, places.join(' ')).toBe(1);
});

test.each([
  { line: 'boundary', when: 'while apart' },
  { line: 'relationship', when: 'while apart' },
  { line: 'boundary', when: 'during the drag' },
  { line: 'boundary', when: 'while apart, and has left since' },
])(
  'the callout that somebody adds to a $line goes along when somebody else moves the branch: $when',
  ({ line, when }) => {
    const party = new Party(mapOf('C\n  Day\n  People\n    Ann\n    Bob'));
    const [dan, cleo] = [party.join(), party.join()];
    move(dan, 'People', new Point(-2 * dan.opened.topic('People').box.center.x, 0));
    party.settle();
    if (when === 'during the drag') dan.isDragging = true;
    else for (const guest of party.guests) guest.breakLine();
    const [ann, bob] = ['Ann', 'Bob'].map(cleo.opened.topic);
    const made =
      line === 'boundary' ? createBoundary(cleo.map, [defined(ann)]) : createRelationship(cleo.map, ann, bob);
    const { id } = typeTopic(defined(made), 'note', NewTopicKind.callout);
    for (const guest of when === 'while apart' ? [] : [cleo]) party.room.apply(guest.comeBack());
    if (when === 'during the drag') dan.comeBack();
    if (when.includes('left')) party.guests.pop();
    const way = () =>
      party.guests.map(({ map, opened }) =>
        defined(map.getTopic(id)).box.center.distanceTo(opened.topic('Ann').box.center),
      );
    reparentInPlace(dan.opened.topic('People'), dan.opened.topic('Day'));
    party.settle();
    expect(Math.max(...way())).toBeLessThan(120);
    dan.opened.stack.undo();
    party.settle();
    expect(Math.max(...way())).toBeLessThan(120);
  },
);

test('the subtopic of a callout covers nothing when the callout follows a relationship that somebody else has moved', () => {
  const party = new Party(mapOf('C\n  People\n    Ann\n    Bob\nRoom'));
  const [dan, cleo] = [party.join(), party.join()];
  for (const guest of party.guests) guest.breakLine();
  const ann = cleo.opened.topic('Ann');
  const line = defined(createRelationship(cleo.map, ann, cleo.opened.topic('Bob')));
  const callout = typeTopic(line, 'note', NewTopicKind.callout);
  const subtopic = typeTopic(callout, 'more');
  const way = new Point(0, 900);
  move(dan, 'Room', subtopic.box.center.plus(way).minus(dan.opened.topic('Room').box.center));
  move(dan, 'People', way);
  party.settle();
  expect(callout.box.center.distanceTo(ann.box.center)).toBeLessThan(300);
  expect(coversOthers(callout)).toBe(false);
});

test('the callout of a boundary stays when a picture there loads, and on pages where it has not loaded yet', async () => {
  const party = new Party(mapOf('C\n  Ann'));
  const { map, opened, shared } = party.join();
  select(map, 'Ann');
  changeImagePosition(map, ImagePosition.imageLeft);
  changeTopicImage(map, PICTURE);
  const callout = typeTopic(
    defined(createBoundary(map, [opened.topic('Ann')])),
    'note',
    NewTopicKind.callout,
  );
  selectOnly(map, callout);
  shiftSelected(map, new Point(-300, -200));
  const { position } = callout.box;
  await opened.pictures.arrive();
  shared.prepareToStore();
  expect(callout.box.position).toEqual(position);
  shiftSelected(map, new Point(600, 400));
  party.settle();
  party.guests.pop();
  expect(party.join().map.getTopic(callout.id)?.box.position).toEqual(callout.box.position);
});

test('a topic whose new parent was deleted floats beside the last place of that parent', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  for (const guest of party.guests) guest.breakLine();
  reparentInPlace(ben.opened.topic('B1'), ben.opened.topic('A1'));
  const way = ben.opened.topic('B1').box.position.minus(ben.opened.topic('A1').box.position);
  move(ada, 'A1', new Point(50, 200));
  const place = ada.opened.topic('A1').box.position.plus(way);
  select(ada.opened.map, 'A1');
  deleteSelected(ada.opened.map);
  party.settle();
  move(ada, 'A', new Point(50, -300));
  party.settle();
  for (const { opened } of [...party.guests, party.join()])
    expect(opened.topic('B1').box.position.distanceTo(place)).toBeLessThan(1);
});

test('of two topics that were hung on each other, one floats where it was put', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  for (const guest of party.guests) guest.breakLine();
  reparentInPlace(ada.opened.topic('A'), ada.opened.topic('B1'));
  reparentInPlace(ben.opened.topic('B'), ben.opened.topic('A1'));
  const place = ben.opened.topic('B').box.position;
  party.settle();
  expect(ben.opened.topic('B').parent).toBeNull();
  for (const { opened } of [...party.guests, party.join()])
    expect(opened.topic('B').box.position.distanceTo(place)).toBeLessThan(1);
});

test('main topics that two people type at the same time go to both sides, in the order of typing', () => {
  const party = new Party(mapOf('C'));
  const writers = [party.join(), party.join()].map(({ map }) => ({ map, typed: [] as Guid[] }));
  for (const { map } of writers) select(map, 'C');
  const draw = new SeededRandom(0);
  for (let i = 0; i < 10; i++)
    for (const { map, typed } of writers) {
      const topic = defined(createTopicForUser(map, NewTopicKind.sibling));
      select(map, topic);
      typed.push(topic.id);
      for (let k = 0; k < 3; k++) for (const guest of party.guests) party.handOn(guest.deliver(draw), guest);
      changeText(topic, `idea ${i}`);
    }
  party.settle();
  for (const direction of [-1, 1]) {
    const sides = writers.map(({ map, typed }) =>
      map.getTopics(typed).filter(({ box }) => Math.sign(box.center.x) === direction),
    );
    expect(sides.flat().length).toBeGreaterThanOrEqual(7);
    for (const side of sides) expect(sortedByHeight(side)).toEqual(side);
  }
});

test('each undo returns a topic to its former place', () => {
  const party = new Party(mapOf(`${OUTLINE}\nF`));
  const [ada, ben] = [party.join(), party.join()];
  const { stack, topic } = ada.opened;
  const hang = (name: string) => reparentInPlace(topic('F'), topic(name));
  const places = ['A', 'B', 'A'].map((name, step) => {
    const before = topic('F').box.position;
    hang(name);
    move(ada, 'F', new Point(0, 100 * step));
    return before;
  });
  for (const place of places.reverse()) {
    stack.undo();
    stack.undo();
    party.settle();
    for (const { opened } of [ada, ben])
      expect(opened.topic('F').box.position.distanceTo(place)).toBeLessThan(1);
  }
});

test('a redo leaves a topic where somebody else has hung it since', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  const hang = ({ opened: { topic } }: Guest) => reparentInPlace(topic('B'), topic('A1'));
  hang(ada);
  ada.opened.stack.undo();
  party.settle();
  hang(ben);
  move(ben, 'B', new Point(50, 200));
  party.settle();
  const place = ben.opened.topic('B').box.position;
  ada.opened.stack.redo();
  party.settle();
  expect([ada, ben].map(({ opened }) => opened.topic('B').box.position)).toEqual([place, place]);
});

test('moving a branch sends only one place', () => {
  const party = new Party(mapOf(OUTLINE));
  const ada = party.join();
  move(ada, 'A', new Point(20, 200));
  const { id } = ada.opened.topic('A');
  const parent = ada.opened.topic('C').id;
  const places = [...ada.unsent.keys()].filter((key) => isPlace(readKey(key) ?? { aspect: '' }));
  expect(places).toEqual([textOfKey({ id, aspect: placeAspect(parent) })]);
});

test('moves of less than a unit add up, for everybody', () => {
  const party = new Party(mapOf(OUTLINE));
  const people = [party.join(), party.join()];
  const [ada] = people;
  const heights = () => people.map(({ opened }) => wayOf(opened, 'A1').y);
  const before = heights();
  for (let step = 0; step < 4; step++) {
    if (ada) move(ada, 'A1', new Point(0, 0.75));
    party.settle();
  }
  expect(heights()).toEqual(before.map((height) => height + 3));
});

test('a branch that is pasted where its topics get other sizes looks the same for everybody', () => {
  const party = new Party(styledMap(0));
  const [ada, ben] = [party.join(), party.join()];
  const { map, topic } = ben.opened;
  const branch = createSubtopic(topic('C'));
  createSubtopic(branch);
  select(map, branch);
  cutSelected(map);
  select(map, topic('B'));
  paste(map);
  party.settle();
  expect(differences(stateOf(ada.opened.map), stateOf(map))).toEqual([]);
});

test('a topic on the left has the same place on a page that has not loaded its picture yet', async () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  move(ada, 'A', new Point(-2 * ada.opened.topic('A').box.center.x, 0));
  select(ada.opened.map, 'A');
  changeTopicImage(ada.opened.map, PICTURE);
  await ada.opened.pictures.arrive();
  party.settle();
  const [mine, theirs] = [ada, ben].map(({ opened }) => opened.topic('A').box);
  expect(theirs?.position).toEqual(mine?.position);
  await ben.opened.pictures.arrive();
  expect(theirs?.rect).toEqual(mine?.rect);
});

test('undo returns a subtopic above its parent to its exact place, also after others have changed the font of both', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2'));
  const [ada, ben] = [party.join(), party.join()];
  const { map, stack } = ben.opened;
  const places = () => map.topics.map(({ box }) => String(box.position));
  move(ben, 'A1', new Point(-200, -160));
  party.settle();
  select(ada.map, 'A', 'A1');
  fontCommands.changeFontItalic(ada.map, true);
  party.settle();
  const before = places();
  move(ben, 'A1', new Point(0, -100));
  stack.undo();
  party.settle();
  expect(places()).toEqual(before);
});

test('undo returns a topic to where it was dropped, also on top of another one', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const ada = party.join();
  select(ada.map, 'A', 'B');
  fontCommands.changeFontItalic(ada.map, true);
  party.settle();
  const ben = party.join();
  move(ben, 'A', new Point(0, 50));
  const before = wayOf(ben.opened, 'A');
  move(ben, 'A', new Point(0, 200));
  ben.opened.stack.undo();
  expect(wayOf(ben.opened, 'A')).toEqual(before);
});

test.each([
  ['comes back', 0],
  ['stays where it was dragged since', 150],
])('a subtopic that went aside for a long text %s when somebody else shortens it', (_, down) => {
  const party = new Party(mapOf('C\n  A\nF\n  F1'));
  const [ada, ben] = [party.join(), party.join()];
  for (const [name, x] of [
    ['C', -300],
    ['A', 400],
    ['F', 200],
    ['F1', 300],
  ] as const)
    move(ada, name, new Point(x, 0).minus(ada.opened.topic(name).box.center));
  party.settle();
  const { id, box } = ada.opened.topic('F1');
  const before = String(box.position);
  // Both steps reach the other page together.
  ada.breakLine();
  changeText(ada.opened.topic(id), 'a text that needs far more room than there is beside it');
  expect(String(box.position)).not.toBe(before);
  select(ada.opened.map, ada.opened.topic(id));
  if (down) shiftSelected(ada.opened.map, new Point(0, down));
  const expected = down ? String(box.position) : before;
  party.settle();
  changeText(ben.opened.topic(id), 'F1');
  party.settle();
  for (const { opened } of party.guests) expect(String(opened.topic(id).box.position)).toBe(expected);
  if (down) return;
  // The text of Ben stays, so there is nothing to take back.
  ada.opened.stack.undo();
  party.settle();
  for (const { opened } of party.guests) expect(String(opened.topic(id).box.position)).toBe(expected);
});

test.each(['a floating tree', 'the callout of a relationship', 'the callout of a boundary'])(
  '%s that went aside for a long text comes back when somebody else shortens it',
  (what) => {
    const party = new Party(mapOf('C\n  A\n  B\n  D\nF\n  F1'));
    const [ada, ben] = [party.join(), party.join()];
    const { map, topic } = ada.opened;
    const line = what.includes('relationship') ? createRelationship(map, topic('A'), topic('D')) : null;
    const parent = what.includes('boundary') ? createBoundary(map, [topic('D')]) : line;
    select(map, parent ?? topic('F'));
    const loose = (parent && createTopicForUser(map, NewTopicKind.callout)) ?? topic('F');
    const { right, top } = topic('B').box.rect;
    move(ada, loose.id, new Point(right + 30, top).minus(loose.box.position));
    party.settle();
    const places = () => party.guests.map(({ opened }) => String(opened.topic(loose.id).box.position));
    const before = places();
    changeText(topic('B'), 'a long text that needs far more room than there is beside it');
    party.settle();
    expect(places()).not.toEqual(before);
    changeText(ben.opened.topic('B'), 'B');
    party.settle();
    expect(places()).toEqual(before);
  },
);

test('an idea that has made room for the lines of a branch stays there when somebody else deletes another one', () => {
  const party = new Party(mapOf('C\nA\nRemark\nF'));
  const [ada, ben] = [party.join(), party.join()];
  const places = () => party.guests.map(({ opened }) => String(opened.topic('Remark').box.position));
  const before = places();
  for (const text of ['A1', 'A2', 'A3', 'A4']) typeTopic(ada.opened.topic('A'), text);
  party.settle();
  const aside = places();
  expect(aside).not.toEqual(before);
  select(ben.opened.map, 'F');
  deleteSelected(ben.opened.map);
  party.settle();
  expect(places()).toEqual(aside);
});

test('topics that make room for a long text return when it is short again, though places are rounded to be sent', () => {
  const ada = new Party(mapOf('C\n  A\n  B\n  D\nF\n  F1')).join();
  const { map, topic } = ada.opened;
  select(map, defined(createRelationship(map, topic('A'), topic('D'))));
  const remark = defined(createTopicForUser(map, NewTopicKind.callout));
  const { right, top } = topic('B').box.rect;
  for (const [i, { id, box }] of [remark, topic('F')].entries())
    move(ada, id, new Point(right + 30.3, top + i * 60.3).minus(box.position));
  const places = () => map.topics.map(({ box: { position } }) => [position.x, position.y].map(Math.round));
  const before = places();
  changeText(topic('B'), 'a text that needs\nfar more room\nthan there is beside it and below it');
  expect(places()).not.toEqual(before);
  changeText(topic('B'), 'B');
  expect(places()).toEqual(before);
});

test('subtopics have the same distance from a long text on a page with wider letters, whoever adds some', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  Object.assign(ben.opened.map.ports, { measurer: lettersOf(10) });
  const add = ({ opened }: Guest, parent: Guid, text: string) => {
    const { id } = typeTopic(opened.topic(parent), text);
    party.settle();
    return id;
  };
  // The fourth topic is placed on the left.
  const parents = [1, 2, 3, 4].map((row) => add(ada, ada.opened.topic('C').id, `A long text in row ${row}`));
  const gaps = () =>
    party.guests.map(({ opened: { map } }) =>
      map.getTopics(parents).map(({ box: { rect }, children }) =>
        children.map(
          ({
            box: {
              rect: { left, right },
            },
          }) => Math.round(right < rect.left ? rect.left - right : left - rect.right),
        ),
      ),
    );
  for (const parent of parents) for (const text of ['a', 'longer']) add(ada, parent, text);
  const [typed = []] = gaps();
  for (const parent of parents) add(ben, parent, 'by Ben');
  const expected = typed.map(([gap]) => [gap, gap, gap]);
  expect(gaps()).toEqual([expected, expected]);
});

test('a subtopic with a picture is in line with its siblings, also on a page with wider letters', async () => {
  const party = new Party(mapOf('C\n  A\n    Beside it\n    A2'));
  const [ada, ben] = [party.join(), party.join()];
  Object.assign(ben.opened.map.ports, { measurer: lettersOf(12) });
  move(ada, 'A', new Point(-2 * ada.opened.topic('A').box.center.x, 0));
  select(ada.opened.map, 'Beside it');
  changeImagePosition(ada.opened.map, ImagePosition.imageLeft);
  changeTopicImage(ada.opened.map, PICTURE);
  party.settle();
  for (const { opened } of [ada, ben]) {
    await opened.pictures.arrive();
    const [withPicture, without] = ['Beside it', 'A2'].map((name) => opened.topic(name).box.rect);
    expect(withPicture?.width).toBeGreaterThan(without?.width ?? 0);
    expect(withPicture?.right).toBe(without?.right);
  }
});

test('a topic with a picture that others have moved to the other side has the same place where the picture loads later', async () => {
  const party = new Party(mapOf(OUTLINE));
  const ada = party.join();
  select(ada.opened.map, 'A1');
  changeTopicImage(ada.opened.map, PICTURE);
  await ada.opened.pictures.arrive();
  move(ada, 'A', new Point(-2 * ada.opened.topic('A').box.center.x, 0));
  party.settle();
  const late = party.join();
  await late.opened.pictures.arrive();
  const [here, there] = [ada, late].map(({ opened }) => opened.topic('A1').box.position);
  expect(there?.distanceTo(here ?? new Point())).toBeLessThan(1);
});

test('subtopics on both sides of a topic have the same order on a page that has not loaded its picture yet', async () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2'));
  const ada = party.join();
  const { map, topic, pictures } = ada.opened;
  const without = topic('A').box.center.x;
  select(map, 'A');
  changeTopicImage(map, PICTURE);
  await pictures.arrive();
  const between = (without + topic('A').box.center.x) / 2;
  move(ada, 'A2', new Point(between - topic('A2').box.center.x, 0));
  move(ada, 'A1', new Point(0, 300));
  party.settle();
  const lists = [ada, party.join()].map(({ opened }) =>
    opened.topic('A').children.map(({ text }) => text.getValue()),
  );
  expect(lists).toEqual([
    ['A1', 'A2'],
    ['A1', 'A2'],
  ]);
});

test('a room that an earlier version has written opens with the same places', () => {
  const party = new Party(mapOf(OUTLINE));
  const { topic } = openTestMap(mapOf(OUTLINE));
  const corners = { A: '200,300', A1: '320,310', B: '-400,50,-330' };
  party.room.write(
    new Map(
      Object.entries(corners).map(([name, text]) => [
        textOfKey({ id: topic(name).id, aspect: ASPECT.placeOnMap }),
        textOfValue({ time: 5, page: 'earlier', kind: 195, text }),
      ]),
    ),
  );
  const ada = party.join();
  const boxOf = (name: string) => ada.opened.topic(name).box;
  expect([boxOf('A'), boxOf('A1')].map(({ position }) => String(position))).toEqual([corners.A, corners.A1]);
  expect(boxOf('B').rect.right).toBeCloseTo(-330, 1);
  // From now on the topic moves along with its parent.
  move(ada, 'A', new Point(0, 100));
  party.settle();
  expect(party.join().opened.topic('A1').box.position).toEqual(new Point(320, 410));
});

test('a topic that a page of an earlier version has moved takes its branch along for everybody', () => {
  const party = new Party(mapOf(OUTLINE));
  const { topic } = openTestMap(mapOf(OUTLINE));
  const placeOf = (name: string, text: string, time: number) =>
    [
      textOfKey({ id: topic(name).id, aspect: ASPECT.placeOnMap }),
      textOfValue({ time, page: 'earlier', kind: 195, text }),
    ] as const;
  party.room.write(new Map([placeOf('A1', '420,110', 5)]));
  const [ada, ben] = [party.join(), party.join()];
  const way = wayOf(ada.opened, 'A1');
  const [key, text] = placeOf('A', '200,300', 6);
  ben.takeUp(new Map([[key, { text }]]));
  party.settle();
  for (const { opened } of [...party.guests, party.join()]) {
    expect(String(opened.topic('A').box.position)).toBe('200,300');
    expect(wayOf(opened, 'A1').distanceTo(way)).toBeLessThan(1);
  }
});

test('a new map style and its undo put topics where others will see them, without a correction afterwards', () => {
  const party = new Party(mapOf(`${OUTLINE}\n    B2\n  D\n    D1\n      D2`));
  const { map, stack } = party.join().opened;
  const corrected: unknown[] = [];
  map.journal.onChange(({ cause, boxes }) => cause === 'sync' && corrected.push(...boxes.values()));
  for (let style = 1; style < 28; style++) {
    changeMapStyle(map, style);
    stack.undo();
  }
  expect(corrected.map(String)).toEqual([]);
});

test('a topic that is moved alone leaves its subtopics in their places for everybody', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  const { map, topic } = ada.opened;
  const places = () => party.guests.map(({ opened }) => String(opened.topic('A1').box.position));
  const before = places();
  edit(map, EditKind.method_Switch_Topic_Position, (step) =>
    moveAndRecord(step, topic('A'), new Point(0, 90), MoveType.topicOnly),
  );
  party.settle();
  expect(places()).toEqual(before);
  expect(ben.opened.topic('A').box.position).toEqual(topic('A').box.position);
});

test('topics with the same picture have the same places on a page that opens the map later', async () => {
  const party = new Party(mapOf('C\n  A\n    B\n      D\n        E'));
  const ada = party.join();
  for (const name of ['D', 'A']) {
    select(ada.map, name);
    changeTopicImage(ada.map, PICTURE);
    await letTimePass(ada.opened, 1000);
    party.settle();
  }
  const late = party.join();
  await letTimePass(late.opened, 1000);
  const [there, here] = [late, ada].map(({ map }) => map.topics.map(({ box }) => String(box.position)));
  expect(there).toEqual(here);
});

test.each([0, 1])(
  'subtopics keep the order that somebody gives them while somebody else adds to one of them: the places of %i hold',
  (winner) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(winner ? ada : ben);
    const team = typeTopic(ada.opened.topic('C'), 'Team');
    const [, helpers] = ['Rooms', 'Helpers', 'Budget'].map((text) => typeTopic(team, text));
    for (const text of ['Sofia', 'Jonas', 'Lucie']) typeTopic(defined(helpers), text);
    party.settle();
    for (const guest of party.guests) guest.breakLine();
    select(ada.map, defined(helpers));
    passSiblings(ada.map, 'down');
    for (const text of ['Ines', 'Pavel']) typeTopic(defined(ben.map.getTopic(defined(helpers).id)), text);
    party.settle();
    const order = sortedByHeight(team.children).map(({ text }) => text.getValue());
    expect(order).toEqual(['Rooms', 'Budget', 'Helpers']);
  },
);

test.each([0, 1])(
  'no other topic leaves its place among its siblings when two people move some of them at once: the places of %i hold',
  (winner) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(winner ? ada : ben);
    const parent = typeTopic(ada.opened.topic('C'), 'P');
    const topics = [...'1234567'].map((text) => typeTopic(parent, text));
    party.settle();
    for (const guest of party.guests) guest.breakLine();
    const pass = ({ map }: Guest, index: number, direction: 'up' | 'down', times: number) => {
      select(map, defined(map.getTopic(defined(topics[index]).id)));
      for (let i = 0; i < times; i++) passSiblings(map, direction);
    };
    pass(ada, 1, 'down', 4);
    pass(ben, 5, 'up', 3);
    party.settle();
    const order = sortedByHeight(parent.children).map(({ text }) => text.getValue());
    expect(order.join('').replace(/[26]/g, '')).toBe('13457');
  },
);
