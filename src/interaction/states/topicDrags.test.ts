import { describe, expect, it } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { delay } from '../../foundation/timers.ts';
import { addRequestedTopics } from '../../importExport/hostTopics.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { createFloatingTopic, createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { toggleFolded } from '../../model/live/commands/fold.ts';
import { reparentInPlace } from '../../model/live/commands/reparent.ts';
import { fontCommands } from '../../model/live/formats/formats.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { setParent } from '../../model/live/items/topicTree.ts';
import { selectionAdd, selectOnly } from '../../model/live/selection.ts';
import { typeTopic } from '../../model/live/testing/commands.ts';
import { coveredTopics, crowdedBranches } from '../../model/live/testing/tidiness.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { putOnNewTopics } from '../../sharing/deletedInUse/rescuedWords.ts';
import { createHands } from '../machine/testing/hands.ts';

const OUTLINE = `
C
  A
    A1
    (note)
  B
F`;
const FREE = new Point(800, 600);

/** An idle editor whose topics can be pressed and dragged. */
function open(outline = OUTLINE) {
  const hands = createHands({}, outline);
  const { topic, gesture, machine, map, comeToRest, stack } = hands;
  const centerOf = (name: string): Point => topic(name).box.center;
  const places = map.topics.map(({ box }) => box.center);
  /** The topics that aren't where they were in the beginning. */
  const moved = () =>
    map.topics
      .filter(({ box }, index) => box.center.distanceTo(places[index] ?? FREE) > 0.001)
      .map(({ text }) => text.getValue());
  const press = (name: string, holdTime = 0) => {
    const center = centerOf(name);
    gesture('touch', center.x, center.y);
    machine.go('PreDragTopicState', center, center.plus(new Point(6, 0)), holdTime, topic(name));
  };
  const drag = ({ x, y }: Point) => gesture('drag', x, y);
  const drop = ({ x, y }: Point) => {
    gesture('drag', x, y);
    gesture('dragend', x, y);
    gesture('release', x, y);
  };
  const tap = ({ x, y }: Point) => {
    gesture('touch', x, y);
    gesture('tap', x, y);
    gesture('release', x, y);
  };
  /** The topics that still aren't back after one undo. */
  const movedAfterUndo = () => {
    comeToRest();
    stack.undo();
    comeToRest();
    return moved();
  };
  return { ...hands, centerOf, press, drag, drop, tap, moved, movedAfterUndo };
}

type Opened = ReturnType<typeof open>;

it.each<[string, (hands: Opened) => void, string[]]>([
  ['whole branch', ({ press }) => press('A'), ['A', 'A1', 'note']],
  ['topic alone after a long press', ({ press }) => press('A', 1251), ['A']],
  [
    'topic alone with Space',
    ({ press, keys }) => {
      keys.space = true;
      press('A');
    },
    ['A'],
  ],
  [
    'topic with its callouts',
    ({ press, keys }) => {
      keys.space = keys.shift = true;
      press('A');
    },
    ['A', 'note'],
  ],
  [
    'pressed topic among selected ones',
    ({ press, map, topic }) => {
      selectOnly(map, topic('F'));
      selectionAdd(map, topic('B'));
      press('F');
    },
    ['F'],
  ],
])('moves the %s, as one undo', (_, begin, names) => {
  const hands = open();
  begin(hands);
  hands.drop(FREE);
  expect(hands.moved()).toEqual(names);
  expect(hands.centerOf(names[0] ?? '').equals(FREE)).toBe(true);
  expect(hands.steps).toEqual([[EditKind.method_Switch_Topic_Position]]);
  expect(hands.movedAfterUndo()).toEqual([]);
  hands.stack.redo();
  expect(hands.centerOf(names[0] ?? '').equals(FREE)).toBe(true);
});

it('takes along a subtopic that a host has added during the drag', () => {
  const { press, drag, drop, map, topic, centerOf } = open();
  selectOnly(map, topic('A'));
  press('A');
  drag(FREE);
  addRequestedTopics(map, '{"nodes":[{"text":"X"}]}');
  const [added] = topic('A').children.slice(-1);
  const offset = added?.box.center.minus(centerOf('A'));
  drop(FREE.plus(new Point(-300, -200)));
  expect(added?.box.center.minus(centerOf('A'))).toEqual(offset);
});

it.each([
  ['sibling', 'B', 'F'],
  ['topic of another tree', 'F', 'B'],
])(
  'a topic that is dropped on a %s, and left beside it, covers nothing after it was mirrored',
  (_, target, other) => {
    const { map, topic, press, drop, tap, centerOf } = open(
      'C\n  D\n    A\n      A1\n    B\nF\nabove\nbelow',
    );
    for (const [name, x, y] of [
      ['C', 0, -600],
      ['D', 0, 0],
      ['A', -200, 0],
      ['A1', -300, 0],
      [target, 200, 0],
      ['above', 300, -40],
      ['below', 300, 40],
      [other, 200, 400],
    ] as const)
      topic(name).box.setCenter(new Point(x, y));
    press('A');
    drop(centerOf(target));
    tap(FREE);
    expect(centerOf('A1').x).toBeGreaterThan(centerOf('A').x);
    expect(coveredTopics(map)).toEqual([]);
  },
);

it('lost texts that return while the menu for the new parent is open are an undo step of their own', () => {
  const { press, drop, map, centerOf, stack, machine } = open();
  press('F');
  drop(centerOf('B'));
  expect(machine.isInState('ReParentMenuState')).toBe(true);
  putOnNewTopics(map, [{ topic: undefined, text: 'lost', note: 'words', links: '' }]);
  const dropped = centerOf('F');
  stack.undo();
  expect(centerOf('F')).toEqual(dropped);
});

it('notifies waiting code whenever a drag, a text or a press has ended', async () => {
  const { machine, map, topic, gesture, press, drag, drop } = open();
  const { activitySignal, settings } = machine.parts;
  const isFree = () => !machine.isBusyWith() && !machine.isBusyWith(topic('B')) && !settings.actionDown;
  const isFreeAfter = async (work: () => void) => {
    const heard = activitySignal.waitUntil(isFree, 1000);
    // Lets earlier notices arrive first.
    await delay(5);
    expect(isFree()).toBe(false);
    work();
    return heard;
  };
  press('A');
  drag(FREE);
  settings.actionDown = false;
  // An undo needs the move recorded, and the drag goes on.
  expect(await isFreeAfter(() => map.userState.commitDrag?.())).toBe(true);
  drag(FREE.plus(new Point(9, 9)));
  expect(await isFreeAfter(() => drop(FREE))).toBe(true);
  machine.go('TypingState', topic('B'));
  expect(await isFreeAfter(() => machine.quit())).toBe(true);
  gesture('touch');
  expect(await isFreeAfter(() => gesture('release'))).toBe(true);
  machine.block();
  gesture('touch');
  expect(await isFreeAfter(() => machine.cancelPress())).toBe(true);
});

it("takes along the callouts of boundaries around it; those of its relationships stay beside the line's middle", () => {
  const { map, topic, press, drop, centerOf, movedAfterUndo, stack } = open('C\nF\n  F1\nG');
  const lines = [createBoundary(map, [topic('F')]), createRelationship(map, topic('F1'), topic('G'))];
  const { callout } = NewTopicKind;
  const callouts = lines.map((line) => {
    selectOnly(map, line);
    return createTopicForUser(map, callout);
  });
  const [atBoundary, atLine] = callouts.map((made) => made ?? expect.fail('no callout'));
  const places = () => [atBoundary?.box.center ?? FREE, centerOf('F')];
  const besideLine = () => atLine?.box.center.minus(lines[1]?.getAnchor() ?? FREE) ?? FREE;
  const [before, beside] = [places(), besideLine()];
  press('F');
  drop(centerOf('F').plus(new Point(400, 2000)));
  const ways = () => places().map((place, i) => String(place.minus(before[i] ?? FREE)));
  const expectAlong = (way: string) => {
    expect(ways()).toEqual([way, way]);
    expect(besideLine().distanceTo(beside)).toBeLessThan(1);
  };
  expectAlong('400,2000');
  movedAfterUndo();
  expectAlong('0,0');
  stack.redo();
  expectAlong('400,2000');
});

it('leaves the callouts of a boundary in place when a subtopic joins the boundary or moves inside it', () => {
  const { map, topic, press, drop, centerOf, comeToRest, keys } = open('C\n  A\n    A1\n  B\nF');
  selectOnly(map, createBoundary(map, [topic('A')]));
  const callout = createTopicForUser(map, NewTopicKind.callout);
  comeToRest();
  const place = String(callout?.box.center);
  press('A1');
  drop(new Point(-2000, 900));
  keys.shift = true;
  press('F');
  drop(centerOf('A'));
  comeToRest();
  expect(topic('F').parent).toBe(topic('A'));
  expect(String(callout?.box.center)).toBe(place);
});

it('keeps the pressed point under the pointer', () => {
  const { machine, topic, centerOf, drop } = open();
  const grip = new Point(15, -5);
  const press = centerOf('F').plus(grip);
  machine.go('PreDragTopicState', press, press.plus(new Point(6, 0)), 0, topic('F'));
  drop(FREE);
  expect(centerOf('F').distanceTo(FREE.minus(grip))).toBeLessThan(0.001);
});

it('mirrors a branch that is dropped on the other side of its parent, in the same undo step', () => {
  const { press, drop, centerOf, topic, steps, comeToRest, stack } = open();
  topic('C').box.setCenter(new Point(700, 100));
  topic('A').box.setCenter(new Point(800, 100));
  topic('A1').box.setCenter(new Point(900, 100));
  const places = ['A', 'A1'].map(centerOf);
  press('A');
  const place = new Point(400, 300);
  drop(place);
  expect(centerOf('A').equals(place)).toBe(true);
  expect(topic('A1').box.rect.right).toBeLessThan(topic('A').box.rect.left);
  expect(steps).toEqual([[EditKind.method_Switch_Topic_Position]]);
  comeToRest();
  stack.undo();
  const ways = ['A', 'A1'].map((name, i) => centerOf(name).distanceTo(places[i] ?? FREE));
  expect(Math.max(...ways)).toBeLessThan(0.001);
});

it('mirrors also the callouts of a topic without subtopics: a long one would reach to the side from which the topic came', () => {
  const { press, drop, topic } = open('C\n  B\n    (a remark that is much longer)');
  const remark = topic('a remark that is much longer').box;
  topic('C').box.setCenter(new Point(500, 300));
  topic('B').box.setCenter(new Point(650, 300));
  remark.setPosition(new Point(topic('B').box.rect.left, 350));
  press('B');
  drop(new Point(400, 300));
  expect(remark.rect.right).toBeCloseTo(topic('B').box.rect.right);
});

it('takes a short callout along as it stands', () => {
  const { press, drop, topic } = open('C\n  some topic\n    (note)');
  const [{ box }, note] = [topic('some topic'), topic('note').box];
  topic('C').box.setCenter(new Point(500, 300));
  box.setCenter(new Point(650, 300));
  note.setPosition(new Point(box.rect.right - note.rect.width, 350));
  press('some topic');
  drop(new Point(400, 300));
  expect(note.rect.right).toBeCloseTo(box.rect.right);
});

it('leaves the only topic on the other side where it is when another one is dragged to it', () => {
  const { press, drop, centerOf, topic } = open('C\n  A\n  B\n  D\n  L');
  const heights = { C: 0, A: -60, B: 0, D: 60, L: 400 };
  for (const [name, y] of Object.entries(heights))
    topic(name).box.setCenter(new Point(name === 'C' ? 0 : 150, y));
  topic('L').box.setCenter(new Point(-150, 400));
  press('A');
  drop(centerOf('L').plus(new Point(5, -25)));
  expect([centerOf('L').y, centerOf('A').y].map((y) => Math.abs(y - 400) < 70)).toEqual([true, true]);
});

// The second one hangs on a floating topic, as an imported text does.
it.each(['C', 'F\nC'])(
  'leaves no gap when it is dragged to free space on the other side, and a subtopic leaves its branch in place: %j',
  (roots) => {
    const { press, drop, centerOf, topic } = open(`${roots}\n  A\n  B\n  D\n    D1\n  E`);
    const heights = { C: 0, A: -60, B: 0, D: 60, D1: 60, E: 120 };
    topic(roots.charAt(0)).box.setCenter(FREE);
    for (const [name, y] of Object.entries(heights))
      topic(name).box.setCenter(new Point({ C: 0, D1: 260 }[name] ?? 150, y));
    press('D1');
    drop(new Point(-300, -200));
    expect([centerOf('D').y, centerOf('E').y]).toEqual([60, 120]);
    press('B');
    drop(new Point(-150, 200));
    const column = ['A', 'D', 'E'].map((name) => centerOf(name).y);
    expect(column.slice(1).map((y, index) => Math.round(y - (column[index] ?? 0)))).toEqual([60, 60]);
  },
);

it('mirrors whole branches that are dragged together to the other side, where a sibling makes room', () => {
  const { machine, map, topic, drop, centerOf, steps, movedAfterUndo } = open(
    'C\n  A\n    A1\n  B\n    B1\n  L',
  );
  const place = centerOf('C').minus(new Point(400, 0));
  topic('L').box.setCenter(place.plus(new Point(0, 20)));
  const before = centerOf('L');
  const names = ['A', 'A1', 'B', 'B1'];
  selectOnly(map, topic('A'));
  for (const name of names) selectionAdd(map, topic(name));
  machine.go('DragSelectionState', topic('A'), centerOf('A'));
  drop(place);
  const isLeft = ({ parentTopic, box }: Topic) => box.rect.right < (parentTopic?.box.rect.left ?? 0);
  expect(names.map((name) => isLeft(topic(name)))).toEqual([true, true, true, true]);
  expect(coveredTopics(map)).toEqual([]);
  expect(steps).toEqual([[EditKind.method_Switch_Selected_Position]]);
  expect(movedAfterUndo()).toEqual(['L']);
  expect(centerOf('L').equals(before)).toBe(true);
});

it('a branch on the other side of its parent moves no topics there that are not in its way', () => {
  const { press, drop, centerOf, topic } = open('C\n  L\n    l\n    m\n  A\n    a\n    b\n  B\n    d\n    e');
  const heights = { A: -60, a: -80, b: -40, B: 60, d: 40, e: 80 };
  for (const [name, y] of Object.entries(heights))
    topic(name).box.setCenter(new Point(name < 'a' ? 200 : 320, y));
  topic('L').box.setCenter(new Point(-130, -60));
  topic('l').box.setCenter(new Point(-480, -80));
  topic('m').box.setCenter(new Point(-480, 40));
  press('L');
  drop(new Point(205, -70));
  expect(Object.keys(heights).map((name) => [name, centerOf(name).y])).toEqual(Object.entries(heights));
});

describe('a topic that leaves its place in a column', () => {
  const names = ['a', 'b', 'c', 'd', 'e'];
  const openColumn = () => {
    const opened = open('C\n  T\n    a\n    b\n    c\n    d\n    e\nF');
    const { topic, centerOf } = opened;
    topic('T').box.setCenter(new Point(200, 0));
    topic('F').box.setCenter(FREE);
    for (const [place, name] of names.entries()) topic(name).box.setCenter(new Point(350, 40 * place - 80));
    const column = () =>
      topic('T').children.map(({ text, box }) => [text.getValue(), Math.round(box.center.y)].join(' '));
    return { ...opened, column, places: () => names.map((name) => String(centerOf(name))) };
  };

  it('finds room between the siblings on which it is dropped', () => {
    const { press, drop, centerOf, column, places, movedAfterUndo, steps } = openColumn();
    const before = places();
    press('e');
    drop(centerOf('a').plus(new Point(5, 18)));
    expect(column()).toEqual(['a -80', 'e -40', 'b 0', 'c 40', 'd 80']);
    expect(steps).toEqual([[EditKind.method_Switch_Topic_Position]]);
    movedAfterUndo();
    expect(places()).toEqual(before);
  });

  it('finds room also where it is dropped right on a sibling, and put beside it', () => {
    const { press, drop, tap, centerOf, column, places, movedAfterUndo } = openColumn();
    const before = places();
    press('e');
    drop(centerOf('b'));
    tap(FREE);
    expect(column()).toEqual(['a -80', 'b -40', 'e 0', 'c 40', 'd 80']);
    movedAfterUndo();
    expect(places()).toEqual(before);
  });

  it('stays exactly where it is dropped between siblings if it covers nothing there', () => {
    const { press, drop, centerOf, topic } = openColumn();
    for (const name of ['a', 'b']) topic(name).box.setCenter(centerOf(name).minus(new Point(0, 48)));
    const place = centerOf('b').plus(new Point(-12, 44));
    press('e');
    drop(place);
    expect(centerOf('e').equals(place)).toBe(true);
  });

  it.each(['left', 'right'] as const)(
    'is in line with the sibling beside which it is put, though its text is longer: %s edges',
    (edge) => {
      const { press, drop, tap, centerOf, topic } = openColumn();
      if (edge === 'right') topic('T').box.setCenter(new Point(500, 0));
      changeText(topic('e'), 'a longer text');
      const line = topic('b').box.rect[edge];
      press('e');
      drop(centerOf('b'));
      tap(FREE);
      for (const name of ['b', 'e']) expect(topic(name).box.rect[edge]).toBeCloseTo(line);
    },
  );

  it.each([
    ['on a sibling, at the nearer end of its branch', 4, 1, 'aebcd'],
    ['on a sibling, at the nearer end of its branch', -4, -1, 'abecd'],
    ['beside its text, on that side of it', 18, 1, 'abecd'],
    ['beside its text, on that side of it', -18, -1, 'aebcd'],
  ])('finds room where it is dropped %s: %i', (_, distance, direction, after) => {
    const { press, drop, tap, centerOf, topic, machine } = openColumn();
    changeText(topic('e'), 'a text that is longer than that of the others');
    for (const text of ['1', '2', '3', '4']) typeTopic(topic('b'), text);
    for (const { box } of topic('b').children) box.setCenter(box.center.plus(new Point(0, 70 * direction)));
    const place = centerOf('b').plus(new Point(0, distance));
    press('e');
    drop(place);
    if (machine.isInState('ReParentMenuState')) tap(FREE);
    expect(names.toSorted((one, other) => centerOf(one).y - centerOf(other).y).join('')).toBe(after);
  });

  it('finds room near where it is dropped on a subtopic of its sibling, and put beside that', () => {
    const { map, press, drop, tap, centerOf, topic } = openColumn();
    const [first] = ['1', '2', '3'].map((text) => typeTopic(topic('b'), text));
    const place = defined(first).box.center;
    press('e');
    drop(place);
    tap(FREE);
    expect(coveredTopics(map)).toEqual([]);
    expect(centerOf('e').distanceTo(place)).toBeLessThan(60);
  });

  it('stays exactly where it is dropped, on what is hidden below a sibling, or with hidden subtopics of its own', () => {
    const { press, drop, centerOf, topic } = openColumn();
    for (const name of ['b', 'e']) {
      for (const text of ['1', '2', '3']) typeTopic(topic(name), text);
      toggleFolded(topic(name));
    }
    const place = defined(topic('b').children[1]).box.center;
    press('d');
    drop(place);
    expect(centerOf('d')).toEqual(place);
    const beside = centerOf('b').minus(place.minus(centerOf('b')));
    press('e');
    drop(beside);
    expect(centerOf('e')).toEqual(beside);
  });

  it('stays beside a sibling that stands far from the others', () => {
    const { press, drop, centerOf, topic } = openColumn();
    topic('e').box.setCenter(new Point(350, 500));
    press('a');
    drop(centerOf('e').plus(new Point(5, -18)));
    expect(centerOf('e').y - centerOf('a').y).toBeCloseTo(40, 0);
  });

  it('stays beside a sibling with a large branch, also when that is folded and unfolded', () => {
    const { map, press, drop, centerOf, topic, places } = openColumn();
    for (let count = 0; count < 8; count++) {
      selectOnly(map, topic('a'));
      createTopicForUser(map, NewTopicKind.child);
    }
    press('e');
    drop(centerOf('a').plus(new Point(5, 18)));
    expect(centerOf('e').y - centerOf('a').y).toBeLessThan(60);
    const before = places();
    for (let press = 0; press < 2; press++) toggleFolded(topic('a'));
    expect(places()).toEqual(before);
  });

  it('goes where its middle is, though its long text reaches above the next sibling', () => {
    const { press, drop, centerOf, topic } = openColumn();
    changeText(topic('e'), 'a\ntext\nof\nfive\nlines');
    press('e');
    drop(centerOf('b').plus(new Point(5, 18)));
    const seen = names.toSorted((one, other) => centerOf(one).y - centerOf(other).y);
    expect(seen.join('')).toBe('abecd');
  });

  it.each([
    ['a sibling that makes room', ['e'], 'a'],
    ['one of several topics that are dropped together', ['a', 'b'], 'd'],
  ])('makes the callout of a boundary follow %s', (_, [held = '', ...others], target) => {
    const { machine, map, drop, topic, centerOf, movedAfterUndo } = openColumn();
    const boundary = createBoundary(map, [topic('b')]);
    if (boundary) selectOnly(map, boundary);
    const remark = createTopicForUser(map, NewTopicKind.callout);
    const apart = () => String(remark?.box.center.minus(centerOf('b')));
    const before = apart();
    selectOnly(map, topic(held));
    for (const other of others) selectionAdd(map, topic(other));
    machine.go('DragSelectionState', topic(held), centerOf(held));
    drop(centerOf(target).plus(new Point(5, 18)));
    expect(apart()).toBe(before);
    movedAfterUndo();
    expect(apart()).toBe(before);
  });

  it('finds room together with others that are selected', () => {
    const { machine, map, topic, drop, centerOf, column, places, movedAfterUndo, steps } = openColumn();
    const before = places();
    selectOnly(map, topic('a'));
    selectionAdd(map, topic('b'));
    machine.go('DragSelectionState', topic('b'), centerOf('b'));
    drop(centerOf('d').plus(new Point(5, 18)));
    expect(column()).toEqual(['c -80', 'd -40', 'a 0', 'b 40', 'e 80']);
    expect(steps).toEqual([[EditKind.method_Switch_Selected_Position]]);
    movedAfterUndo();
    expect(places()).toEqual(before);
  });

  it.each([
    ['with all that hangs on it', { A: -29, a: -82, b: -33, c: 23, B: 124, d: 72, e: 121, f: 176 }, -18],
    [
      'though its rows would fit between theirs',
      { A: -250, a: -306, b: -250, c: -194, B: 0, d: -56, e: 0, f: 56 },
      84,
    ],
  ])('finds room %s', (_, heights, down) => {
    const { map, press, drop, topic, centerOf } = open(
      'C\n  A\n    a\n    b\n    c\n  B\n    d\n    e\n    f',
    );
    for (const [name, y] of Object.entries(heights))
      topic(name).box.setCenter(new Point(name < 'a' ? 155 : 258, y));
    press('A');
    drop(centerOf('B').plus(new Point(5, down)));
    expect(crowdedBranches(map)).toEqual([]);
  });

  it('moves only those that it passes, also where a user has arranged the column', () => {
    const { press, drop, topic, centerOf } = open('C\n  T\n    a\n    b\n    c\n    d');
    topic('T').box.setCenter(new Point(150, 0));
    for (const [row, name] of [...'abcd'].entries()) topic(name).box.setCenter(new Point(300, 40 * row));
    press('b');
    drop(centerOf('c').plus(new Point(0, 14)));
    expect([...'acbd'].map((name) => Math.round(centerOf(name).y))).toEqual([0, 40, 80, 120]);
  });

  it.each([
    ['below', 'A1', 'A2', 30, 'A2 A1 B', 'A1'],
    ['above', 'B2', 'B1', -30, 'A B2 B1', 'B2'],
    ['below with a long text', 'A1', 'A2', 58, 'A2 A1 B', 'a text\nof three\nlines'],
  ])('finds room at the end %s, where the next branch stands', (_, held, last, down, seen, text) => {
    const { press, drop, map, topic, centerOf, movedAfterUndo } = open(
      'C\n  A\n    A1\n    A2\n  B\n    B1\n    B2',
    );
    changeText(topic(held), text);
    const heights = { A: -50, A1: -70, A2: -30, B: 50, B1: 30, B2: 70 };
    for (const [name, y] of Object.entries(heights))
      topic(name).box.setCenter(new Point(name.length > 1 ? 300 : 200, 0.8 * y));
    const before = map.topics.map(({ box }) => String(box.center));
    press(held);
    drop(new Point(topic(last).box.rect.left + topic(held).box.rect.width / 2, centerOf(last).y + down));
    expect(coveredTopics(map)).toEqual([]);
    const names = seen.split(' ');
    expect(names.toSorted((one, other) => centerOf(one).y - centerOf(other).y)).toEqual(names);
    movedAfterUndo();
    expect(map.topics.map(({ box }) => String(box.center))).toEqual(before);
  });

  it('finds room at the end also where it is dropped on a text there, and put beside that', () => {
    const rows = ['A1', 'A2', 'B1', 'B2', 'B3', 'B4', 'B5'];
    const [own, next] = [rows.slice(0, 2), rows.slice(2)].map((names) => names.join('\n    '));
    const { press, drop, tap, map, topic, centerOf } = open(`C\n  A\n    ${own}\n  B\n    ${next}`);
    for (const [row, name] of rows.entries()) topic(name).box.setCenter(new Point(300, 28 * row));
    topic('A').box.setCenter(new Point(200, 14));
    topic('B').box.setCenter(new Point(200, 112));
    press('A1');
    drop(centerOf('B1'));
    tap(FREE);
    expect(coveredTopics(map)).toEqual([]);
    expect(topic('A1').box.rect.left).toBeCloseTo(topic('A2').box.rect.left);
  });

  it.each([
    [5, 18],
    [-500, 0],
  ])('stays where it is dropped when it was moved without its branch: %i, %i from its sibling', (x, y) => {
    const { press, drop, centerOf, moved } = open('C\n  A\n    a\n    b\n  B');
    press('A', 1251);
    const place = centerOf('B').plus(new Point(x, y));
    drop(place);
    expect(centerOf('A').equals(place)).toBe(true);
    expect(moved()).toEqual(['A']);
  });

  it.each<[string, string, Record<string, [x: number, y: number]>]>([
    ['beside the long line of a sibling', 'C\n  A\n    a\n  B', { a: [480, 400], B: [420, 180] }],
    [
      'on the other side of its topic, below the next branch',
      'C\n  A\n    B\n  D\n    d',
      { A: [300, 0], D: [300, 100], d: [420, 100], B: [520, 200] },
    ],
    [
      'below another tree, which its line crosses',
      'C\nF\n  B\n  D',
      { C: [0, 0], F: [-100, -200], D: [50, -180], B: [120, 260] },
    ],
  ])('may be dropped into free room %s, and nothing else moves', (_, outline, { B = [0, 0], ...others }) => {
    const { map, press, drop, topic } = open(outline);
    for (const [name, [x, y]] of Object.entries(others)) topic(name).box.setCenter(new Point(x, y));
    topic('B').box.setCenter(new Point(200, -40));
    const places = () => map.topics.map(({ box }) => String(box.center));
    const before = places();
    press('B');
    drop(new Point(...B));
    expect(places()).toEqual(before.with(map.topics.indexOf(topic('B')), String(new Point(...B))));
  });

  it('leaves no gap in the column when it gets another parent', () => {
    const { press, drop, centerOf, column, places, movedAfterUndo, keys } = openColumn();
    const before = places();
    keys.shift = true;
    press('b');
    drop(centerOf('F'));
    expect(column()).toEqual(['a -60', 'c -20', 'd 20', 'e 60']);
    movedAfterUndo();
    expect(places()).toEqual(before);
  });
});

it('a topic that covers nothing stays exactly where it is dropped, also between the rows of another branch and with Shift', () => {
  const { topic, keys, press, drop, centerOf } = open('C\n  A\n    a\n  B\n    d\n    e');
  for (const [name, x, y] of [
    ['A', 300, 100],
    ['a', 400, 100],
    ['B', 300, 300],
    ['d', 400, 280],
    ['e', 400, 340],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  const place = new Point(403, 310);
  keys.shift = true;
  press('a');
  drop(place);
  expect(topic('a').parent).toBe(topic('A'));
  expect(centerOf('a').equals(place)).toBe(true);
});

describe('a topic that is dropped between the rows of another branch', () => {
  const dropBetweenRows = (ring: number, y = 400) => {
    const opened = open('C\n  A\n    a\n    b\n    c\n  B\n    d\n    e\n    f\n  D\n    g\n    h\n    i');
    const { topic, map, press, drag, drop, tap, comeToRest } = opened;
    topic('C').box.setCenter(new Point(150, 260));
    for (const [index, name] of [...'ABD'].entries())
      topic(name).box.setCenter(new Point(300, 140 + 120 * index));
    for (const [row, name] of [...'abcdefghi'].entries())
      topic(name).box.setCenter(new Point(400, 100 + 40 * row));
    const place = new Point(405, y);
    press('a');
    drag(place);
    expect(map.overlays.dropTarget).toBe(topic('D'));
    drop(place);
    tap(place.plus(new Point(ring, 0)));
    comeToRest();
    const expectRows = (names: string) => {
      const { children } = topic('D');
      expect(children.map(({ text }) => text.getValue()).join('')).toBe(names);
      expect(children.toSorted((one, other) => one.box.center.y - other.box.center.y)).toEqual(children);
      expect(coveredTopics(map)).toEqual([]);
    };
    return { ...opened, place, expectRows };
  };

  it('can become a subtopic in that row', () => {
    const { expectRows, stack, comeToRest } = dropBetweenRows(30);
    expectRows('ghai');
    stack.undo();
    comeToRest();
    expectRows('ghi');
    stack.redo();
    comeToRest();
    expectRows('ghai');
  });

  it('can become the first subtopic there', () => dropBetweenRows(30, 326).expectRows('aghi'));

  it('can stay with its parent, and goes to the nearest free place', () => {
    const { expectRows, topic, place } = dropBetweenRows(50);
    expectRows('ghi');
    expect(topic('a').parent).toBe(topic('A'));
    expect(topic('a').box.center.distanceTo(place)).toBeLessThan(60);
  });
});

it.each([
  ['the first subtopic, up to the longer text above its parent', 'd', 0],
  ['a callout, partly on a topic of another branch', 'note', 1],
])('asks nothing and stays in its branch: %s', (_, name, covered) => {
  const { map, topic, press, drop, centerOf, machine } = open('C\n  A\n  B\n  D\n    d\n    e\n    (note)');
  changeText(topic('B'), 'a text that is longer than that of the others');
  for (const [name, x, y] of [
    ['C', 100, 230],
    ['A', 300, 160],
    ['B', 300, 230],
    ['D', 300, 300],
    ['d', 400, 280],
    ['e', 400, 320],
    ['note', 600, 400],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  const { right, bottom } = topic('B').box.rect;
  press(name);
  drop(new Point(Math.min(right, centerOf(name).x), bottom + 5));
  expect(machine.isInState('ReParentMenuState')).toBe(false);
  expect(topic('D').children).toEqual([topic('d'), topic('e')]);
  expect(coveredTopics(map)).toHaveLength(covered);
});

it('asks nothing when a subtopic is moved closer to its parent, onto the end of that', () => {
  const { topic, press, drop, machine } = open('C\n  A long text\n    a');
  topic('C').box.setCenter(new Point(100, 200));
  topic('A long text').box.setCenter(new Point(300, 200));
  const { right, bottom } = topic('A long text').box.rect;
  press('a');
  drop(new Point(right + 5, bottom + 5));
  expect(machine.isInState('ReParentMenuState')).toBe(false);
});

it.each<[string, { left: number; y: number; text?: string }, string | undefined]>([
  [
    'the parent of the column where its text begins, though it covers only topics of the next one',
    { left: 410, y: 200, text: 'a long text' },
    'B',
  ],
  ['the topic of the column with which it is in line', { left: 490, y: 160 }, 'd'],
  ['the same, at the height of its own siblings', { left: 490, y: 38 }, 'd'],
  ['their common parent beside its own parent', { left: 290, y: 70 }, 'C'],
  ['the parent of the last topic of a column, partly on that', { left: 410, y: 280 }, 'B'],
  ['no other parent below a column, on nothing', { left: 410, y: 300 }, undefined],
  ['no other parent among its siblings', { left: 410, y: 25, text: 'a long text' }, undefined],
  ['no other parent partly on what hangs on them', { left: 490, y: 93 }, undefined],
  ['no other parent below them', { left: 410, y: 125 }, undefined],
  ['no other parent out of line with all columns', { left: 620, y: 210 }, undefined],
])('a dragged topic is offered %s', (_, { left, y, text = 'c' }, target) => {
  const columns = [
    [300, { A: 50, B: 210 }],
    [400, { a: 0, b: 50, [text]: 100, d: 160, e: 260 }],
    [480, { f: 20, b1: 75, g: 180, h: 240, i: 280 }],
  ] as const;
  const { topic, map, press, drag } = open(
    `C\n  A\n    a\n    b\n      b1\n    ${text}\n  B\n    d\n      f\n      g\n    e\n      h\n      i`,
  );
  for (const [x, heights] of columns)
    for (const [name, height] of Object.entries(heights)) topic(name).box.setPosition(new Point(x, height));
  press(text);
  const { width, height } = topic(text).box.rect;
  drag(new Point(left + width / 2, y + height / 2));
  expect(map.overlays.dropTarget?.text.getValue()).toBe(target);
});

it('a topic with a long text is offered the next branch between the first two rows there, though its own column is near', () => {
  const { topic, map, press, drag } = open('C\n  A\n    a\n    b\n  B\n    d\n    e');
  changeText(topic('a'), 'a text\nof three\nlines');
  const heights = { a: 0, b: 80, A: 40, d: 128, e: 168, B: 148 };
  for (const [name, y] of Object.entries(heights))
    topic(name).box.setPosition(new Point(name < 'a' ? 300 : 400, y));
  press('a');
  const between = (topic('d').box.rect.bottom + topic('e').box.rect.top) / 2;
  drag(new Point(400 + topic('a').box.rect.width / 2, between));
  expect(map.overlays.dropTarget).toBe(topic('B'));
});

describe('floating topics in a column', () => {
  function openColumn() {
    const hands = open('C\nF\nG\nH\nI\nJ\nK');
    const { topic, stack, comeToRest } = hands;
    const { height } = topic('F').box.rect;
    for (const [index, each] of [...'FGHIJ'].entries())
      topic(each).box.setPosition(new Point(600, 200 + (height + 8) * index));
    topic('K').box.setPosition(new Point(800, 200));
    const placesOf = (names: string) => [...names].map((name) => String(topic(name).box.position));
    const before = placesOf('FGHIJK');
    const order = () => [...'FGHIJK'].sort((a, b) => topic(a).box.center.y - topic(b).box.center.y).join('');
    const expectUndone = () => {
      stack.undo();
      comeToRest();
      expect(placesOf('FGHIJK')).toEqual(before);
    };
    return { ...hands, height, placesOf, order, expectUndone };
  }

  it.each([
    ['J', 'F', 4, 'FJGHIK'],
    ['F', 'H', 4, 'GHFIJK'],
    ['K', 'G', 0, 'FGKHIJ'],
    ['K', 'G', 8, 'FGKHIJ'],
    ['H', 'F', -10, 'FHGIJK'],
  ])(
    'take in one that is dropped between them, and only those below make room: %s at %s, %i',
    (name, row, distance, expected) => {
      const { topic, map, press, drop, tap, machine, comeToRest, height, placesOf, order, expectUndone } =
        openColumn();
      const above = expected.slice(0, expected.indexOf(name));
      const placesAbove = placesOf(above);
      const tops = new Map(map.floats.map((each) => [each, each.box.rect.top]));
      const { left, bottom } = topic(row).box.rect;
      const place = new Point(left + 30, bottom + distance);
      press(name);
      drop(place);
      // On a text, a question comes first.
      if (machine.isInState('ReParentMenuState')) tap(FREE);
      comeToRest();
      expect(order().replace('K', '')).toBe(expected.replace('K', ''));
      expect(placesOf(above)).toEqual(placesAbove);
      expect(topic(name).box.center.distanceTo(place)).toBeLessThan(height + 8);
      for (const [each, top] of tops)
        if (each !== topic(name)) expect(Math.abs(each.box.rect.top - top)).toBeLessThan(height + 8);
      expect(coveredTopics(map)).toEqual([]);
      expectUndone();
    },
  );

  it.each([
    ['beside them', 670, 250],
    ['right below the last one', 625, 405],
    ['far away', 1200, 600],
  ])('leave one exactly where it is dropped into free room, and stay themselves: %s', (_, x, y) => {
    const { topic, press, drop, comeToRest, placesOf, expectUndone } = openColumn();
    const before = placesOf('FGIJK');
    press('H');
    drop(new Point(x, y));
    comeToRest();
    expect(topic('H').box.center).toEqual(new Point(x, y));
    expect(placesOf('FGIJK')).toEqual(before);
    expectUndone();
  });

  it.each(['alone', 'with another one'])(
    'come back when the one for which they have made room is dragged away %s',
    (how) => {
      const { map, topic, press, drop, machine, centerOf, comeToRest, placesOf } = openColumn();
      const before = placesOf('FGHIJ');
      press('K');
      drop(topic('F').box.rect.bottomLeft.plus(new Point(20, 4)));
      comeToRest();
      selectOnly(map, how === 'alone' ? topic('K') : createFloatingTopic(map, new Point(1000, 200)));
      machine.go('DragSelectionState', topic('K'), centerOf('K'));
      drop(new Point(1200, 600));
      comeToRest();
      expect(placesOf('FGHIJ')).toEqual(before);
    },
  );

  it('have a shorter topic to the right of the longer one on which it is hung, as other details', () => {
    const { topic, press, drop, tap, centerOf, comeToRest } = openColumn();
    changeText(topic('G'), 'some words');
    comeToRest();
    press('I');
    drop(centerOf('G'));
    tap(centerOf('G'));
    comeToRest();
    expect(topic('I').parent).toBe(topic('G'));
    expect(topic('I').box.rect.left).toBeGreaterThan(topic('G').box.rect.right);
  });

  it('keep their order when a long text is dropped on the first one', () => {
    const { topic, press, drop, centerOf, comeToRest, order, expectUndone } = openColumn();
    changeText(topic('K'), 'a text of several lines '.repeat(9));
    press('K');
    drop(centerOf('F').minus(new Point(0, 15)));
    comeToRest();
    expect(order()).toBe('KFGHIJ');
    expectUndone();
  });

  it.each<[string, (hands: Opened) => void]>([
    [
      'is deleted',
      ({ map, topic }) => {
        selectOnly(map, topic('G'));
        deleteSelected(map);
      },
    ],
    ['hangs on another topic', ({ topic }) => reparentInPlace(topic('G'), topic('C'))],
  ])('stay where they are when one of them %s', (_, take) => {
    const hands = openColumn();
    const before = hands.placesOf('FHIJ');
    take(hands);
    hands.comeToRest();
    expect(hands.placesOf('FHIJ')).toEqual(before);
    hands.expectUndone();
  });
});

describe('a topic that is dropped on another one', () => {
  it('becomes a subtopic only by a tap on the inner ring of the menu, or in its middle', () => {
    for (const [distance, kind] of [
      [10, EditKind.method_Switch_Topic_Parent],
      [30, EditKind.method_Switch_Topic_Parent],
      [50, EditKind.method_Switch_Topic_Position],
    ] as const) {
      const { press, drop, centerOf, tap, steps, map, movedAfterUndo, comeToRest, machine, topic } = open();
      press('F');
      const target = centerOf('B');
      drop(target);
      expect(map.overlays.reParentMenu?.equals(target)).toBe(true);
      expect(steps).toEqual([]);
      tap(target.plus(new Point(distance, 0)));
      comeToRest();
      expect(steps).toEqual([[kind]]);
      // Wherever the topic goes, it doesn't cover the other one.
      expect(topic('F').box.rect.isIntersecting(topic('B').box.rect)).toBe(false);
      expect(map.overlays.reParentMenu).toBeNull();
      expect(machine.isInState('ReParentMenuState')).toBe(false);
      expect(movedAfterUndo()).toEqual([]);
    }
  });

  it('comes where the next new topic of the central one would, also if it was dragged from the other side', () => {
    const { press, drop, centerOf, tap, topic, comeToRest } = open();
    topic('F').box.setCenter(centerOf('C').minus(new Point(300, 150)));
    press('F');
    drop(centerOf('C'));
    tap(centerOf('C'));
    comeToRest();
    expect(topic('F').parent).toBe(topic('C'));
    expect(centerOf('F').x).toBeGreaterThan(centerOf('C').x);
  });

  it('becomes a subtopic also by a long press on the ring', () => {
    const { press, drop, centerOf, gesture, steps, topic, machine } = open();
    press('F');
    const { x, y } = centerOf('B');
    drop(centerOf('B'));
    for (const name of ['touch', 'hold', 'release'] as const) gesture(name, x + 30, y);
    expect([topic('F').parent, steps]).toEqual([topic('B'), [[EditKind.method_Switch_Topic_Parent]]]);
    expect(machine.isInState('ReParentMenuState')).toBe(false);
  });

  it('is brought into view at its new place, also if its parent is at the edge', () => {
    const { press, drop, centerOf, tap, topic, viewport, comeToRest } = open();
    const { box } = topic('B');
    const { right, height } = viewport.visibleArea;
    box.setPosition(new Point(right - box.rect.width - 5, height / 2));
    press('F');
    drop(centerOf('B'));
    tap(centerOf('B').minus(new Point(30, 0)));
    comeToRest();
    expect(viewport.visibleArea.contains(topic('F').box.rect.bottomRight)).toBe(true);
  });

  it('becomes a subtopic at once with Shift, unless the other one is in its own branch', () => {
    const { press, drop, centerOf, steps, keys, topic, comeToRest } = open();
    keys.shift = true;
    press('F');
    drop(centerOf('B'));
    comeToRest();
    expect(topic('F').parent).toBe(topic('B'));
    press('B');
    drop(centerOf('F'));
    comeToRest();
    expect(steps).toEqual([[EditKind.method_Switch_Topic_Parent], [EditKind.method_Switch_Topic_Position]]);
  });

  it('opens the folded branch that it joins, in the same undo step', () => {
    const { press, drop, centerOf, keys, topic, comeToRest, steps, stack } = open();
    toggleFolded(topic('A'));
    keys.shift = true;
    press('F');
    drop(centerOf('A'));
    comeToRest();
    const seen = () => ['F', 'A1'].map((name) => topic(name).isVisible);
    expect([seen(), steps.length]).toEqual([[true, true], 2]);
    stack.undo();
    expect([seen(), topic('F').parent]).toEqual([[true, false], null]);
    stack.redo();
    expect([seen(), topic('F').parent]).toEqual([[true, true], topic('A')]);
  });

  it('goes back by Escape and records nothing; keys for writing do nothing, others leave it there and do their work', () => {
    const { press, drop, centerOf, key, type, steps, moved, comeToRest, machine } = open();
    press('F');
    drop(centerOf('B'));
    key('kb_esc_down');
    expect([moved(), steps]).toEqual([[], []]);
    press('F');
    drop(centerOf('B'));
    // Typing a text and correcting it doesn't close the menu.
    for (const keys of ['Character', 'Space', 'Backspace', 'Delete'] as const) type(keys);
    expect(machine.isInState('ReParentMenuState')).toBe(true);
    type('Tab');
    comeToRest();
    expect([moved(), steps]).toEqual([['F'], [[EditKind.method_Switch_Topic_Position]]]);
  });

  it('blocks changes by others only for the two topics that the menu is about', () => {
    const { press, drop, centerOf, machine, topic, tap } = open();
    press('A');
    drop(centerOf('B'));
    const items = [undefined, topic('A1'), topic('B'), topic('F')];
    expect(items.map((item) => machine.isBusyWith(item))).toEqual([false, true, true, false]);
    // Another user makes the target a child of the topic that was dropped there.
    setParent(topic('B'), topic('A1'));
    tap(centerOf('B').plus(new Point(30, 0)));
    expect(topic('A').parent).toBe(topic('C'));
  });

  it('is recorded as moved before anything else is edited', () => {
    const { press, drop, centerOf, map, topic, steps, stack, comeToRest, moved, machine } = open();
    press('F');
    drop(centerOf('B'));
    selectOnly(map, topic('B'));
    // A native host has tools of its own, which work at any time.
    fontCommands.changeFontSize(map, 60);
    expect([steps.map(([kind]) => kind), machine.isInState('ReParentMenuState')]).toEqual([
      [EditKind.method_Switch_Topic_Position, EditKind.property_Change_Font_font_size],
      false,
    ]);
    stack.undo();
    stack.undo();
    comeToRest();
    expect(moved()).toEqual([]);
  });

  it('is recorded as moved when the menu is closed without an answer', () => {
    for (const giveUp of ['quit', 'goIdle'] as const) {
      const { press, drop, centerOf, machine, movedAfterUndo, steps } = open();
      press('F');
      drop(centerOf('B'));
      machine.cancelPress();
      expect(steps).toEqual([]);
      machine[giveUp]();
      expect(steps).toEqual([[EditKind.method_Switch_Topic_Position]]);
      expect(movedAfterUndo()).toEqual([]);
    }
  });
});

it('flies on after a swipe; the map has its final place at once', () => {
  const { press, drag, gesture, centerOf, steps, machine, movedAfterUndo } = open();
  press('F');
  drag(FREE);
  gesture('swipe', FREE.x, FREE.y, { deltaTime: 100, angle: 180 });
  gesture('dragend', FREE.x, FREE.y);
  gesture('release', FREE.x, FREE.y);
  expect(machine.isInState('DragTopicState')).toBe(false);
  expect(centerOf('F').equals(new Point(500, 600))).toBe(true);
  expect(steps).toEqual([[EditKind.method_Switch_Topic_Position]]);
  expect(movedAfterUndo()).toEqual([]);
});

it('stays in view after the swipe of a finger', () => {
  const { press, drag, gesture, topic, viewport } = open();
  press('F');
  drag(FREE);
  gesture('swipe', 100, FREE.y, { deltaTime: 100, angle: 180, isFinger: true });
  const { left, right } = topic('F').box.rect;
  expect([left > 0, right < viewport.windowSize.width]).toEqual([true, true]);
});

it('records a drag that is interrupted', () => {
  const { press, drag, machine, steps, movedAfterUndo } = open();
  press('F');
  drag(FREE);
  machine.cancelPress();
  expect(steps).toEqual([[EditKind.method_Switch_Topic_Position]]);
  expect(movedAfterUndo()).toEqual([]);
});

it('goes on after an undo, which takes back the drag until then', () => {
  const { press, drag, drop, machine, stack, steps, comeToRest, centerOf, movedAfterUndo } = open();
  press('F');
  drag(FREE);
  machine.quit();
  stack.undo();
  comeToRest();
  expect(centerOf('F').distanceTo(FREE)).toBeGreaterThan(100);
  drop(FREE);
  expect(centerOf('F').equals(FREE)).toBe(true);
  expect(steps.filter(([kind]) => kind === EditKind.method_Switch_Topic_Position)).toHaveLength(2);
  expect(movedAfterUndo()).toEqual([]);
});

it('records nothing for a press that moved nothing', () => {
  const { press, machine, steps } = open();
  press('F');
  machine.cancelPress();
  expect(steps).toEqual([]);
});

it('moves selected topics together, and nothing else, as one undo', () => {
  const { machine, map, topic, centerOf, drop, moved, steps, movedAfterUndo } = open();
  selectOnly(map, topic('A'));
  const offset = centerOf('A').minus(centerOf('B'));
  // The pressed topic joins the selection.
  machine.go('DragSelectionState', topic('B'), centerOf('B'));
  drop(FREE);
  expect(centerOf('A').equals(FREE.plus(offset))).toBe(true);
  expect(moved()).toEqual(['A', 'B']);
  expect(steps).toEqual([[EditKind.method_Switch_Selected_Position]]);
  expect(movedAfterUndo()).toEqual([]);
});

it.each([
  ['on another one hide no text: they go to the nearest free place as one piece', true],
  ['close beside another one stay there', false],
])('selected topics that are dropped %s', (_, moves) => {
  const { machine, map, topic, centerOf, drop, movedAfterUndo } = open('C\n  A\n    a\n    b\nF');
  for (const [name, x, y] of [
    ['a', 300, 100],
    ['b', 300, 140],
    ['F', 700, 400],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  const places = map.topics.map(({ box }) => String(box.center));
  selectOnly(map, topic('b'));
  machine.go('DragSelectionState', topic('a'), centerOf('a'));
  const place = new Point(700, topic('F').box.rect.bottom + topic('a').box.rect.height / 2 + 1);
  drop(moves ? centerOf('F') : place);
  expect(coveredTopics(map)).toEqual([]);
  expect(String(centerOf('b').minus(centerOf('a')))).toBe('0,40');
  expect(centerOf('a').equals(place)).toBe(!moves);
  expect(centerOf('F')).toEqual(new Point(700, 400));
  expect(centerOf('a').distanceTo(centerOf('F'))).toBeLessThan(60);
  movedAfterUndo();
  expect(map.topics.map(({ box }) => String(box.center))).toEqual(places);
});

it('floating topics that cover each other stay so when they are moved together', () => {
  const { machine, map, topic, centerOf, drop, comeToRest } = open('C\nF\nG');
  const offset = new Point(5, 15);
  topic('G').box.setCenter(centerOf('F').plus(offset));
  selectOnly(map, topic('G'));
  machine.go('DragSelectionState', topic('F'), centerOf('F'));
  drop(FREE);
  comeToRest();
  expect(centerOf('G').minus(centerOf('F'))).toEqual(offset);
});

it('takes along what a folded topic hides when several are moved together', () => {
  const { machine, map, topic, centerOf, drop, comeToRest } = open();
  toggleFolded(topic('A'));
  comeToRest();
  selectOnly(map, topic('A'));
  const offset = centerOf('A1').minus(centerOf('A'));
  machine.go('DragSelectionState', topic('B'), centerOf('B'));
  drop(FREE);
  toggleFolded(topic('A'));
  comeToRest();
  expect(centerOf('A1').minus(centerOf('A')).distanceTo(offset)).toBeLessThan(1);
});

it('moves a single selected topic with its branch', () => {
  const { machine, topic, centerOf, drop, steps } = open();
  const offset = centerOf('A1').minus(centerOf('A'));
  machine.go('DragSelectionState', topic('A'), centerOf('A'));
  drop(FREE);
  expect(centerOf('A1').equals(FREE.plus(offset))).toBe(true);
  expect(steps).toEqual([[EditKind.method_Switch_Topic_Position]]);
});

it.each<[string, readonly [name: string, x: number, y: number][], string]>([
  ['above its siblings', [['D', 0, -150]], 'DABE'],
  ['between two of them', [['E', 20, -90]], 'ABED'],
  ['a little, and to the side', [['B', 90, 20]], 'ABDE'],
  ['to the other side', [['B', -600, 100]], 'ABDE'],
  [
    'to the other side, below one that is there',
    [
      ['D', -600, 0],
      ['A', -600, 200],
    ],
    'BDAE',
  ],
  [
    'to the height of another one, with one on the other side',
    [
      ['D', -600, 0],
      ['E', 200, -66],
    ],
    'ABDE',
  ],
  [
    'below them, with one on the other side',
    [
      ['D', -600, 0],
      ['A', 20, 400],
    ],
    'BDEA',
  ],
  [
    'above the one on the other side',
    [
      ['D', -600, 0],
      ['E', -600, -200],
    ],
    'ABED',
  ],
])('siblings have the order in which they are seen after one was moved %s', (_, ways, after) => {
  const { press, drop, centerOf, map, topic, stack, comeToRest } = open('C\n  A\n  B\n  D\n  E');
  topic('C').box.setCenter(new Point(0, 150));
  const order = () => map.central?.children.map(({ text }) => text.getValue()).join('');
  for (const [name, x, y] of ways) {
    press(name);
    drop(centerOf(name).plus(new Point(x, y)));
    comeToRest();
  }
  expect(order()).toBe(after);
  for (const _way of ways) stack.undo();
  expect(order()).toBe('ABDE');
  for (const _way of ways) stack.redo();
  expect(order()).toBe(after);
});
