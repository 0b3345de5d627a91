import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { ImageResource } from '../pictures/resources.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import {
  changeBgImage,
  changeBgImageTransparency,
  changeFgImage,
  previewBgImageTransparency,
  startBgImageTransparency,
} from './mapPictures.ts';

test('the old background stays in sight until it has faded out', async () => {
  const { map, frames, pictures, stack } = openTestMap('C');
  const shown = shownOf(map);
  const choose = async (name: string) => {
    pictures.picture = { naturalWidth: name.length, naturalHeight: 1 };
    changeBgImage(map, name ? new ImageResource(map, { guid: idOf(name), name }) : Guid.empty);
    await pictures.arrive();
  };
  const width = () => map.backgroundImage.picture?.naturalWidth;
  const opacity = () => map.opacities[1];
  await choose('one');
  expect([shown(width), shown(opacity)]).toEqual([3, 0]);
  frames.run(350);

  await choose('second');
  frames.run(100);
  expect([width(), shown(width)]).toEqual([6, 3]);
  expect(shown(opacity)).toBeLessThan(1);
  frames.run(250);
  expect(shown(width)).toBe(6);
  frames.run(350);
  expect(shown(opacity)).toBeNull();
  expect(map.bgImageId.getValue()).toBe(idOf('second'));

  await choose('');
  expect([shown(width), width(), map.backgroundImage.hasImage]).toEqual([6, undefined, false]);
  expect(stack.steps.map(({ kind, actions }) => [kind, actions.length])).toEqual(Array(3).fill([6010, 1]));
});

test('a late foreground does not replace the one that came after it, and fades in', async () => {
  const { map, frames, pictures } = openTestMap('C');
  const shown = shownOf(map);
  pictures.onDemand = true;
  for (const name of ['first', 'second']) {
    changeFgImage(map, new ImageResource(map, { guid: idOf(name), name }));
    frames.run(400);
  }
  await pictures.arrive();
  expect(map.foregroundImage.id).toBe(idOf('second'));
  expect([map.foregroundImage.picture, shown(() => map.opacities[2])]).toEqual([pictures.picture, 0]);
  frames.run(350);
  expect(shown(() => map.opacities[2])).toBeNull();
});

test('a slider leaves one step, from where it stood at first', () => {
  const { map, stack } = openTestMap('C');
  startBgImageTransparency(map);
  for (const percent of [10, 20, 30]) previewBgImageTransparency(map, percent);
  expect([map.bgimageTransparency.getValue(), stack.steps.length]).toEqual([30, 0]);
  changeBgImageTransparency(map, 40);
  changeBgImageTransparency(map, 50);
  const recorded = stack.steps
    .flatMap(({ actions }) => actions)
    .map((a) => ('property' in a ? a.property : a));
  expect(recorded).toMatchObject([
    { kind: 6004, oldValue: '0', oldIsAuto: true, value: '40' },
    { kind: 6004, oldValue: '40', oldIsAuto: false, value: '50' },
  ]);
});
