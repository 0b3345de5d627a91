import { describe, expect, it, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { removeItem } from '../../history/removeItem.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { moveBy } from '../../model/live/placement/placement.ts';
import { selectionAdd, selectionClear, selectOnly } from '../../model/live/selection.ts';
import { coveredTopics } from '../../model/live/testing/tidiness.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { IndicatorType } from '../../model/properties/viewEnums.ts';
import { WheelArgs } from '../machine/events.ts';
import { ReaderIdleState } from './readerIdleState.ts';
import { NOWHERE, openIdle } from './testing/idleHands.ts';

const FINGER = { isFinger: true };
const OUTLINE = 'C\n  A\n    A1\n  B\nF';

type Opened = ReturnType<typeof open>;

function open(idle?: Parameters<typeof openIdle>[1]) {
  const hands = openIdle(OUTLINE, idle);
  selectionClear(hands.map);
  hands.log.length = 0;
  return hands;
}

const isMenuShown = ({ map }: Opened) => map.overlays.quickMenu !== null;

describe('a press', () => {
  it.each<[string, (hands: Opened) => void, string[], boolean]>([
    ['selects', ({ click }) => click('A'), ['A'], false],
    [
      'selects another one alone',
      ({ click }) => {
        click('A');
        click('B');
      },
      ['B'],
      false,
    ],
    [
      'of the mouse on the selected one clears the selection',
      ({ click }) => {
        click('A');
        click('A');
      },
      [],
      false,
    ],
    [
      'that is long adds to the selection',
      ({ click, hold }) => {
        click('A');
        hold('B');
      },
      ['A', 'B'],
      false,
    ],
    [
      'that is long takes a selected topic out',
      ({ click, hold }) => {
        click('A');
        hold('A');
      },
      [],
      false,
    ],
    ['of a finger shows the quick menu', ({ click }) => click('F', FINGER), ['F'], true],
    [
      'of a finger on the empty map hides the quick menu',
      ({ click }) => {
        click('F', FINGER);
        click(NOWHERE, FINGER);
      },
      [],
      false,
    ],
    ['of a finger that is long shows no menu', ({ hold }) => hold('F', FINGER), ['F'], false],
  ])('%s', (_, act, selected, hasMenu) => {
    const hands = open();
    act(hands);
    expect(hands.selected()).toEqual(selected);
    expect(isMenuShown(hands)).toBe(hasMenu);
  });

  it('selects lines and boundaries too; on the empty map, it marks the place for a topic until one is selected', () => {
    const { click, map, topic, selected, log, type } = open();
    const relationship = createRelationship(map, topic('B'), topic('F'));
    const boundary = createBoundary(map, [topic('A')]);
    if (!relationship || !boundary) throw new Error('Nothing was made');
    relationship.recalculate();
    const middle = relationship.bezier.pointOnBezier(0.5);
    click(middle);
    expect(selected()).toEqual(['relationship']);
    click(topic('A').box.rect.topLeft.minus(new Point(5, 5)));
    expect(selected()).toEqual(['boundary']);
    click(NOWHERE);
    expect([selected(), map.overlays.placeMark?.getCenter(), log.includes('tap on map')]).toEqual([
      [],
      NOWHERE,
      true,
    ]);
    type('Left');
    expect([selected().length, map.overlays.placeMark]).toEqual([1, null]);
  });

  it.each<[string, boolean, boolean, string]>([
    ['shows its dot while others change topics elsewhere', false, true, 'F'],
    ['does nothing to a tie that somebody else has just brought there', false, false, 'A1'],
    ['does nothing to a tie that has come under the resting mouse', true, false, 'F'],
  ])('on a tie %s', (_, isResting, isShown, moved) => {
    const { click, map, topic } = open();
    map.journal.record(0, 'sync', () => moveBy([topic(moved)], new Point(0, 20)));
    const { from, to } = defined(topic('A1').box.tie);
    click(from.plus(to).dividedBy(2), { isResting });
    expect(map.overlays.tieMenu !== null).toBe(isShown);
  });

  it('on a tie shows its dot and keeps the selection; a second one detaches the topic', () => {
    const { click, map, topic, selected, comeToRest } = open();
    click('B');
    const { from, to } = topic('A1').box.tie ?? {};
    const middle = from?.plus(to ?? from).dividedBy(2) ?? NOWHERE;
    click(middle);
    expect([selected(), map.overlays.tieMenu]).toEqual([['B'], middle]);
    click(middle);
    comeToRest();
    expect([topic('A1').parent, map.overlays.tieMenu]).toEqual([null, null]);
  });
});

it.each([
  ['example.org/a%3bb\tShop;mailto:ada@example.org;', ['open http://example.org/a;b']],
  ['mailto:ada@example.org;', ['open mailto:ada@example.org']],
  ['javascript:alert(1)', []],
  ['Call Ada;C:\\plan.txt;https://example.org;', ['open https://example.org']],
  ['file://notes.txt;https://example.org;', ['open https://example.org']],
  ['topic:6BA7B810-9DAD-11D1-80B4-00C04FD430C8#t;', []],
])('the link indicator opens the first link to the web among %s, and selects nothing', (links, opened) => {
  const { click, topic, selected, log } = open();
  topic('A').link.setValue(links);
  topic('A').box.indicatorAt = () => IndicatorType.link;
  click('A');
  expect(selected()).toEqual([]);
  expect(log.filter((line) => line.startsWith('open '))).toEqual(opened);
});

it('a double tap opens the text of a topic, also where the menu has appeared under the finger, or creates a topic', () => {
  const { click, press, map, log, topic } = open();
  click('A', FINGER);
  press(['touch', 'doubletap', 'release'], 'A', { ...FINGER, isSecondTap: true });
  expect(log).toContain('text box: A');
  const hands = open();
  hands.click(NOWHERE);
  hands.press(['touch', 'doubletap', 'release'], NOWHERE);
  expect(hands.map.lastSelectedTopic?.box.center.distanceTo(NOWHERE)).toBeLessThan(1);
  expect(map.topics).toHaveLength(OUTLINE.split('\n').length);
  expect(topic('A').isSelected).toBe(true);
});

it('a double click just beside a topic creates one that does not cover it, also among lines', () => {
  const { click, press, map, topic, placeOf } = open();
  const beside = placeOf('A').plus(new Point(0, topic('A').box.size.height));
  const amongLines = placeOf('A').plus(placeOf('A1')).times(0.5).plus(new Point(0, 30));
  for (const [place, farthest] of [
    [beside, topic('A').box.size.height],
    [amongLines, 1],
  ] as const) {
    click(place);
    press(['touch', 'doubletap', 'release'], place);
    const made = map.lastSelectedTopic;
    expect(made?.isFloating).toBe(true);
    expect(coveredTopics(map)).toEqual([]);
    expect(made && placeOf(made.box.center).distanceTo(place)).toBeLessThan(farthest);
    map.stack.undo();
  }
});

it('a double tap at the edge of a topic opens its text, although its fold sign has appeared there', () => {
  const { click, press, log, map, topic } = open();
  selectOnly(map, topic('A'));
  const sign = topic('A').box.getFoldSignRect()?.getCenter() ?? NOWHERE;
  selectionClear(map);
  click(sign, FINGER);
  press(['touch', 'doubletap', 'release'], sign, { ...FINGER, isSecondTap: true });
  expect(log).toContain('text box: A');
  expect(topic('A').isFolded).toBe(false);
});

it('changes by others wait while a button is pressed, so that they bring nothing else under it', () => {
  const { press, gesture, machine } = open();
  const isWaitingAfter = (act: () => void) => {
    act();
    return machine.isBusyWith();
  };
  const steps = [
    () => press(['touch'], 'A'),
    () => press(['tap', 'release'], 'A'),
    () => press(['touch', 'hold'], 'A'),
    () => void gesture('drag', NOWHERE.x, NOWHERE.y),
  ];
  expect(steps.map(isWaitingAfter)).toEqual([true, false, true, true]);
});

describe('a drag', () => {
  it('moves the map from the place that was pressed, whatever lies under the pointer by then', () => {
    const { press, gesture, viewport, machine, placeOf } = open();
    press(['touch'], NOWHERE);
    const { x, y } = placeOf('A');
    gesture('drag', x, y);
    expect(viewport.pageFromMap(NOWHERE).distanceTo(new Point(x, y))).toBeLessThan(0.001);
    gesture('dragend', x, y);
    gesture('release', x, y);
    expect(machine.isInState('IdleState')).toBe(true);
  });

  it('by a finger that just misses a topic moves the map, or the topic if it is selected', () => {
    const { gesture, click, map, placeOf, topic } = open();
    const dragBelow = () => {
      const [before, { x, y }] = [topic('B').box.center, placeOf('B')];
      const below = y + (topic('B').box.size.height / 2 + 4) * map.viewport.scale;
      gesture('touch', x, below, FINGER);
      for (const event of ['drag', 'drag', 'dragend', 'release'] as const)
        gesture(event, x, below + 90, FINGER);
      return topic('B').box.center.distanceTo(before) > 50;
    };
    expect(dragBelow()).toBe(false);
    click('B', FINGER);
    expect(dragBelow()).toBe(true);
  });
});

it('a gliding map stops while it is pressed, so that a slow tap hits what was pressed', () => {
  const { topic, viewport, frames, gesture, placeOf, selected } = open();
  viewport.centerMapAt(topic('A').box.center);
  frames.run(100);
  const { x, y } = placeOf('A');
  gesture('touch', x, y, FINGER);
  frames.run(100);
  gesture('tap', x, y, FINGER);
  gesture('release', x, y, FINGER);
  expect(selected()).toEqual(['A']);
  frames.run(300);
  expect(placeOf('A').distanceTo(viewport.freeMiddle)).toBeLessThan(0.001);
});

it('hovering draws a frame only when it changes what is shown', () => {
  const { hover, frames, comeToRest, placeOf } = open();
  const asked = vi.spyOn(frames, 'request');
  const asksOver = ({ x, y }: Point) => {
    comeToRest();
    asked.mockClear();
    hover(x, y);
    return asked.mock.calls.length > 0;
  };
  const near = new Point(1, 1);
  const way = [NOWHERE, NOWHERE.plus(near), placeOf('A'), placeOf('A').plus(near), NOWHERE];
  expect(way.map(asksOver)).toEqual([false, false, true, false, true]);
});

it('keys move the last of several siblings no further down, but do move topics without others above or below them', () => {
  const { map, topic, type, steps } = open();
  const wayOf = (name: string, ...others: string[]) => {
    const { box } = topic(name);
    const before = box.center;
    selectOnly(map, topic(name));
    for (const other of others) selectionAdd(map, topic(other));
    type('Ctrl+Shift+Down');
    return Math.round(box.center.y - before.y);
  };
  expect([wayOf('B'), wayOf('F'), wayOf('B', 'A')]).toEqual([0, 20, 20]);
  topic('A').box.setCenter(topic('B').box.center.plus(new Point(200, 0)));
  expect(wayOf('B')).toBe(20);
  const { method_Switch_Topic_Position: one, method_Switch_Selected_Position: several } = EditKind;
  expect(steps.map(([kind]) => kind)).toEqual([one, several, one]);
});

it('a finger that just misses a topic means that topic: it detaches, folds and creates nothing', () => {
  const { click, press, map, placeOf, topic, selected, log } = open();
  const { box } = topic('A');
  const way = (box.size.width / 2 + 4) * map.viewport.scale;
  for (const aside of [new Point(-way, 0), new Point(way, 0)]) {
    const place = placeOf('A').plus(aside);
    for (let tap = 0; tap < 2; tap++) {
      selectionClear(map);
      click(place, FINGER);
      expect([selected(), map.overlays.tieMenu, topic('A').collapsed.getValue()]).toEqual([
        ['A'],
        null,
        false,
      ]);
    }
    press(['touch', 'doubletap', 'release'], place, { ...FINGER, isSecondTap: true });
    expect([map.topics.length, log.includes('text box: A')]).toEqual([5, true]);
    press(['touch', 'tap', 'release'], NOWHERE, FINGER);
    selectionClear(map);
  }
  click(placeOf('A').minus(new Point(way, 0)));
  expect([selected(), map.overlays.tieMenu]).toEqual([[], expect.any(Point)]);
});

it('a tap on the empty map closes the menu that the mouse has opened', () => {
  const hands = open();
  const { gesture, hover, topic, viewport } = hands;
  const corner = viewport.pageFromMap(topic('F').getQuickMenuPoint(true));
  hover(corner.x + 10, corner.y - 5);
  expect(isMenuShown(hands)).toBe(true);
  gesture('touch', NOWHERE.x, NOWHERE.y, FINGER);
  expect(isMenuShown(hands)).toBe(false);
});

it.each(['B', 'A1'])('the dot on a line goes with its tip when a key deletes the topic %s', (selected) => {
  const { click, hover, type, machine, map, topic } = open();
  const tie = defined(topic('B').box.tie);
  const { x, y } = tie.from.plus(tie.to).dividedBy(2);
  selectOnly(map, topic(selected));
  click(new Point(x, y));
  hover(x, y);
  const { toolTip } = machine.parts.view;
  expect([map.overlays.tieMenu, toolTip.label]).toEqual([new Point(x, y), 'Take it off its parent']);
  type('Delete');
  expect([map.overlays.tieMenu, toolTip.label]).toEqual([null, '']);
});

describe('the menu of a finger', () => {
  const way = new Point(0, 50);
  const takeElsewhere = ({ map, topic }: Opened) =>
    map.journal.record(0, 'sync', () => moveBy([topic('F')], way));

  it('follows its topic when another user moves it, and closes when the topic is deleted', () => {
    const hands = open();
    const { click, topic, map } = hands;
    click('F', FINGER);
    const before = map.overlays.quickMenu;
    takeElsewhere(hands);
    expect(before && map.overlays.quickMenu?.minus(before)).toEqual(way);
    map.journal.record(0, 'sync', () => removeItem(topic('F')));
    expect(isMenuShown(hands)).toBe(false);
  });

  it('closes when its topic is no longer selected, but not under a finger, and does not come back', () => {
    const hands = open();
    hands.click('F', FINGER);
    hands.press(['touch'], NOWHERE, FINGER);
    selectionClear(hands.map);
    expect(isMenuShown(hands)).toBe(true);
    hands.machine.cancelPress();
    selectionClear(hands.map);
    takeElsewhere(hands);
    expect(isMenuShown(hands)).toBe(false);
  });
});

it('the quick menu closes when the pointer goes straight on to the topic, and stays after it has rested', () => {
  vi.useFakeTimers();
  const hands = open();
  const { hover, topic, viewport } = hands;
  const corner = viewport.pageFromMap(topic('F').getQuickMenuPoint(true));
  const goThere = (rest: number) => {
    hover(NOWHERE.x, NOWHERE.y);
    hover(corner.x - 5, corner.y - 5);
    expect(isMenuShown(hands)).toBe(true);
    vi.advanceTimersByTime(rest);
    hover(corner.x - 5, corner.y + 10);
    return isMenuShown(hands);
  };
  expect([goThere(50), goThere(400)]).toEqual([false, true]);
  vi.useRealTimers();
});

it('a hand that slips on a button of the quick menu clicks it', () => {
  const { hover, gesture, topic, viewport } = open();
  const { x, y } = viewport.pageFromMap(topic('B').getQuickMenuPoint(true)).plus(new Point(10, -3));
  hover(x, y);
  for (const name of ['touch', 'drag', 'drag', 'dragend', 'release'] as const)
    gesture(name, name === 'touch' ? x : x - 12, y);
  expect(topic('B').children).toHaveLength(1);
});

it.each([
  ['acts at once for a hand that comes from its topic', 'F', '', false, 1],
  ['acts at once if its topic is selected', 'B', 'F', false, 1],
  ['lets a click through that comes from elsewhere: nobody can have seen it', 'B', 'B', false, 0],
  ['lets a click through when somebody else has just moved its topic there', 'F', 'F', true, 0],
])('a button of the quick menu %s', (_, from, selected, isMoved, made) => {
  vi.useFakeTimers();
  const { hover, click, placeOf, map, topic, viewport } = open();
  if (selected) selectOnly(map, topic(selected));
  hover(placeOf(from).x, placeOf(from).y);
  if (isMoved) map.journal.record(0, 'sync', () => moveBy([topic('F')], new Point(0, 20)));
  vi.advanceTimersByTime(50);
  const { x, y } = viewport.pageFromMap(topic('F').getQuickMenuPoint(true)).plus(new Point(10, -3));
  hover(x, y);
  click(new Point(x, y));
  expect(topic('F').children).toHaveLength(made);
  vi.useRealTimers();
});

it('a button of the quick menu lets a click through that comes from a clicked menu of another topic', () => {
  vi.useFakeTimers();
  const { hover, click, topic, viewport } = open();
  for (const name of ['B', 'F']) {
    const place = viewport.pageFromMap(topic(name).getQuickMenuPoint(true)).plus(new Point(10, -3));
    hover(place.x, place.y);
    if (name === 'B') vi.advanceTimersByTime(400);
    click(place);
    hover(place.x + 1, place.y);
  }
  expect([topic('B').children.length, topic('F').children.length]).toEqual([1, 0]);
  vi.useRealTimers();
});

it.each([
  ['takes the next click after one that came too early', 'tap', 1],
  ['lets both clicks of a double click through', 'doubletap', 0],
] as const)('a button of the quick menu %s', (_, second, made) => {
  vi.useFakeTimers();
  const { hover, press, topic, viewport } = open();
  hover(NOWHERE.x, NOWHERE.y);
  const place = viewport.pageFromMap(topic('F').getQuickMenuPoint(true)).plus(new Point(10, -3));
  for (const name of ['tap', second] as const) {
    vi.advanceTimersByTime(200);
    hover(place.x + 1, place.y);
    press(['touch', name, 'release'], place, { isSecondTap: name === 'doubletap' });
  }
  expect(topic('F').children).toHaveLength(made);
  vi.useRealTimers();
});

it.each<[string, (hands: Opened) => unknown]>([
  ['at once', () => {}],
  [
    'after a text',
    ({ machine, topic }) => [machine.go('TypingState', topic('A')), machine.submitText('Papers')],
  ],
  ['after the view has moved', ({ viewport }) => viewport.panMap(new Point(30, -60))],
  ['after the topic has moved', ({ topic }) => moveBy([topic('C')], new Point(0, 50))],
])('a resting mouse that has clicked "+" can click it again: %s', (_, happens) => {
  const hands = open();
  const { hover, click, map, topic, viewport } = hands;
  const place = viewport.pageFromMap(topic('C').getQuickMenuPoint(true)).plus(new Point(10, 4));
  const before = map.topics.length;
  hover(place.x, place.y - 8);
  for (const isSecondTap of [false, true, false]) {
    click(place, { isSecondTap });
    happens(hands);
  }
  expect(topic('C').children).toHaveLength(2 + 3);
  hover(place.x + 100, place.y);
  click(place);
  expect([map.overlays.clickedMenu, map.topics.length]).toEqual([null, before + 3]);
});

it.each<[string, (hands: Opened, place: Point) => unknown]>([
  [
    'the fold sign',
    ({ click, topic, viewport }) => {
      const { rect, center } = topic('A').box;
      click(viewport.pageFromMap(new Point(rect.right + 3, center.y)));
    },
  ],
  [
    'the place of a topic that was hidden meanwhile',
    ({ click, map, topic, type }, place) => {
      selectOnly(map, topic('C'));
      type('Space');
      click(place);
    },
  ],
])('a click on "+" is over when the next one is on %s', (_, clickAgain) => {
  const hands = open();
  const { hover, click, map, topic, viewport } = hands;
  const place = viewport.pageFromMap(topic('A').getQuickMenuPoint(true)).plus(new Point(10, 4));
  click('A');
  hover(place.x, place.y - 8);
  click(place);
  expect(topic('A').children).toHaveLength(2);
  clickAgain(hands, place);
  expect([topic('A').children.length, map.topics.some(({ isFolded }) => isFolded)]).toEqual([2, true]);
});

it('the quick menu that has stayed under the mouse while the view moved closes when the mouse goes on', () => {
  const { hover, click, map, topic, viewport } = open();
  const place = viewport.pageFromMap(topic('B').getQuickMenuPoint(true)).plus(new Point(10, -4));
  hover(place.x, place.y);
  click(place);
  viewport.panMap(new Point(0, -60));
  hover(place.x + 2, place.y);
  expect(map.overlays.quickMenuItem).toBe(topic('B'));
  hover(place.x + 9, place.y);
  expect(map.overlays.quickMenuItem).not.toBe(topic('B'));
});

it('the quick menu closes when the wheel takes its topic away from the mouse', () => {
  const hands = open();
  const { hover, machine, topic, viewport } = hands;
  const { x, y } = viewport.pageFromMap(topic('F').getQuickMenuPoint(true)).plus(new Point(10, -10));
  hover(x, y);
  expect(isMenuShown(hands)).toBe(true);
  const event = Object.assign(new Event('wheel'), { pageX: x, pageY: y }) as unknown as MouseEvent;
  machine.process('wheel', new WheelArgs(event, 1, 0, 10));
  expect(isMenuShown(hands)).toBe(false);
});

it('a label beside the corner of a topic can be clicked: the menu does not cover it', () => {
  const hands = open();
  const { hover, click, selected, map, topic, viewport } = hands;
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  const corner = topic('F').getQuickMenuPoint(true).minus(new Point(5, 5));
  line.label.isHit = (point) => point.distanceTo(corner) < 1;
  const { x, y } = viewport.pageFromMap(corner);
  hover(x, y);
  expect(isMenuShown(hands)).toBe(false);
  click(new Point(x, y));
  expect(selected()).toEqual(['relationship']);
});

it('a fold sign stays in sight while the pointer is on it, also where that is beside the topic', () => {
  const { hover, map, topic, viewport } = open();
  const { box } = topic('A');
  selectOnly(map, topic('A'));
  const sign = box.getFoldSignRect() ?? box.rect;
  selectionClear(map);
  const { x, y } = viewport.pageFromMap(new Point(sign.right + 1, sign.getCenter().y));
  hover(x, y);
  expect(box.getFoldSignRect()).not.toBeNull();
  hover(x + 30, y);
  expect(box.getFoldSignRect()).toBeNull();
});

it('a fold sign beside the corner of another topic can be pressed: the menu does not cover it', () => {
  const hands = open();
  const { hover, click, map, topic, viewport, comeToRest } = hands;
  selectOnly(map, topic('A'));
  const sign = topic('A').box.getFoldSignRect()?.getCenter() ?? NOWHERE;
  topic('F').box.setPosition(sign.plus(new Point(8, 8)));
  const { x, y } = viewport.pageFromMap(sign);
  hover(x, y);
  expect(isMenuShown(hands)).toBe(false);
  click(new Point(x, y));
  comeToRest();
  expect(topic('A').isFolded).toBe(true);
});

it.each([
  ['the line, as long as nobody can have seen the menu', 50, false, ['boundary']],
  ['the menu after a while', 400, false, ['']],
  ['the menu of the selected topic', 50, true, ['']],
])('a click on a boundary beside a corner means %s', (_, rest, isSelected, result) => {
  vi.useFakeTimers();
  const { hover, click, selected, map, topic, viewport } = open();
  createBoundary(map, [topic('F')]);
  if (isSelected) selectOnly(map, topic('F'));
  const corner = topic('F').getQuickMenuPoint(true);
  const above = viewport.pageFromMap(corner.minus(new Point(5, 3)));
  hover(above.x, above.y);
  vi.advanceTimersByTime(rest);
  const { x, y } = viewport.pageFromMap(corner.plus(new Point(10, 2)));
  hover(x, y);
  click(new Point(x, y));
  expect(selected()).toEqual(result);
  vi.useRealTimers();
});

describe('a map that was opened for reading', () => {
  const openReader = () => open(() => new ReaderIdleState());

  it('opens notes and links by Enter', () => {
    const { key, keys, topic, map, log } = openReader();
    topic('A').link.setValue('example.org;');
    selectOnly(map, topic('A'));
    const openedBy = () => {
      log.length = 0;
      key('kb_enter');
      return log.filter((line) => line.startsWith('open '));
    };
    expect(openedBy()).toEqual(['open http://example.org']);
    topic('A').note.html.setValue('<p>Read me</p>');
    topic('A').box.invalidateMeasures();
    expect(openedBy()).toEqual([]);
    keys.shift = true;
    expect(openedBy()).toEqual(['open http://example.org']);
  });

  it('opens the first link to the web, and lists several', () => {
    vi.useFakeTimers();
    const { key, topic, map, log } = openReader();
    selectOnly(map, topic('A'));
    const openedBy = (links: string) => {
      topic('A').link.setValue(links);
      log.length = 0;
      key('kb_enter');
      vi.runAllTimers();
      return log;
    };
    expect(openedBy('file:///a.txt;a.example\tAbout;')).toEqual(['open http://a.example']);
    expect(openedBy('a.example;mailto:b@c.example;')).toEqual([
      'open http://a.example',
      'doStartLinks: null',
    ]);
    vi.useRealTimers();
  });

  it('can be looked at, and not changed', () => {
    vi.useFakeTimers();
    const { click, press, gesture, key, type, held, topic, selected, steps, log, machine, placeOf, map } =
      openReader();
    click('A');
    expect([selected(), log.some((entry) => entry.startsWith('doStartCustomProperties'))]).toEqual([
      ['A'],
      true,
    ]);
    press(['touch', 'doubletap', 'release'], 'A');
    const before = placeOf('F');
    press(['touch'], 'F');
    gesture('drag', 100, 100);
    gesture('dragend', 100, 100);
    gesture('release', 100, 100);
    for (const keys of ['Character', 'Enter', 'Tab', 'Delete'] as const) type(keys);
    key('kb_ctrl_down');
    expect(machine.isInState('IdleState')).toBe(false);
    expect([placeOf('F'), steps, map.topics.length]).toEqual([before, [], 5]);
    held.add('ctrl');
    press(['touch', 'drag', 'dragend', 'release'], NOWHERE);
    expect(machine.isInState('MultiSelectionState')).toBe(false);
    topic('B').box.indicatorAt = () => IndicatorType.note;
    click('B');
    expect(log).not.toContain('notes');
    vi.advanceTimersByTime(1);
    expect([selected(), log.includes('notes')]).toEqual([['B'], true]);
    expect(topic('B').isSelected).toBe(true);
    vi.useRealTimers();
  });
});
