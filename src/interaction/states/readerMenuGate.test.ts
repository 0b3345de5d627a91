import { beforeEach, expect, test } from 'vitest';
import { Point } from '../../foundation/point.ts';
import { maybePositionReaderMenu } from '../../view2d/menus/readerMenu.ts';
import { ReaderIdleState } from './readerIdleState.ts';
import { ReaderMenuGate } from './readerMenuGate.ts';
import { openIdle } from './testing/idleHands.ts';

/** Page places of the buttons, from the top. */
const [PRODUCT, ZOOM_IN, , , , PLAY] = Array.from({ length: 6 }, (_, row) => new Point(16, 16 + 32 * row));
const ON_MAP = new Point(600, 500);

let hands: ReturnType<typeof open>;

function open() {
  let opened = 0;
  const idle = openIdle('C\n  A', () => new ReaderIdleState());
  idle.settings.glassen = 1;
  maybePositionReaderMenu(idle.map);
  idle.machina.setGate(new ReaderMenuGate(() => opened++));
  idle.click('A');
  return { ...idle, timesOpened: () => opened };
}

beforeEach(() => {
  hands = open();
});

test('a button acts, and the map hears nothing of the press, also of a quick second one', () => {
  const { press, selected, timesOpened, map } = hands;
  press(['touch', 'tap', 'release'], PRODUCT ?? ON_MAP);
  press(['touch', 'doubletap', 'release'], PRODUCT ?? ON_MAP);
  expect([timesOpened(), selected(), map.topics.length]).toEqual([2, ['A'], 2]);
});

test.each([
  ['begins on a button and ends on the map', ZOOM_IN, ON_MAP, false],
  ['begins on a button and ends on another', PLAY, PRODUCT, false],
  ['begins on the map and ends on a button', ON_MAP, PRODUCT, true],
])('a press that %s runs nothing', (_, from = ON_MAP, to = ON_MAP, movesMap) => {
  const { gesture, map, viewport, timesOpened, machina } = hands;
  const before = viewport.transform(new Point());
  gesture('touch', from.x, from.y);
  gesture('drag', to.x, to.y);
  gesture('dragend', to.x, to.y);
  gesture('release', to.x, to.y);
  expect(timesOpened()).toBe(0);
  expect(viewport.transform(new Point()).distanceTo(before) > 1).toBe(movesMap);
  // The map rests again: the next press is an ordinary one.
  expect(machina.holds()).toBe(false);
  hands.click(ON_MAP);
  expect(map.selectedItems).toEqual([]);
});
