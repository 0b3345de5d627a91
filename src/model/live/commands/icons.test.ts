import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import type { MindMap } from '../map.ts';
import { selectOnly, selectVisible } from '../selection.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { addIcon, removeAllIcons, removeOneIcon } from './icons.ts';

/** A built-in icon by its name. */
function iconNamed(map: MindMap, name: string): Guid {
  const icons = map.ports.library.getGroupedIcons().flatMap(({ items }) => items);
  return Guid.from(icons.find((icon) => icon.name === name)?.value ?? '');
}

test('icons of a marker replace each other, and others come and go', () => {
  const { map, topic, frames, stack } = openTestMap('C\n  A\n  B');
  const names = () =>
    map.topics.map(({ icons }) => icons.map(({ id }) => map.ports.library.icon(id, map)?.name.getValue()));
  const add = (name: string) => {
    addIcon(map, iconNamed(map, name));
    frames.run(1000);
    return stack.last?.actions.map((action) => ('kind' in action ? action.kind : 0));
  };
  selectOnly(map, topic('A'));
  expect(add('1')).toEqual([221]);
  selectVisible(map, map.topics);
  expect(add('2')).toEqual([222, 221, 221, 221]);
  expect(add('2')).toEqual([]);
  expect(names()).toEqual([['2'], ['2'], ['2']]);
});

test('icons come with a pause after those that go, and all of them can go at once', () => {
  const { map, topic, frames, stack } = openTestMap('C');
  const { icons } = topic('C');
  const shown = shownOf(map);
  const visibleParts = () => shown(() => icons.map((icon) => icon.visibleParts[0]));
  selectOnly(map, topic('C'));
  for (const name of ['1', 'black1', 'black2']) {
    addIcon(map, iconNamed(map, name));
    frames.run(250);
  }
  addIcon(map, iconNamed(map, '2'));
  frames.run(330);
  expect(visibleParts()).toEqual([null, null, 0]);
  // The second click of a double click does not take it off again.
  addIcon(map, iconNamed(map, '2'));
  expect([visibleParts(), stack.steps.length]).toEqual([[null, null, 0], 4]);
  frames.run(400);
  expect(visibleParts()).toEqual([null, null, null]);

  const left = icons.map(({ id }) => id);
  removeOneIcon(map);
  removeAllIcons(map);
  frames.run(400);
  expect(icons).toEqual([]);
  const removed = stack.steps
    .slice(-2)
    .flatMap(({ actions }) => actions.flatMap((a) => ('values' in a ? a.values : [])));
  expect(removed.map((text) => JSON.parse(text).guid)).toEqual([...left.slice(-1), ...left.slice(0, -1)]);
  removeOneIcon(map);
  expect(stack.steps).toHaveLength(6);
});
