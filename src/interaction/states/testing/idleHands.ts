import { Point } from '../../../foundation/geometry/point.ts';
import { isRelationship, isTopic } from '../../../model/live/item.ts';
import type { Gesture, GestureName } from '../../input/gesture.ts';
import type { StateMachineParts } from '../../machine/stateMachineParts.ts';
import { createHands } from '../../machine/testing/hands.ts';
import { IdleState } from '../idleState.ts';

/** A point without any item on the maps of these tests. */
export const NOWHERE = new Point(700, 650);

/** A state machine in the idle state, with functions that press on a topic (given by its name in the outline) or a point. */
export function openIdle(outline: string, idle: StateMachineParts['idle'] = (item) => new IdleState(item)) {
  const hands = createHands({ idle }, outline);
  const { gesture, map, topic, viewport } = hands;
  const placeOf = (target: string | Point) =>
    typeof target === 'string' ? viewport.pageFromMap(topic(target).box.center) : target;
  const press = (names: readonly GestureName[], target: string | Point, more?: Partial<Gesture>) => {
    const { x, y } = placeOf(target);
    for (const name of names) gesture(name, x, y, more);
  };
  return {
    ...hands,
    placeOf,
    press,
    click: (target: string | Point, more?: Partial<Gesture>) =>
      press(['touch', 'tap', 'release'], target, more),
    hold: (target: string | Point, more?: Partial<Gesture>) =>
      press(['touch', 'hold', 'release'], target, more),
    selected: () =>
      map.selectedItems.map((item) => {
        if (isTopic(item)) return item.text.getValue();
        return isRelationship(item) ? 'relationship' : 'boundary';
      }),
  };
}
