import { expect, test } from 'vitest';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { BackgroundPlacement } from '../../properties/enums.ts';
import { mapRecord } from '../storage/saveMap.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { styledMap } from '../testing/styledMap.ts';
import { changeBgColor, changeBgImagePlacement, changeHasRainbowStyle } from './mapFormats.ts';
import { changeMapStyle } from './mapStyle.ts';

test('another style shows in the middle of a fade, on everything that the user has not formatted', () => {
  const { map, topic, frames, stack } = openTestMap(styledMap());
  topic('A1').lineColor.setValue('0x123456');
  const look = () => ['C', 'A', 'A1', 'A11'].map((name) => topic(name).lineColor.getValue());
  const before = look();
  const shown = shownOf(map);
  changeMapStyle(map, 3);
  frames.run(100);
  expect(shown(look)).toEqual(before);
  frames.run(300);
  const after = shown(look);
  expect(after.slice(2)).toEqual(['0x123456', '0x123456']);
  expect(after.slice(0, 2)).not.toEqual(before.slice(0, 2));
  expect(map.bgColor.getValue()).toBe(map.ports.styles.getStyle(3)?.bgColor);

  const { kind, actions } = stack.last ?? { actions: [] };
  const recorded = actions.flatMap((action) => ('property' in action ? action.property.kind : []));
  expect([kind, recorded.at(-1), ...new Set(recorded.slice(0, -1))]).toEqual([6006, 6006, 1006]);
  for (const index of [-1, 28, Number.NaN]) changeMapStyle(map, index);
  expect(stack.steps).toHaveLength(1);
});

test('another style and back gives the branches the colours that they had', () => {
  const { map, topic } = openTestMap(styledMap());
  const [withRainbow = 0, without = 0] = [true, false].map((is) =>
    Array.from({ length: 28 }, (_, index) => index).findIndex(
      (index) => map.ports.styles.getStyle(index)?.hasRainbowStyle === is,
    ),
  );
  changeMapStyle(map, withRainbow);
  const colors = () => ['A', 'B'].map((name) => topic(name).lineColor.getValue());
  const before = colors();
  for (const style of [without, withRainbow, withRainbow]) changeMapStyle(map, style);
  expect(colors()).toEqual(before);
});

test('each change of the map is one step, also in quick succession', () => {
  const { map, topic, frames, stack } = openTestMap(styledMap());
  topic('A1').lineColor.setValue('0x123456');
  changeBgColor(map, '0x112233');
  frames.run(50);
  changeBgImagePlacement(map, BackgroundPlacement.fitBackground);
  frames.run(50);
  changeHasRainbowStyle(map, true);
  const recorded = stack.steps.map(({ actions }) =>
    actions.map((a) => ('property' in a ? [a.property.kind, a.property.value] : [])),
  );
  expect(recorded.slice(0, 2)).toEqual([
    [[6001, '0x112233']],
    [[6005, String(BackgroundPlacement.fitBackground)]],
  ]);
  expect(topic('A1').lineColor.getValue()).toBe(topic('A').lineColor.getValue());
  expect(topic('B').lineColor.getValue()).not.toBe(topic('A').lineColor.getValue());
});

test('without its rainbow a map looks as it will when it is opened again', () => {
  const opened = openTestMap(styledMap());
  // Has a line colour for each depth.
  changeMapStyle(opened.map, 22);
  for (const hasRainbow of [true, false]) changeHasRainbowStyle(opened.map, hasRainbow);
  const reopened = openTestMap(mapRecord(opened.map));
  const [now, later] = [opened, reopened].map(({ topic }) =>
    ['A', 'A1', 'A11', 'F1'].map((name) => topic(name).lineColor.getValue()),
  );
  expect(now).toEqual(later);
});
