import { expect, it } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { selectOnly } from '../model/live/selection.ts';
import { NewTopicKind } from '../model/properties/viewEnums.ts';
import { namesForHosts } from './forHosts.ts';
import { createHands } from './machine/testing/hands.ts';

const { child } = NewTopicKind;

/** A map on a display of double density, with its origin in the page's corner. */
function open(outline: string) {
  const hands = createHands({}, outline, 2);
  return { ...hands, names: namesForHosts(hands.machine) };
}

it('takes surface points, and tells in page points where the mark of a new topic stands', () => {
  const { names, map, topic } = open('C');
  expect(names.setPlaceHolder(new Point(200, 100))).toEqual(new Point(39, 34));
  expect(String(map.overlays.placeMark)).toBe('39,34:161,66');
  expect(names.setPlaceHolder(null)).toBeNull();
  const { center } = topic('C').box;
  expect(names.getTopic(center.times(2))).toBe(topic('C'));
});

it('creates the first topic at the mark, which then disappears, and others at the given point', () => {
  const { names, map } = open('');
  expect(names.createCentralOrTopic(child)).toBeNull();
  names.setPlaceHolder(new Point(200, 100));
  const central = names.createCentralOrTopic(child, new Point(0, 0));
  expect(central).toBe(map.central);
  expect(central?.box.center.equals(new Point(100, 50))).toBe(true);
  selectOnly(map, central);
  names.setPlaceHolder(new Point(400, 400));
  const topic = names.createCentralOrTopic(child, new Point(600, 200));
  expect(topic?.parent).toBe(central);
  expect(topic?.box.center.equals(new Point(300, 100))).toBe(true);
  expect(map.overlays.placeMark).toBeNull();
  expect(names.createFloating().box.center.equals(new Point(0, 0))).toBe(true);
});
