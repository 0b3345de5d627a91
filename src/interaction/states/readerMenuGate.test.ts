import { beforeEach, expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { offerReaderMenu } from '../../view2d/menus/readerMenu.ts';
import { ReaderIdleState } from './readerIdleState.ts';
import { ReaderMenuGate } from './readerMenuGate.ts';
import { openIdle } from './testing/idleHands.ts';

/** Page places of the two upper buttons. */
const [PRODUCT, ZOOM_IN] = [new Point(16, 16), new Point(16, 48)];
const ON_MAP = new Point(600, 500);

let hands: ReturnType<typeof open>;

function open() {
  let opened = 0;
  const idle = openIdle('C\n  A', () => new ReaderIdleState());
  idle.settings.pageMode = 1;
  offerReaderMenu(idle.map);
  idle.machine.setGate(new ReaderMenuGate(() => opened++));
  idle.click('A');
  return { ...idle, timesOpened: () => opened };
}

beforeEach(() => {
  hands = open();
});

test('a button acts, and the map gets no event of the press, nor of a quick second one', () => {
  const { press, selected, timesOpened, map } = hands;
  press(['touch', 'tap', 'release'], PRODUCT);
  press(['touch', 'doubletap', 'release'], PRODUCT);
  expect([timesOpened(), selected(), map.topics.length]).toEqual([2, ['A'], 2]);
});

test.each([
  ['begins on a button and ends on the map', ZOOM_IN, ON_MAP, false],
  ['begins on a button and ends on another', ZOOM_IN, PRODUCT, false],
  ['begins on the map and ends on a button', ON_MAP, PRODUCT, true],
])('a press that %s runs nothing', (_, from, to, movesMap) => {
  const { gesture, map, viewport, timesOpened, machine, comeToRest } = hands;
  const before = viewport.pageFromMap(new Point());
  gesture('touch', from.x, from.y);
  gesture('drag', to.x, to.y);
  gesture('dragend', to.x, to.y);
  gesture('release', to.x, to.y);
  // The buttons move the map by an animation.
  comeToRest();
  expect(timesOpened()).toBe(0);
  expect(viewport.pageFromMap(new Point()).distanceTo(before) > 1).toBe(movesMap);
  // The map is idle again: the next press is an ordinary one.
  expect(machine.isIdle).toBe(true);
  hands.click(ON_MAP);
  expect(map.selectedItems).toEqual([]);
});
