import { expect, it, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { Relationship } from '../../model/live/items/relationship.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { QuickMenuAction } from '../../model/properties/viewEnums.ts';
import { ToolTip } from '../tooltip.ts';
import { highlightLookupMenu, openLookupMenu } from './lookupMenu.ts';
import {
  findInQuickMenuZone,
  highlightQuickMenu,
  hitTestQuickMenu,
  isNearQuickMenu,
  openQuickMenuNear,
  openQuickMenuOf,
} from './quickMenu.ts';
import { highlightReaderMenu, offerReaderMenu } from './readerMenu.ts';
import { hitTestReParentMenu, labelOfReParentMenu } from './reParentMenu.ts';
import { hitTestResizeImageMenu } from './resizeImageMenu.ts';
import { hitTestTieMenu, openTieMenuAt } from './tieMenu.ts';

const around = ({ x, y }: Point, distance: number, degrees: number) => {
  const angle = (degrees * Math.PI) / 180;
  return new Point(x + distance * Math.cos(angle), y + distance * Math.sin(angle));
};

const { none, createRelationshipByDrag, createTopicByDrag, menuOptions } = QuickMenuAction;

it('opens the quick menu above a corner, and keeps it open in the whole square', () => {
  const { map, topic } = openTestMap('C\nF');
  const corner = topic('C').getQuickMenuPoint(true);
  const opens = (dx: number, dy: number) => {
    openQuickMenuNear(map, corner.plus(new Point(dx, dy)));
    return map.overlays.quickMenuItem === topic('C');
  };
  topic('F').box.setPosition(corner.minus(new Point(0, 20)));
  expect(opens(10, -5)).toBe(false);
  topic('F').box.setPosition(new Point(900, 900));
  expect(opens(10, 5)).toBe(false);
  expect(opens(10, -5)).toBe(true);
  expect(map.overlays.quickMenuAction).toBe(createTopicByDrag);
  const inner = corner.plus(new Point(21, 21));
  expect([isNearQuickMenu(map, inner), highlightQuickMenu(map, inner)]).toEqual([true, none]);
  expect(map.overlays.quickMenuAction).toBe(none);
  expect(isNearQuickMenu(map, corner.plus(new Point(23, 0)))).toBe(false);
});

it.each([
  ['right', 180, menuOptions],
  ['right', 181, createRelationshipByDrag],
  ['right', 314, createRelationshipByDrag],
  ['right', 316, createTopicByDrag],
  ['right', 89, createTopicByDrag],
  ['right', 91, menuOptions],
  ['left', 224, createTopicByDrag],
  ['left', 226, createRelationshipByDrag],
  ['left', 359, createRelationshipByDrag],
  ['left', 1, menuOptions],
  ['left', 89, menuOptions],
  ['left', 91, createTopicByDrag],
])('parts the quick menu of a %s corner into buttons: %i degrees', (side, degrees, action) => {
  const { map } = openTestMap('C');
  map.overlays.quickMenu = new Point(50, 50);
  map.overlays.quickMenuRight = side === 'right';
  expect(hitTestQuickMenu(map, around(new Point(50, 50), 21.9, degrees))).toBe(action);
  expect(hitTestQuickMenu(map, around(new Point(50, 50), 22.1, degrees))).toBe(none);
});

it('takes the nearest corner, the central topic first and the right side, and offers menus on lines only when told', () => {
  const { map, topic, settings } = openTestMap('C\nF');
  topic('F').box.setPosition(topic('C').box.position);
  const corner = topic('C').getQuickMenuPoint(true);
  const found = findInQuickMenuZone(map, corner, 30, false);
  expect([found?.item === topic('C'), found?.right]).toEqual([true, true]);
  expect(findInQuickMenuZone(map, topic('C').box.center, 1, false)).toBeNull();
  expect(findInQuickMenuZone(map, topic('C').box.center, 1, true)?.item === topic('C')).toBe(true);
  const below = new Point(0, 12);
  topic('F').box.setPosition(topic('C').box.position.plus(below));
  expect(findInQuickMenuZone(map, corner, 30, false)?.item === topic('C')).toBe(true);
  expect(findInQuickMenuZone(map, corner.plus(below), 30, false)?.item === topic('F')).toBe(true);

  topic('F').box.setPosition(new Point(900, 0));
  const line = new Relationship(map, topic('C'), topic('F'));
  const isOffered = () => findInQuickMenuZone(map, line.getQuickMenuPoint(), 22, false)?.item === line;
  expect(isOffered()).toBe(false);
  settings.quickRB = true;
  expect(isOffered()).toBe(true);
});

it('doubles the menus for fingers and keeps their size at every zoom', () => {
  const { map, topic, fakeViewport } = openTestMap('C');
  openQuickMenuOf(map, topic('C'));
  const { quickMenu } = map.overlays;
  // The menu doesn't cover the topic, which a finger must reach too.
  expect(quickMenu?.distanceTo(topic('C').getQuickMenuPoint(true))).toBeGreaterThan(44);
  const isHit = (distance: number) =>
    hitTestQuickMenu(map, around(quickMenu ?? new Point(), distance, 0)) !== none;
  expect([isHit(43), isHit(45)]).toEqual([true, false]);
  fakeViewport.scale = 2;
  expect([isHit(21), isHit(23)]).toEqual([true, false]);
});

it.each([
  ['above the topic', 300, -1],
  ['below it, where the tools of the page would cover it', 80, 1],
])('opens the menu for fingers %s', (_where, y, side) => {
  const { map, topic } = openTestMap('C');
  topic('C').box.setCenter(new Point(300, y));
  openQuickMenuOf(map, topic('C'));
  const { quickMenu } = map.overlays;
  expect(Math.sign((quickMenu?.y ?? y) - y)).toBe(side);
  expect(quickMenu?.x).toBeGreaterThan(topic('C').box.rect.right);
});

it('puts the dot on a tie, but not on topics and fold signs', () => {
  const { map, topic } = openTestMap('C\n  A');
  topic('A').box.setPosition(new Point(400, 0));
  const tie = defined(topic('A').box.tie);
  const middle = tie.from.plus(tie.to).dividedBy(2);
  openTieMenuAt(map, middle, false);
  expect(map.overlays.tieMenuTopic === topic('A')).toBe(true);
  expect(hitTestTieMenu(map, middle.plus(new Point(12, 0)))).toBe(true);
  expect(hitTestTieMenu(map, middle.plus(new Point(13, 0)))).toBe(false);
  for (const covered of [tie.from.plus(new Point(5, 0)), topic('A').box.center, new Point(0, 900)]) {
    openTieMenuAt(map, covered, false);
    expect([map.overlays.tieMenu, map.overlays.tieMenuTopic]).toEqual([null, null]);
  }
});

it('hits the inner ring and the middle, and the frame of a picture where it can be dragged', () => {
  const { map } = openTestMap('C');
  expect(hitTestReParentMenu(map, new Point())).toBe(false);
  map.overlays.reParentMenu = new Point();
  const rings = [0, 30, 40, 50].map((distance) => hitTestReParentMenu(map, new Point(distance, 0)));
  expect(rings).toEqual([true, true, false, false]);
  const words = [0, 30, 50, 70].map((distance) => labelOfReParentMenu(map, new Point(distance, 0)));
  expect(words).toEqual(['Make it a subtopic', 'Make it a subtopic', 'Only move it here', '']);

  map.overlays.resizeImageMenu = new Rect(0, 0, 100, 60);
  const isHit = (x: number, y: number) => hitTestResizeImageMenu(map, new Point(x, y));
  expect([isHit(105, -5), isHit(95, 65), isHit(-5, 62)]).toEqual([true, true, true]);
  expect([isHit(106, 30), isHit(0, 30), isHit(50, 0), isHit(50, 30)]).toEqual([false, false, false, false]);
});

it('offers web content to visitors only, and lights the button under the pointer', () => {
  const { map, topic, settings } = openTestMap('C');
  map.selectedItems.push(topic('C'));
  openLookupMenu(map);
  expect(map.overlays.lookupMenu).toBeNull();
  settings.isAnonymousUser = true;
  map.surroundings.enrichmentIsOn = () => true;
  openLookupMenu(map);
  expect(map.overlays.lookupMenu).toBe(topic('C'));
  const { box } = topic('C');
  const hit = (dx: number, dy: number) =>
    highlightLookupMenu(map, new Point(box.center.x + dx, box.rect.top + dy));
  expect([hit(-50, -60), hit(50, -20), hit(0, -40)]).toEqual([100, 1, 0]);
  // The menu follows the topic, which an undo may move.
  box.setPosition(new Point(300, 200));
  expect(hit(50, -20)).toBe(1);
});

it('shows the toolbar of the viewer, with words for its buttons', () => {
  const { map, settings } = openTestMap('C');
  const tip = new ToolTip();
  const point = (x: number, y: number) => {
    const action = highlightReaderMenu(map, new Point(x, y));
    tip.update(new Point(x, y), map, new Point(x, y));
    return [action, tip.label];
  };
  offerReaderMenu(map);
  expect(point(10, 50)).toEqual([0, '']);
  settings.pageMode = 1;
  offerReaderMenu(map);
  expect(point(10, 0)).toEqual([1, 'back to UserSpace']);
  expect(point(10, 32)).toEqual([1, 'back to UserSpace']);
  expect(point(10, 50)).toEqual([2, 'Zoom In']);
  expect(point(10, 192)).toEqual([6, 'Play Creation']);
  for (const [x, y] of [
    [33, 10],
    [10, 193],
  ] as const) {
    expect(point(x, y)).toEqual([0, '']);
    expect(tip.position).toBeNull();
  }
  // On touch screens, the page has buttons of its own.
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  offerReaderMenu(map);
  vi.unstubAllGlobals();
  expect(map.overlays.readerMenu).toBe(false);
});
