import { describe, expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Guid } from '../../foundation/guid.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { SeededRandom } from '../../history/testing/draw.ts';
import { differences, stateOf } from '../../history/testing/mapState.ts';
import { styledMap } from '../../history/testing/maps.ts';
import { SPACING } from '../../model/live/clearance/column.ts';
import { cutSelected } from '../../model/live/clipboard/copyTree.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createBoundary } from '../../model/live/commands/createLines.ts';
import {
  createFloatingTopic,
  createSubtopic,
  createTopicForUser,
} from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { toggleFolded } from '../../model/live/commands/fold.ts';
import { reparentInPlace } from '../../model/live/commands/reparent.ts';
import { changeTopicImage } from '../../model/live/commands/topicImages.ts';
import { edit, group } from '../../model/live/edit.ts';
import { changeMapStyle } from '../../model/live/formats/mapStyle.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { ImageResource } from '../../model/live/pictures/resources.ts';
import { moveAndRecord } from '../../model/live/placement/moveBranch.ts';
import { settleMoved } from '../../model/live/placement/settleMoved.ts';
import { shiftSelected } from '../../model/live/placement/shiftSelected.ts';
import { sortedByHeight } from '../../model/live/placement/siblingOrder.ts';
import { itemOf, select, typeTopic } from '../../model/live/testing/commands.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { coveredTopics, enclosedTexts } from '../../model/live/testing/tidiness.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { MoveType, NewTopicKind } from '../../model/properties/viewEnums.ts';
import { type Guest, Party } from '../testing/party.ts';
import { idsText } from '../values.ts';
import { centeredBeside, gapIn } from './columns.ts';
import { separateTopics } from './separateTopics.ts';

const LONG = ', with the cherry trees and a view over the whole valley as far as the lake';

/** Adds a main topic, as the Tab key does. */
const add = ({ opened }: Guest, text: string): Topic => typeTopic(opened.topic('C'), text);

/** Adds a subtopic, as the Tab key does. The first one gets the distance that wider texts of a real page give it. */
function addBelow({ opened: { map } }: Guest, { id }: Topic, text: string): void {
  const parent = defined(map.getTopic(id));
  select(map, parent);
  const topic = defined(createTopicForUser(map, NewTopicKind.child));
  const { right, top } = parent.box.rect;
  if (parent.children.length === 1) topic.box.setPosition(new Point(right + 36, top));
  changeText(topic, text);
}

/** Adds three main topics with four subtopics each. Returns the first two. */
function addBranches(guest: Guest): readonly [Topic, Topic] {
  const [route, packing, budget] = [add(guest, 'Route'), add(guest, 'Packing'), add(guest, 'Budget')];
  for (const topic of [route, packing, budget]) for (let i = 0; i < 4; i++) createSubtopic(topic);
  return [route, packing];
}

/** Drags a topic: it moves first, and the step begins when it is dropped. */
function drag(topic: Topic, place: Point): void {
  const before = topic.box.center;
  topic.box.setPosition(place);
  edit(topic.map, EditKind.method_Switch_Topic_Position, (step) =>
    step.addMethod(topic, [before, String(MoveType.topicOnly), topic.box.center]),
  );
}

/** Two people on one map, whose connections have just broken. */
function partTwo() {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  for (const guest of party.guests) guest.breakLine();
  return { party, ada, ben };
}

function expectTidy({ guests }: Party, count: number): void {
  const [first, ...others] = guests.map(({ opened }) => opened);
  for (const opened of guests.map((guest) => guest.opened)) {
    expect(opened.map.topics).toHaveLength(count);
    expect(coveredTopics(opened.map)).toEqual([]);
  }
  for (const { map } of others) if (first) expect(differences(stateOf(first.map), stateOf(map))).toEqual([]);
}

test('topics that two people add offline don’t cover each other, also after undo and redo', () => {
  const { party, ada, ben } = partTwo();
  for (const text of ['Monday', 'Tuesday', 'Wednesday']) add(ada, text);
  for (const text of ['Bread', 'a much longer text than that of Ada']) add(ben, text);
  party.settle();
  expectTidy(party, 6);
  for (let i = 0; i < 4; i++) ada.opened.stack.undo();
  party.settle();
  expectTidy(party, 4);
  for (let i = 0; i < 4; i++) ada.opened.stack.redo();
  party.settle();
  expectTidy(party, 6);
  // Making room has added no step to the history.
  for (let i = 0; i < 4; i++) ben.opened.stack.undo();
  expect(ben.opened.stack.undoState.canUndo).toBe(false);
});

test('the first page that comes back moves apart what two closed pages have put on each other', () => {
  const { party, ada, ben } = partTwo();
  for (const guest of [ada, ben]) {
    add(guest, 'Monday');
    party.room.apply(guest.document.since());
  }
  party.guests.length = 0;
  party.join().takeUp(ada.unsent);
  expectTidy(party, 3);
});

test('subtopics that others add while somebody tries map styles are in line with their siblings after undo', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const topic = add(ada, 'Route');
  addBelow(ada, topic, 'old');
  party.settle();
  for (const style of [9, 16]) {
    changeMapStyle(ada.opened.map, style);
    party.settle();
    addBelow(ben, topic, 'new');
    party.settle();
  }
  for (let i = 0; i < 2; i++) ada.opened.stack.undo();
  party.settle();
  expectTidy(party, 5);
  const edges = topic.children.map(({ box }) => box.rect.left);
  expect(Math.max(...edges) - Math.min(...edges)).toBeLessThan(1);
});

test('subtopics stand in one column beside a text that grows while others add some, also after undo', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const topic = add(ada, 'Route');
  for (const text of ['one', 'two', 'three']) addBelow(ada, topic, text);
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  changeText(
    topic,
    'The long way along the coast with all its bays and harbours, and back over the mountains',
  );
  // Its neighbour needs so much room that the whole branch goes up.
  const next = add(ben, 'Packing');
  for (let i = 0; i < 5; i++) changeText(createSubtopic(next), 'Boots');
  addBelow(ben, topic, 'four');
  party.settle();
  expectTidy(party, 12);
  const expectColumn = () => {
    const gaps = topic.children.map(({ box }) => box.rect.left - topic.box.rect.right);
    expect(Math.min(...gaps)).toBeGreaterThan(0);
    expect(Math.max(...gaps)).toBeLessThan(80);
    expect(Math.max(...gaps) - Math.min(...gaps)).toBeLessThan(2);
  };
  expectColumn();
  ada.opened.stack.undo();
  party.settle();
  expectTidy(party, 12);
  expectColumn();
});

test.each([true, false])(
  'subtopics stay beside a text that grows while somebody writes below them; the places of Ada hold: %s',
  (isAda) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(isAda ? ada : ben);
    const topic = createSubtopic(add(ada, 'Guests'));
    const below = [createSubtopic(topic), createSubtopic(topic)];
    for (const each of [topic, ...below]) changeText(each, 'Family');
    party.settle();
    for (const guest of party.guests) {
      guest.breakLine();
      // Measures all texts, as drawing the map does.
      coveredTopics(guest.map);
    }
    changeText(ben.opened.topic(topic.id), 'Family and friends of all');
    for (const each of below) for (let i = 0; i < 3; i++) createSubtopic(each);
    party.settle();
    expectTidy(party, 11);
    for (const { box } of below) expect(box.rect.left).toBeGreaterThan(topic.box.rect.right);
  },
);

test('topics that make room for a pasted branch return by the same distance after undo, also when others have written there', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const { map, stack } = ada.opened;
  const [route, packing, budget] = [add(ada, 'Route'), add(ada, 'Packing'), add(ada, 'Budget')];
  for (let i = 0; i < 4; i++) changeText(createSubtopic(route), `Bus${LONG}`);
  for (const text of ['Boots', 'Bags']) changeText(createSubtopic(packing), text);
  const gap = () => budget.box.center.y - route.box.center.y;
  select(map, packing);
  cutSelected(map);
  const before = gap();
  select(map, budget);
  paste(map);
  party.settle();
  expectTidy(party, 10);
  const pasted = gap();
  for (const { id } of route.children.slice(0, 2)) {
    changeText(ben.opened.topic(id), `Bus${LONG}${LONG}`);
    party.settle();
  }
  const written = gap();
  expect(written).toBeGreaterThan(pasted);
  stack.undo();
  party.settle();
  expect(written - gap()).toBeCloseTo(pasted - before, 0);
});

test('a topic that comes back for a new text covers nothing, although others have closed the gap', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  party.letWin(cara);
  const main = ['Route', 'Packing', 'Budget'].map((text) => add(ada, text));
  const below = main.map((parent) =>
    ['one', 'two', 'three', 'four'].map((text) => {
      const topic = createSubtopic(parent);
      changeText(topic, text);
      return topic.id;
    }),
  );
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  const [packing, boots] = [main[1]?.id ?? '', below[1]?.[1] ?? ''];
  const remove = ({ opened: { map } }: Guest, id: string) => {
    select(map, itemOf(map, id));
    deleteSelected(map);
  };
  remove(ada, packing);
  remove(cara, boots);
  changeText(itemOf(ben.opened.map, boots) as Topic, 'Boots by Ben');
  for (const guest of [ben, ada]) guest.comeBack();
  party.settle();
  expectTidy(party, 12);
});

const EVEN = [-2, -1, 0, 1, 2].map((row) => row * SPACING.sub);

test.each([
  { isTyping: false, more: '', heights: EVEN },
  { isTyping: true, more: '', heights: EVEN },
  { isTyping: true, more: LONG, heights: [-150, -89, -9, 70, 150] },
])(
  'subtopics that two people add at the same time stay in order, and level with their topic: %o',
  ({ isTyping, more, heights }) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(ada);
    const parent = add(ada, 'Route');
    party.settle();
    const addBelow = ({ opened: { map } }: Guest) => {
      select(map, itemOf(map, parent.id));
      return defined(createTopicForUser(map, NewTopicKind.child));
    };
    changeText(addBelow(ada), 'old');
    party.settle();
    for (const round of ['first', 'second']) {
      for (const guest of party.guests) guest.breakLine();
      const added = [ada, ben].map((guest) => ({ guest, topic: addBelow(guest) }));
      for (const { guest, topic } of added) guest.inHand = isTyping ? topic : undefined;
      if (isTyping) party.settle();
      for (const { guest, topic } of added) {
        changeText(topic, `${round} by ${guest.name}${more}`);
        guest.inHand = undefined;
      }
      party.settle();
    }
    const heightOf = ({ box }: Topic) => Math.round(box.center.y - parent.box.center.y) || 0;
    expect(parent.children.map(heightOf)).toEqual(heights);
  },
);

test.each([true, false])(
  'a subtopic that is added offline stands in its column when others have moved the branch to another level; the places of Ada hold: %s',
  (isAda) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(isAda ? ada : ben);
    // Main topics are much wider there than others.
    changeMapStyle(ada.opened.map, 27);
    const [route, packing, budget] = [add(ada, 'Route'), add(ada, 'Packing'), add(ada, 'Budget')];
    const below = [route, route, packing].map((parent) => createSubtopic(parent));
    party.settle();
    for (const guest of party.guests) guest.breakLine();
    reparentInPlace(itemOf(ben.opened.map, route.id) as Topic, ben.opened.topic(budget.id));
    changeText(createSubtopic(route), 'added');
    if (below[2]) reparentInPlace(below[2], route);
    party.settle();
    expect(route.parentTopic).toBe(budget);
    const heights = route.children.map(({ box }) => box.center.y);
    for (const [index, y] of heights.entries())
      if (index > 0) expect(y - (heights[index - 1] ?? 0)).toBeLessThan(SPACING.sub + 5);
    const edges = route.children.map(({ box }) => box.rect.left);
    expect(Math.max(...edges) - Math.min(...edges)).toBeLessThan(1);
  },
);

test.each([true, false])(
  'no gap stays where one user deletes a topic and another one adds some beside it; the places of Ada hold: %s',
  (isAda) => {
    const party = new Party(mapOf('C\n  A'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(isAda ? ada : ben);
    const write = ({ opened: { map } }: Guest) => {
      select(map, 'A');
      return createTopicForUser(map, NewTopicKind.child);
    };
    const below = Array.from({ length: 4 }, () => write(ada));
    party.settle();
    for (const guest of party.guests) guest.breakLine();
    select(ada.opened.map, ...below.slice(1, 2).filter((topic) => topic !== null));
    deleteSelected(ada.opened.map);
    for (let i = 0; i < 3; i++) write(ben);
    party.settle();
    const heights = ben.opened.topic('A').children.map(({ box }) => Math.round(box.center.y));
    expect(heights).toEqual(heights.map((_, row) => (heights[0] ?? 0) + row * SPACING.sub));
    expect(heights).toHaveLength(6);
  },
);

/** As on a device with another font. */
function showWiderTexts({ opened }: Guest): void {
  const { measurer } = opened.map.ports;
  const measureWidth = (text: string, font: string) => 1.25 * measurer.measureWidth(text, font);
  Object.assign(opened.map.ports, { measurer: { ...measurer, measureWidth } });
}

test('pages where a text has different numbers of lines don’t centre its column for ever', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  party.letWin(cara);
  showWiderTexts(ben);
  const parent = add(ada, 'Route');
  const [first] = [0, 1, 2].map(() => createSubtopic(parent));
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  if (first) changeText(first, 'some words '.repeat(3));
  for (const { opened } of [ben, cara]) createSubtopic(itemOf(opened.map, parent.id) as Topic);
  select(cara.opened.map, itemOf(cara.opened.map, first?.id ?? ''));
  createTopicForUser(cara.opened.map, NewTopicKind.sibling);
  for (const guest of party.guests) guest.comeBack();
  expect(() => party.settle()).not.toThrow();
});

test('pages where a text has different numbers of lines don’t close a gap in its column for ever', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  party.letWin(ada);
  showWiderTexts(ben);
  const parent = add(ada, 'A');
  const last = [3, 2, 3].map((count) => {
    const branch = createSubtopic(parent);
    return Array.from({ length: count }, () => createSubtopic(branch)).at(-2);
  });
  party.settle();
  changeText(createSubtopic(itemOf(ben.opened.map, parent.id) as Topic), 'some words '.repeat(2));
  changeText(parent, 'some words '.repeat(6));
  changeText(itemOf(cara.opened.map, last[2]?.id ?? '') as Topic, 'some words '.repeat(6));
  expect(() => party.settle()).not.toThrow();
});

test.each([true, false])(
  'a large branch hardly moves when somebody adds a main topic after it while another person writes in the branch; that person has seen the new topic: %s',
  (isSeen) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(ben);
    const [route] = [add(ada, 'Route'), add(ada, 'Packing')];
    for (let i = 0; i < 12; i++) addBelow(ada, route, 'Bus');
    party.settle();
    select(ada.map, route);
    const made = defined(createTopicForUser(ada.map, NewTopicKind.sibling));
    if (isSeen) party.settle();
    for (const guest of party.guests) guest.breakLine();
    // This text needs more room than there is beside the subtopics.
    changeText(made, 'Invitations and tickets');
    addBelow(ben, route, 'Train');
    const { y } = route.box.center;
    // Looks after each message, as a later one may bring the branch back.
    for (const guest of [ada, ben, ada, ben]) {
      guest.comeBack();
      for (const { map } of party.guests)
        expect(Math.abs((itemOf(map, route.id) as Topic).box.center.y - y)).toBeLessThan(30);
    }
    expectTidy(party, 17);
  },
);

test('lists that two people paste offline don’t cover each other', () => {
  const { party, ada, ben } = partTwo();
  for (const guest of [ada, ben]) {
    // Only the last edit of the group makes room, and moves some of them.
    group(guest.opened.map, () => {
      const [first] = ['one', 'two', 'three'].map((text) => add(guest, text));
      if (first) changeText(first, 'a line\n'.repeat(8));
    });
  }
  party.settle();
  expectTidy(party, 7);
});

test('a dragged topic stays where it was dropped, and a new one makes room for it', () => {
  const { party, ada, ben } = partTwo();
  const place = add(ada, 'made').box.position;
  const dragged = add(ben, 'dragged');
  drag(dragged, place.plus(new Point(5, 5)));
  const { position } = dragged.box;
  party.settle();
  expectTidy(party, 3);
  expect(dragged.box.position.equals(position)).toBe(true);
});

describe.each([0, 1])(
  'a boundary does not enclose a topic that somebody else was just dropping beside it: %i hears first',
  (first) => {
    test.each([
      ['is new', ''],
      ['grows', LONG],
    ])('it %s', (_, more) => {
      const party = new Party(mapOf('C'));
      const [ada, ben] = [party.join(), party.join()];
      const [, packing, budget] = ['Route', 'Packing', 'Budget'].map((text) => add(ada, text)) as Topic[];
      const [, tent, , money] = [packing, packing, packing, budget].map((parent) =>
        createSubtopic(parent as Topic),
      ) as [Topic, Topic, Topic, Topic];
      if (more) createBoundary(ada.map, [tent]);
      party.settle();
      for (const guest of party.guests) guest.breakLine();
      if (more) changeText(tent, `Tent${more}`);
      else createBoundary(ada.map, [packing as Topic]);
      drag(ben.opened.topic(money.id), tent.box.rect.topRight.plus(new Point(3, 0)));
      for (const guest of first ? [ben, ada] : [ada, ben]) guest.comeBack();
      party.settle();
      expectTidy(party, 8);
      for (const { map } of party.guests) expect(enclosedTexts(map)).toEqual([]);
    });
  },
);

test('two topics that are dropped on the same free place at once don’t cover each other', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  for (const [at, { opened }] of [party.join(), party.join()].entries())
    drag(opened.topic(at ? 'B' : 'A'), new Point(400, 300));
  party.settle();
  expectTidy(party, 3);
});

/** Moves a topic with its branch, as a drag does. */
function take({ opened: { map } }: Guest, topic: Topic, way: Point): void {
  select(map, topic);
  shiftSelected(map, way);
}

/** Drags a branch to another place in its column. */
function drop(topic: Topic, center: Point): void {
  const oldPoint = topic.box.center;
  const { overlays } = topic.map;
  overlays.draggedTopics = new Set(branchWithCallouts(topic));
  edit(topic.map, EditKind.method_Switch_Topic_Position, (step) => {
    moveAndRecord(step, topic, center.minus(oldPoint));
    settleMoved(step, topic.map, [topic], new Map([[topic, oldPoint]]), [topic]);
  });
  overlays.draggedTopics = new Set();
}

const expectEven = (topics: readonly Topic[]) => {
  const heights = sortedByHeight(topics).map(({ box }) => box.center.y);
  for (const [i, y] of heights.slice(1).entries()) expect(y - (heights[i] ?? 0)).toBeLessThan(100);
};

describe('a moved branch takes along the subtopics that somebody else is just adding', () => {
  const [RIGHT, LEFT] = [new Point(300, 400), new Point(-600, 0)];
  test.each([
    { name: 'during the drag', isApart: false, isLater: true, way: RIGHT },
    { name: 'before, while apart', isApart: true, isLater: true, way: RIGHT },
    { name: 'after, while apart', isApart: true, isLater: false, way: RIGHT },
    { name: 'to the other side of the centre', isApart: true, isLater: true, way: LEFT },
  ])('$name', ({ isApart, isLater, way }) => {
    for (const isAda of [true, false]) {
      const party = new Party(mapOf('C'));
      const [ada, ben] = [party.join(), party.join()];
      party.letWin(isAda ? ada : ben);
      const packing = add(ada, 'Packing');
      const below = ['Tent', 'Boots', 'Maps'].map((text) => {
        const topic = createSubtopic(packing);
        changeText(topic, text);
        return topic;
      });
      party.settle();
      if (isApart) for (const guest of party.guests) guest.breakLine();
      ada.isDragging = !isApart;
      if (!isLater) take(ada, packing, way);
      const { map } = ben.opened;
      select(map, itemOf(map, below[0]?.id ?? ''));
      const made = createTopicForUser(map, NewTopicKind.sibling);
      const child = made && createSubtopic(made);
      if (!isApart) for (const guest of [ben, ada]) guest.comeBack();
      if (isLater) take(ada, packing, way);
      party.settle();
      expectTidy(party, 7);
      const middleOf = (topic?: Topic | null) => (itemOf(map, topic?.id ?? '') as Topic).box.center;
      const expectBeside = (side: Point) => {
        for (const topic of [...below, made, child]) {
          const { x, y } = middleOf(topic).minus(middleOf(packing));
          expect(x * side.x).toBeGreaterThan(0);
          expect(Math.abs(x)).toBeLessThan(400);
          expect(Math.abs(y)).toBeLessThan(200);
        }
      };
      expectBeside(way);
      ada.opened.stack.undo();
      party.settle();
      expectTidy(party, 7);
      expectBeside(RIGHT);
    }
  });
});

test.each([true, false])(
  'a branch that is moved offline takes along the subtopics that somebody else has added, who has left: %s',
  (hasLeft) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    const main = ['Route', 'Packing'].map((text) => add(ada, text));
    const [below] = main.map((topic) => createSubtopic(topic));
    party.settle();
    ada.breakLine();
    const [route] = main as [Topic];
    drop(route, route.box.center.plus(new Point(150, 60)));
    const made = createSubtopic(itemOf(ben.opened.map, route.id) as Topic);
    ben.comeBack();
    if (hasLeft) party.guests.pop();
    party.settle();
    const { box } = itemOf(ada.opened.map, made.id) as Topic;
    expect(box.center.distanceTo(below?.box.center ?? new Point())).toBeLessThan(100);
    expectTidy(party, 6);
  },
);

test.each([false, true])(
  'a branch that is moved offline stays together when somebody else adds to it and deletes its neighbour; whoever moves it also adds a topic: %s',
  (goesOn) => {
    const torn: string[] = [];
    for (const isAda of [true, false]) {
      for (let others = 0; others < 5; others++) {
        const party = new Party(mapOf('C'));
        const [ada, ben] = [party.join(), party.join()];
        party.letWin(isAda ? ada : ben);
        const [music, hall] = [add(ada, 'Music'), add(ada, 'Hall')];
        for (let i = 0; i < others; i++) add(ada, `Other ${i}`);
        party.settle();
        for (const guest of party.guests) guest.breakLine();

        select(ada.opened.map, music);
        deleteSelected(ada.opened.map);
        const tables = createSubtopic(hall);
        changeText(tables, 'Tables');
        const theirs = ({ id }: Topic) => itemOf(ben.opened.map, id) as Topic;
        changeText(createSubtopic(theirs(music)), 'Choir');
        take(ben, theirs(hall), new Point(-2 * hall.box.center.x, 0));
        if (goesOn) add(ben, 'New');
        for (const guest of [ada, ben]) guest.comeBack();
        party.settle();
        const way = tables.box.center.minus(hall.box.center);
        if (hall.box.center.x > 0 || way.x > 0 || way.length > 200) torn.push(`${isAda} ${others}: ${way}`);
      }
    }
    expect(torn).toEqual([]);
  },
);

test.each<{ name: string; below: number; apart(hall: Topic, ben: Guest): Topic }>([
  {
    name: 'a new topic below a subtopic that others have seen move',
    below: 2,
    apart(hall, ben) {
      const [stage, menu] = hall.children as [Topic, Topic];
      select(hall.map, stage);
      deleteSelected(hall.map);
      const theirs = itemOf(ben.opened.map, hall.id) as Topic;
      const made = createSubtopic(itemOf(ben.opened.map, menu.id) as Topic);
      take(ben, theirs, new Point(-2 * hall.box.center.x, 0));
      return made;
    },
  },
  {
    name: 'a subtopic that is added later, without knowing of the move',
    below: 0,
    apart(hall, ben) {
      // Dropped onto a topic on the other side, so that the column here closes its gap.
      const there = hall.parentTopic?.children.find(({ box }) => box.center.x < 0) as Topic;
      drop(hall, there.box.center.minus(new Point(0, 10)));
      const made = createSubtopic(itemOf(ben.opened.map, hall.id) as Topic);
      changeText(made, 'Tables');
      return made;
    },
  },
])('a branch that is moved to the other side offline stays together with $name', ({ below, apart }) => {
  const torn: string[] = [];
  for (const isAda of [true, false]) {
    for (const others of [3, 4]) {
      const party = new Party(mapOf('C'));
      const [ada, ben] = [party.join(), party.join()];
      party.letWin(isAda ? ada : ben);
      const hall = add(ada, 'Hall');
      for (let i = 0; i < below; i++) createSubtopic(hall);
      for (let i = 0; i < others; i++) {
        const other = add(ada, `Other ${i}`);
        if (i === 0) changeText(createSubtopic(other), 'Below');
      }
      party.settle();
      for (const guest of party.guests) guest.breakLine();
      const { id } = apart(hall, ben);
      for (const guest of [ben, ada]) guest.comeBack();
      party.settle();
      const made = itemOf(ada.opened.map, id) as Topic;
      const way = made.box.center.minus(made.parentTopic?.box.center ?? new Point());
      if (hall.box.center.x > 0 || way.x > 0 || way.length > 200) torn.push(`${isAda} ${others}: ${way}`);
    }
  }
  expect(torn).toEqual([]);
});

test('a branch that is moved offline covers nothing with the subtopic that others have added', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2\n  B\n    B1'));
  const [ada, ben] = [party.join(), party.join()];
  ada.breakLine();
  const made = createSubtopic(ben.opened.topic('A'));
  for (let i = 0; i < 2; i++) ben.comeBack();
  const place = made.box.position.plus(new Point(0, 8));
  take(ada, ada.opened.topic('A'), ada.opened.topic('B1').box.position.minus(place));
  expect(coveredTopics(ada.opened.map)).toEqual([]);
  party.settle();
  expectTidy(party, 7);
});

test('what stood beside a branch that one drags away stays there, also while others write in the branch', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const [route, packing] = addBranches(ada);
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  const { center } = route.box;
  take(ada, packing, new Point(-600, 0));
  createSubtopic(ben.opened.topic(packing.id));
  party.settle();
  expectTidy(party, 17);
  expect(route.box.center.distanceTo(center)).toBeLessThan(50);
});

test('a topic that is dragged while somebody else moves its branch ends beside its siblings', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic } = ben.opened;
  ben.isDragging = true;
  take(ada, ada.opened.topic('A'), new Point(300, 300));
  for (const guest of [ada, ben]) guest.comeBack();
  take(ben, topic('A2'), new Point(20, 10));
  const way = topic('A2').box.center.minus(topic('A1').box.center);
  party.settle();
  expectTidy(party, 4);
  expect(topic('A2').box.center.minus(topic('A1').box.center).distanceTo(way)).toBeLessThan(2);
});

test('subtopics that others add while their branch is dragged keep their order, also after undo', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const packing = add(ada, 'Packing');
  for (const text of ['Clothes', 'Boots', 'Tent', 'Food']) changeText(createSubtopic(packing), text);
  party.settle();
  ada.isDragging = true;
  const parent = itemOf(ben.opened.map, packing.id) as Topic;
  for (let i = 0; i < 3; i++) createSubtopic(createSubtopic(parent));
  const order = idsText(sortedByHeight(parent.children));
  for (const guest of [ben, ada]) guest.comeBack();
  take(ada, packing, new Point(200, 50));
  party.settle();
  const expectOrder = () => {
    expectTidy(party, 12);
    expect(idsText(sortedByHeight(parent.children))).toBe(order);
  };
  expectOrder();
  ada.opened.stack.undo();
  party.settle();
  expectOrder();
});

test.each([true, false])(
  'a branch that is dropped between others covers nothing of what is just added to them, also after undo; the places of Ada hold: %s',
  (isAda) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(isAda ? ada : ben);
    const [route, packing] = addBranches(ada);
    party.settle();
    /** Delivers all messages, one by one. */
    const talk = () => {
      const draw = new SeededRandom(1);
      for (let i = 0; i < 40; i++) for (const guest of party.guests) party.handOn(guest.deliver(draw), guest);
    };
    const expectTogether = () => {
      expectTidy(party, 20);
      for (const { children } of [route, packing]) expectEven(children);
    };
    ada.isDragging = true;
    for (const parent of [packing, packing, packing, route])
      createSubtopic(itemOf(ben.opened.map, parent.id) as Topic);
    talk();
    drop(packing, route.box.center.minus(new Point(0, 90)));
    talk();
    ada.endDrag();
    talk();
    expectTogether();
    expect(packing.box.center.y).toBeLessThan(route.box.center.y);
    ada.opened.stack.undo();
    talk();
    expectTogether();
    expect(packing.box.center.y).toBeGreaterThan(route.box.center.y);
  },
);

test.each([0, 4])(
  'undoing a drag at once returns the branch with the subtopic that somebody else is just adding: seed %i',
  (seed) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(ben);
    const [route, packing] = addBranches(ada);
    party.settle();
    const { center } = packing.box;
    const draw = new SeededRandom(seed);
    const talk = () => {
      for (let i = draw.below(6); i > 0; i--)
        for (const guest of party.guests) party.handOn(guest.deliver(draw), guest);
    };
    ada.isDragging = true;
    createSubtopic(itemOf(ben.opened.map, packing.id) as Topic);
    talk();
    drop(packing, route.box.center.minus(new Point(0, 300)));
    talk();
    ada.endDrag();
    talk();
    ada.opened.stack.undo();
    talk();
    party.settle();
    expectTidy(party, 17);
    expectEven(packing.children);
    expect(packing.box.center.distanceTo(center)).toBeLessThan(30);
  },
);

test('a column from which others delete a branch during a drag is centred after the drop, and has no gap after their undo', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const [first, second] = [add(ada, 'Monday'), add(ada, 'Tuesday')];
  for (const text of ['Walk', 'Museum', 'Concert']) typeTopic(second, text);
  const lunch = typeTopic(second, 'Lunch');
  const [soup] = ['Soup', 'Fish', 'Bread', 'Cheese', 'Cake'].map((text) => typeTopic(lunch, text).id);
  party.settle();
  const isTidy = () => {
    const columns = centeredBeside([defined(ben.map.getTopic(second.id))]);
    return columns.length === 1 && columns.flatMap(gapIn).length === 0;
  };
  expect(isTidy()).toBe(true);
  ben.isDragging = true;
  select(ada.map, lunch);
  deleteSelected(ada.map);
  for (const guest of [ada, ben]) guest.comeBack();
  reparentInPlace(defined(ben.map.getTopic(defined(soup))), defined(ben.map.getTopic(first.id)));
  party.settle();
  expect(isTidy()).toBe(true);
  ada.opened.stack.undo();
  party.settle();
  expect(isTidy()).toBe(true);
});

/** Ada's next redo deletes the topic "Talks" with its branch, which stays, as Ben has written there. */
function readyToRedo() {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const [, tuesday] = ['Monday', 'Tuesday', 'Wednesday'].map((text) => {
    const day = add(ada, text);
    for (const part of ['Walk', 'Museum', 'Concert']) typeTopic(day, part);
    return day;
  });
  const [talks] = ['Talks', 'Dinner'].map((text) => typeTopic(defined(tuesday), text));
  const [rivers] = ['Rivers', 'Bridges', 'Stations', 'Trains'].map(
    (text) => typeTopic(defined(talks), text).id,
  );
  select(ada.map, defined(talks));
  deleteSelected(ada.map);
  ada.opened.stack.undo();
  party.settle();
  changeText(defined(ben.map.getTopic(defined(rivers))), 'Rivers and floods');
  party.settle();
  return { party, ada, ben, tuesday: defined(tuesday?.id) };
}

test('a branch that stays after a redo, as somebody else has written there, covers nothing, and undo restores all places', () => {
  const { party, ada } = readyToRedo();
  const placesNow = () => ada.map.topics.map(({ text, box }) => `${text.getValue()} ${box.position}`).sort();
  const before = placesNow();
  ada.opened.stack.redo();
  party.settle();
  expect(ada.kept).toContain('Talks');
  expectTidy(party, 16);
  ada.opened.stack.undo();
  party.settle();
  expect(placesNow()).toEqual(before);
});

test('a branch that stayed after a redo keeps its place among topics that others have added since when that is undone', () => {
  const { party, ada, ben, tuesday } = readyToRedo();
  ada.opened.stack.redo();
  party.settle();
  const concert = defined(ben.map.getTopic(tuesday)?.children[2]);
  for (const text of ['Coffee', 'Letters', 'Photos']) typeTopic(concert, text, NewTopicKind.sibling);
  party.settle();
  const order = () =>
    sortedByHeight(defined(ada.map.getTopic(tuesday)).children).map(({ text }) => text.getValue());
  const before = order();
  ada.opened.stack.undo();
  party.settle();
  expect(order()).toEqual(before);
});

test('a callout that somebody else adds during a drag goes back with the branch after undo', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2\n    A3\n    A4\n  B\n    B1\n    B2\n    B3'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, stack } = ada.opened;
  ada.isDragging = true;
  select(ben.opened.map, 'A');
  const made = createTopicForUser(ben.opened.map, NewTopicKind.callout) as Topic;
  party.room.apply(ben.comeBack());
  ada.document.apply(party.room.since());
  drop(topic('A'), topic('B').box.center.plus(new Point(0, 60)));
  party.settle();
  const way = () => made.box.center.distanceTo(ben.opened.topic('A').box.center);
  expect(way()).toBeLessThan(100);
  stack.undo();
  party.settle();
  expect(way()).toBeLessThan(100);
});

test('a drag is undone although somebody else has added a callout to the branch since', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2\n    A3\n    A4\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, stack } = ada.opened;
  const { center } = topic('A').box;
  drop(topic('A'), center.plus(new Point(20, 400)));
  party.settle();
  select(ben.opened.map, 'A');
  createTopicForUser(ben.opened.map, NewTopicKind.callout);
  party.settle();
  stack.undo();
  party.settle();
  expect(topic('A').box.center.distanceTo(center)).toBeLessThan(50);
  expectTidy(party, 8);
});

test('undoing the move of a branch leaves a column inside it centred, also when somebody else has added to that', () => {
  // With this style, texts have other sizes on other levels.
  const party = new Party(styledMap(26));
  const [ada, ben] = [party.join(), party.join()];
  party.letWin(ben);
  const [kitchen, guests] = [add(ada, 'Kitchen'), add(ada, 'Guests')];
  const menu = createSubtopic(kitchen);
  changeText(menu, 'Menu\nfor\nall of them');
  for (const text of ['Soup', 'Fish', 'Dessert']) changeText(createSubtopic(menu), text);
  party.settle();
  for (const guest of party.guests) {
    guest.breakLine();
    // Measures all texts, as drawing the map does.
    coveredTopics(guest.map);
  }
  reparentInPlace(kitchen, guests);
  changeText(createSubtopic(ben.opened.topic(menu.id)), 'Bread');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(centeredBeside([menu])).toEqual([menu.children]);
  expect(menu.children).toHaveLength(4);
});

test('branches between which one was dropped stay together when a deletion beside them is undone', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const [route, packing, budget] = ['Route', 'Packing', 'Budget'].map((text) => add(ada, text)) as [
    Topic,
    Topic,
    Topic,
  ];
  for (const topic of [route, route, route, route, packing, budget]) createSubtopic(topic);
  drop(budget, packing.box.center.minus(new Point(0, 50)));
  party.settle();
  select(ada.opened.map, route);
  deleteSelected(ada.opened.map);
  party.settle();
  for (const { id } of [packing, budget]) createSubtopic(itemOf(ben.opened.map, id) as Topic);
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expectTidy(party, 12);
  for (const { children, box } of [packing, budget])
    for (const child of children) expect(Math.abs(child.box.center.y - box.center.y)).toBeLessThan(100);
});

test('while the rings ask where a dropped branch belongs, of all changes by others only those to this branch wait', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, map } = ada.opened;
  map.overlays.draggedTopics = new Set([topic('A'), topic('A1')]);
  const { center } = topic('A').box;
  topic('A').box.setCenter(topic('B').box.center);
  createSubtopic(ben.opened.topic('B'));
  party.settle();
  const places = () => map.topics.map(({ box }) => String(box.center));
  const before = places();
  expect(before).toHaveLength(5);
  select(ben.opened.map, 'B', 'A1');
  shiftSelected(ben.opened.map, new Point(20, 0));
  createSubtopic(createSubtopic(ben.opened.topic('A1')));
  party.settle();
  // No part of the step shows yet.
  expect(places()).toEqual(before);
  expect(ada.shared.hasBlockedChanges).toBe(true);
  // Takes the drop back, as the Escape key does.
  topic('A').box.setCenter(center);
  map.overlays.draggedTopics = new Set();
  party.settle();
  expectTidy(party, 7);
});

test('a dropped branch stays where it is while the rings ask about it and others move its parent', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, map } = ada.opened;
  map.overlays.draggedTopics = new Set([topic('A1')]);
  topic('A1').box.setCenter(topic('B').box.center);
  select(ben.opened.map, 'A');
  shiftSelected(ben.opened.map, new Point(0, -20));
  party.settle();
  expect(topic('A1').box.center).toEqual(topic('B').box.center);
});

test('an undo brings a dropped topic back to its parent, also when others have moved what it lay on while the rings asked', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B\n    B1'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, map, stack } = ada.opened;
  select(map, 'A1');
  shiftSelected(map, new Point(5, 0));
  const { center } = topic('A1').box;
  map.overlays.draggedTopics = new Set([topic('A1')]);
  topic('A1').box.setCenter(topic('B1').box.center);
  select(ben.opened.map, 'B1');
  shiftSelected(ben.opened.map, new Point(0, 8));
  for (const guest of [ben, ada]) guest.comeBack();
  map.overlays.draggedTopics = new Set();
  reparentInPlace(topic('A1'), topic('B1'));
  stack.undo();
  party.settle();
  for (const { opened } of party.guests)
    expect(opened.topic('A1').box.center.distanceTo(center)).toBeLessThan(1);
});

test('topics that a closed page has left behind don’t cover those that others have added meanwhile', () => {
  const { party, ada, ben } = partTwo();
  add(ada, 'left behind');
  add(ben, 'made meanwhile');
  ben.comeBack();
  party.reload(ada);
  party.settle();
  expectTidy(party, 3);
  const next = party.reopen(ben);
  next.settle();
  expectTidy(next, 3);
});

test('a topic that arrives during a drag and one that is added before the end of the drag don’t cover each other', () => {
  const { party, ada, ben } = partTwo();
  ada.isDragging = true;
  add(ben, 'by Ben');
  ben.comeBack();
  ada.comeBack();
  add(ada, 'by Ada');
  ada.comeBack();
  party.settle();
  expectTidy(party, 3);
});

test.each([
  ['during a drag', true],
  ['in a panel that stays open for long', false],
])('a deleted topic that somebody edits %s comes back to a free place', (_, isDrag) => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const topics = ['Route', 'Packing', 'Budget', 'Guests'].map((text) => add(ada, text).id);
  party.settle();
  const removed = topics[1] ?? '';
  const { map } = ben.opened;
  ben.isDragging = isDrag;
  if (!isDrag) ben.inHand = itemOf(map, removed);
  select(ada.opened.map, itemOf(ada.opened.map, removed));
  deleteSelected(ada.opened.map);
  for (const guest of [ada, ben]) guest.comeBack();
  // In this case, all pages have seen before how the gap was closed.
  if (!isDrag) party.settle();
  const color = (itemOf(map, removed) as Topic).fillColor;
  edit(map, EditKind.property_Change_Topic_fillColor, () => color.editValue('0xffcc00'));
  party.settle();
  expectTidy(party, 5);
});

test('topics that two people have added don’t cover each other when their folded branch is unfolded', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  const below = ({ opened }: Guest, text: string) => changeText(createSubtopic(opened.topic('A')), text);
  const fold = ({ opened }: Guest) => toggleFolded(opened.topic('A'));
  for (const guest of party.guests) guest.breakLine();
  below(ada, 'by Ada');
  below(ben, 'by Ben');
  fold(cara);
  for (const guest of [cara, ada, ben, ada]) guest.comeBack();
  // Cara unfolds the branch again, and sees its new topics for the first time.
  fold(cara);
  party.settle();
  expectTidy(party, 4);
});

test('new topics in a branch that others have folded don’t cover each other where it stays unfolded', () => {
  const party = new Party(mapOf('C\n  A\n    A1'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  select(cara.map, 'A1');
  for (const guest of party.guests) guest.breakLine();
  for (const { opened } of [ada, ben]) createSubtopic(opened.topic('A'));
  toggleFolded(ada.opened.topic('A'));
  ada.comeBack();
  party.settle();
  expect(cara.map.topics.filter(({ isVisible }) => isVisible)).toHaveLength(5);
  expectTidy(party, 5);
});

test('a restored topic covers nothing although others have unfolded its branch meanwhile', () => {
  const party = new Party(mapOf('C\n  A\n    A1\nF'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, map, stack } = ada.opened;
  toggleFolded(topic('A'));
  drag(topic('F'), topic('A1').box.position);
  select(map, 'A1');
  deleteSelected(map);
  party.settle();
  toggleFolded(ben.opened.topic('A'));
  party.settle();
  stack.undo();
  party.settle();
  expectTidy(party, 4);
});

describe('what one has chosen covers nothing, although an undo elsewhere replaces it at first', () => {
  const write =
    (lines: number) =>
    ({ opened: { topic } }: Guest) =>
      changeText(topic('A2'), 'line\n'.repeat(lines));
  const hangOn =
    (parent: string) =>
    ({ opened: { topic } }: Guest) =>
      reparentInPlace(topic('D'), topic(parent));
  const addSibling = ({ map }: Guest) => {
    select(map, 'A2');
    createTopicForUser(map, NewTopicKind.sibling);
  };
  test.each([
    { name: 'a longer text', inTheWay: addSibling, undone: write(1), chosen: write(15) },
    { name: 'another parent', inTheWay: write(9), undone: hangOn('B'), chosen: hangOn('A') },
  ])('$name', ({ inTheWay, undone, chosen }) => {
    const party = new Party(mapOf('C\n  A\n    A1\n    A2\n  B\n  D'));
    const [ben, ada] = [party.join(), party.join()];
    party.letWin(ada);
    for (const guest of party.guests) guest.breakLine();
    inTheWay(ada);
    undone(ada);
    ada.opened.stack.undo();
    chosen(ben);
    party.settle();
    expectTidy(party, ada.map.topics.length);
  });
});

test('a deleted topic that comes back for the redo of its subtopic covers nothing', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  const menu = createSubtopic(ada.opened.topic('A'));
  party.settle();
  createSubtopic(itemOf(ben.map, menu.id) as Topic);
  for (const { opened } of [ben, ada]) {
    opened.stack.undo();
    party.settle();
  }
  for (let i = 0; i < 2; i++) createSubtopic(ada.opened.topic('A'));
  party.settle();
  ben.opened.stack.redo();
  party.settle();
  expectTidy(party, 7);
});

test('a topic that is put in order with its siblings does not end on another topic', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n    A2');
  // These two stand on the other side of their parent, one of them on the central topic.
  for (const [text, x, y] of [
    ['A', 200, 60],
    ['A1', 0, 3],
    ['A2', 0, 95],
  ] as const)
    topic(text).box.setPosition(new Point(x, y));
  const changed = { mine: new Set([topic('C').id]), theirs: new Set([topic('A1').id]) };
  separateTopics(map, changed, {
    isPlacedByHand: () => false,
    isInHand: () => false,
    inSharedOrder: (column) => [...column].reverse(),
  });
  expect(coveredTopics(map)).toEqual([]);
});

test('topics that others were just adding to a deleted branch float without covering anything', () => {
  const party = new Party(styledMap(1));
  const [ada, ben] = [party.join(), party.join()];
  const below = createSubtopic(ada.opened.topic('A1')).id;
  party.settle();
  const selectBoth = ({ opened: { map } }: Guest) => select(map, 'A1', itemOf(map, below));
  selectBoth(ada);
  deleteSelected(ada.opened.map);
  selectBoth(ben);
  createTopicForUser(ben.opened.map, NewTopicKind.callout);
  ben.comeBack();
  const { length } = ada.opened.map.topics;
  party.settle();
  expectTidy(party, length + 2);
});

test('topics of two pages that close before they hear of each other don’t cover each other when the pages are back', () => {
  const { party, ada, ben } = partTwo();
  for (const guest of [ada, ben]) {
    add(guest, guest.name);
    party.room.apply(guest.document.since());
    party.reload(guest);
  }
  party.settle();
  expectTidy(party, 3);
});

test('a topic whose parent was deleted covers nothing when another page sends its place, as it makes room elsewhere', () => {
  const party = new Party(mapOf('C\n  A\n  B\n  D'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  party.letWin(cara);
  for (const guest of party.guests) guest.breakLine();
  select(ada.map, 'A');
  deleteSelected(ada.map);
  createSubtopic(ben.opened.topic('A'));
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  for (const { opened } of [ada, cara]) createSubtopic(opened.topic('D'));
  for (let i = 0; i < 3; i++) createSubtopic(ben.opened.topic('B'));
  ada.comeBack();
  // Cara moves her new topic and that of Ada apart, and with them sends the place of the floating one.
  cara.document.apply(party.room.since());
  for (const guest of [ben, cara]) guest.comeBack();
  party.settle();
  expectTidy(party, 9);
});

test('a topic that two people restore is the same for everybody, also in a room that was opened anew', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  changeText(ada.opened.topic('A'), 'by Ada');
  ada.comeBack();
  for (const { opened } of [ada, ben]) {
    select(opened.map, 'A');
    deleteSelected(opened.map);
  }
  for (const guest of [ada, cara]) guest.comeBack();
  for (const guest of [ada, ben]) {
    guest.breakLine();
    guest.opened.stack.undo();
  }
  const next = party.reopen(cara);
  next.settle();
  expectTidy(next, 2);
});

test('subtopics that others have added to a topic that was deleted offline float without covering anything', () => {
  const party = new Party(styledMap(1));
  const [ada, ben] = [party.join(), party.join()];
  ada.breakLine();
  select(ada.opened.map, 'A2');
  deleteSelected(ada.opened.map);
  createSubtopic(createSubtopic(ben.opened.topic('A2')));
  const { length } = ben.opened.map.topics;
  const next = party.reopen(ben);
  next.settle();
  expectTidy(next, length - 2);
});

test.each([0, 2])(
  'what two people type at the same time in neighbouring branches stays in the order of typing: seed %i',
  (seed) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    const parents = ['Guests', 'Food', 'Music', 'Clothes', 'Place', 'Invitations'].map((text) =>
      add(ada, text),
    );
    for (const parent of parents) createSubtopic(parent);
    party.settle();
    const draw = new SeededRandom(seed);
    const next = new Map([ada, ben].map((guest, i) => [guest, parents[3 + i]?.id ?? '']));
    for (let i = 0; i < 5; i++) {
      for (const [guest, id] of next) {
        const { map } = guest.opened;
        select(map, itemOf(map, id));
        const topic = createTopicForUser(map, NewTopicKind[i === 0 ? 'child' : 'sibling']);
        if (topic) next.set(guest, topic.id);
        for (let k = draw.below(3); k > 0; k--)
          for (const each of party.guests) party.handOn(each.deliver(draw), each);
      }
    }
    party.settle();
    expectTidy(party, 23);
    for (const { children } of parents) expect(sortedByHeight(children)).toEqual(children);
  },
);

test.each([
  ['above', -14, ['a', 'b', 'new', 'c', 'd']],
  ['below', 14, ['b', 'new', 'a', 'c', 'd']],
])(
  'a topic that somebody puts right %s its sibling stays there in the order when somebody else adds one below that',
  (_, down, order) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    const parent = add(ada, 'T');
    const [a = parent, b = parent] = ['a', 'b', 'c', 'd'].map((text) => typeTopic(parent, text));
    party.settle();
    party.letWin(ada);
    for (const guest of party.guests) guest.breakLine();
    select(ada.map, a);
    shiftSelected(ada.map, new Point(0, b.box.center.y - a.box.center.y + down));
    typeTopic(itemOf(ben.map, b.id), 'new', NewTopicKind.sibling);
    party.settle();
    expect(sortedByHeight(parent.children).map(({ text }) => text.getValue())).toEqual(order);
    expectTidy(party, 7);
  },
);

test('loose ideas that two people write below the same one at the same time both stand there', () => {
  const party = new Party(mapOf('C\nA\nB\nD\nE'));
  const guests = [party.join(), party.join()];
  for (const { opened } of guests) typeTopic(opened.topic('A'), 'new', NewTopicKind.sibling);
  party.settle();
  for (const { map } of guests) {
    const rows = map.topics.toSorted((one, other) => one.box.center.y - other.box.center.y);
    expect(rows.map(({ text }) => text.getValue())).toEqual(['C', 'A', 'new', 'new', 'B', 'D', 'E']);
    expect(coveredTopics(map)).toEqual([]);
  }
});

test('what two people write inside a boundary at the same time stays there, and so does its callout', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  typeTopic(defined(createBoundary(ada.map, [ada.opened.topic('A')])), 'note', NewTopicKind.callout);
  party.settle();
  const places = ({ map }: Guest) => map.topics.map(({ box }) => String(box.position));
  const before = places(ada);
  for (const guest of party.guests) guest.breakLine();
  changeText(ada.opened.topic('A1'), 'by Ada');
  changeText(ben.opened.topic('A2'), 'by Ben');
  party.settle();
  for (const guest of party.guests) expect(places(guest)).toEqual(before);
});

test('a loose idea that somebody has put into a boundary stays there when two people write, one of them elsewhere', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2\n  B\nF'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, map } = ada.opened;
  for (const [name, x, y] of [
    ['A', 200, 0],
    ['A1', 600, -100],
    ['A2', 600, 100],
    ['F', 400, 0],
  ] as const) {
    if (name === 'F') createBoundary(map, [topic('A')]);
    select(map, name);
    shiftSelected(map, new Point(x, y).minus(topic(name).box.position));
  }
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  changeText(topic('F'), 'F and');
  changeText(ben.opened.topic('B'), 'by Ben');
  party.settle();
  expect(topic('F').box.position).toEqual(new Point(400, 0));
});

test('a loose idea goes out of a boundary that somebody else was just drawing there', () => {
  const party = new Party(mapOf('C\nA\n  A1\n  A2'));
  const [ada, ben] = [party.join(), party.join()];
  createBoundary(ada.opened.map, [ada.opened.topic('A')]);
  const { left, bottom } = ben.opened.topic('A2').box.rect;
  changeText(createFloatingTopic(ben.opened.map, new Point(left - 40, bottom - 20)), 'new');
  party.settle();
  for (const { map } of party.guests) expect(enclosedTexts(map)).toEqual([]);
});

test('a picture that is still loading covers nothing later that somebody else has added at the same time', async () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  party.letWin(ada);
  for (const guest of party.guests) {
    guest.opened.pictures.onDemand = true;
    guest.breakLine();
  }
  select(ada.map, 'A');
  changeTopicImage(ada.map, new ImageResource(ada.map, { guid: Guid.create(), name: 'uploaded' }));
  typeTopic(ben.opened.topic('A'), 'new', NewTopicKind.sibling);
  party.settle();
  for (const { opened } of party.guests) await opened.pictures.arrive();
  expectTidy(party, 4);
});
