/*
 * Checks the states that wait between a press and a drag, through a real state machine driven by
 * simulated gestures. The first test enters each listed state three times and follows it either
 * into its drag state or back home. The second ends the selecting while the pointer is still
 * waiting, by a key event or by quitting. Both enter the states directly, without the press that
 * would normally lead there.
 */
import { expect, it } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { selectVisible } from '../../model/live/selection.ts';
import type { STATES } from '../machine/statesByName.ts';
import type { Hands } from '../machine/testing/hands.ts';
import { openIdle } from './testing/idleHands.ts';

type Name = keyof typeof STATES;
const PRESS = new Point(600, 600);
const place = (x: number) => PRESS.plus(new Point(x, 0));

it.each<[Name, Name, Name, (hands: Hands, here: Point) => void]>([
  [
    'PrePanMapState',
    'PanMapState',
    'IdleState',
    ({ machine }, here) => machine.go('PrePanMapState', PRESS, here),
  ],
  [
    'MultiSelectionPrePanState',
    'MultiSelectionPanState',
    'MultiSelectionState',
    ({ machine, held }, here) => {
      // The key is held before the state is entered, because a drag that ends too early is
      // expected to lead back to selecting here, not to idle.
      held.add('ctrl');
      machine.go('MultiSelectionPrePanState', PRESS, here);
    },
  ],
  [
    'TouchSelectionPrePanState',
    'TouchSelectionPanState',
    'TouchSelectionState',
    ({ machine }, here) => machine.go('TouchSelectionPrePanState', PRESS, here),
  ],
  [
    'PreDragTopicState',
    'DragTopicState',
    'IdleState',
    ({ machine, topic }, here) => machine.go('PreDragTopicState', PRESS, here, 0, topic('A')),
  ],
  [
    'PreDragSelectionState',
    'DragSelectionState',
    'IdleState',
    ({ machine, topic }, here) => machine.go('PreDragSelectionState', PRESS, here, topic('A')),
  ],
  [
    'PreDragMenuOptionsState',
    'DragMenuOptionsState',
    'IdleState',
    ({ machine }, here) => machine.go('PreDragMenuOptionsState', PRESS, here),
  ],
])(
  '%s waits until the pointer has gone more than five pixels, back and forth included',
  (name, drag, home, enter) => {
    const hands = openIdle('C\n  A\n  B');
    const { machine, gesture, map } = hands;
    // With all visible topics selected, the selection row has something to drag.
    selectVisible(map, map.topics);
    const dragTo = (x: number) => gesture('drag', place(x).x, PRESS.y);
    enter(hands, place(2));
    // The path counts, not the distance from the press: 2 to the right and 3 back make 5, which is
    // not yet more than 5. The next step of 1 makes 6 and starts the drag.
    dragTo(-1);
    expect(machine.isInState(name)).toBe(true);
    dragTo(0);
    expect(machine.isInState(drag)).toBe(true);
    // A first move of 6 is enough by itself, so the drag state is reached during entry, without
    // any drag event.
    enter(hands, place(6));
    expect(machine.isInState(drag)).toBe(true);
    enter(hands, place(5));
    gesture('dragend', PRESS.x, PRESS.y);
    expect(machine.isInState(home)).toBe(true);
  },
);

it.each([
  ['MultiSelectionPrePanState', (hands: Hands) => hands.key('kb_ctrl')],
  ['MultiSelectionPrePanState', (hands: Hands) => hands.key('kb_super')],
  ['TouchSelectionPrePanState', (hands: Hands) => hands.machine.quit()],
] as const)('%s ends with the selecting that it belongs to', (name, end) => {
  const hands = openIdle('C');
  // Press and pointer are the same point, so no distance is covered and the state keeps waiting.
  hands.machine.go(name, PRESS, PRESS);
  end(hands);
  expect(hands.machine.isInState('IdleState')).toBe(true);
});
