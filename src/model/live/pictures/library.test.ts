import { expect, test } from 'vitest';
import { createSettings } from '../../../foundation/settings.ts';
import { EImageType } from '../../properties/enums.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { GlobalLibrary, type PictureGroup } from './library.ts';

test('the pickers list each built-in picture once, with its thumbnail', () => {
  const { library } = openTestMap().map.ports;
  const namesOf = (groups: PictureGroup[]) => {
    const all = groups.flatMap(({ items }) => items);
    expect(new Set(all.map(({ value }) => value)).size).toBe(all.length);
    return groups.map(({ name }) => name);
  };
  expect(namesOf(library.getGroupedImages())).toEqual(expect.arrayContaining(['Business', 'Root']));
  expect(namesOf(library.getGroupedIcons())).toEqual(expect.arrayContaining(['Days', 'Root']));
  const backgrounds = library.getGroupedBackgroundImages();
  const paper = backgrounds.find(({ name }) => name === 'Paper')?.items.map(({ path }) => path);
  expect(paper).toContain('/global/thumbnails/backgroundImages/Paper/paper-1.png');
});

test('built-in pictures become resources of a map, each time anew', () => {
  const { map } = openTestMap();
  const { library } = map.ports;
  const icon = library.iconFMFromName('button_ok', map);
  expect(icon?.getUrlForResource()).toBe('/global/iconsfm/button_ok.png');
  expect(library.iconFMFromName('button_ok', map)).not.toBe(icon);
  expect(icon && library.iconFMName(icon.guID)).toBe('button_ok');
  expect(library.iconFMFromName('Button_ok', map)).toBeUndefined();
  const koala = library.iconMMFromName('emoji--nature-koala', map);
  expect(koala?.getUrlForResource()).toBe('/global/iconsmm/emoji/nature/emoji--nature-koala.png');
  const upload = library.imageFromId('{A1B2C3D4-0000-4000-8000-00000000000F}', EImageType.svgImage, map);
  expect([upload.name.getValue(), upload.guID]).toEqual(
    Array(2).fill('a1b2c3d4-0000-4000-8000-00000000000f'),
  );
  expect(library.someWebImage(map).getUrlForResource()).toBe(createSettings().sampleWebPicture);
});

test('a page without libraries has none', () => {
  const { map } = openTestMap();
  const library = new GlobalLibrary({}, createSettings());
  expect([library.getGroupedIcons(), library.randomImage(map)]).toEqual([[], undefined]);
});
