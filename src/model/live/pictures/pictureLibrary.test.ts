/*
 * Exercises the built-in picture library as a test map carries it in its ports: the grouped lists
 * for pickers, lookup by name, and pictures made from a name, a link or a random draw. Results are
 * judged mainly by the address from `getUrl`, whose first folder below `/global` tells which set a
 * picture came from. One test builds a bare library without any sets.
 */
import { expect, test } from 'vitest';
import { random } from '../../../foundation/random.ts';
import { createSettings } from '../../../foundation/settings.ts';
import { ImageType } from '../../properties/enums.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { GlobalLibrary, type PictureGroup } from './pictureLibrary.ts';

test('the pickers list each built-in picture once, with its thumbnail', () => {
  const { library } = openTestMap().map.ports;
  const namesOf = (groups: PictureGroup[]) => {
    const all = groups.flatMap(({ items }) => items);
    // `value` is the picture's identifier, so a picture that sits in both a marker and a group
    // would make the set smaller than the list.
    expect(new Set(all.map(({ value }) => value)).size).toBe(all.length);
    return groups.map(({ name }) => name);
  };
  expect(namesOf(library.getGroupedImages())).toEqual(expect.arrayContaining(['Business', 'Root']));
  expect(namesOf(library.getGroupedIcons())).toEqual(expect.arrayContaining(['Days', 'Root']));
  const backgrounds = library.getGroupedBackgroundImages();
  const paper = backgrounds.find(({ name }) => name === 'Paper')?.items.map(({ path }) => path);
  // Background thumbnails end in `.png` whatever the type of the full picture.
  expect(paper).toContain('/global/thumbnails/backgroundImages/Paper/paper-1.png');
});

test('built-in pictures become resources of a map, each time anew', () => {
  const { map } = openTestMap();
  const { library } = map.ports;
  const icon = library.freeMindIcon('button_ok', map);
  expect(icon?.getUrl()).toBe('/global/iconsfm/button_ok.png');
  expect(library.freeMindIcon('button_ok', map)).not.toBe(icon);
  expect(icon && library.freeMindIconName(icon.id)).toBe('button_ok');
  // Names are matched exactly, including case.
  expect(library.freeMindIcon('Button_ok', map)).toBeUndefined();
  const koala = library.mindMasterIcon('emoji--nature-koala', map);
  expect(koala?.getUrl()).toBe('/global/iconsmm/emoji/nature/emoji--nature-koala.png');
  const upload = library.imageFromId('{A1B2C3D4-0000-4000-8000-00000000000F}', ImageType.svgImage, map);
  // `Guid.from` drops the braces and lowers the case; the result also serves as the name.
  expect([upload.name.getValue(), upload.id]).toEqual(Array(2).fill('a1b2c3d4-0000-4000-8000-00000000000f'));
  expect(library.randomWebImage(map).getUrl()).toBe(createSettings().sampleWebImageUrl);
});

test('hosts and other programs make pictures by name, by address and by chance', () => {
  const { map } = openTestMap();
  const { library } = map.ports;
  const { jpegImage } = ImageType;
  const [named, linked] = [
    library.imageWithName('sky', jpegImage, map),
    library.imageWithLink('http://a.example/sky', jpegImage, map),
  ];
  expect([named.name.getValue(), named.imageType.getValue()]).toEqual(['sky', jpegImage]);
  expect(linked.getUrl()).toBe('http://a.example/sky');
  const { next } = random;
  // A draw of 0 picks the first picture of the joined sets and 0.999 one near the end. So the last
  // folders show which set is joined last: backgrounds for `randomOfAllImages`, icons for
  // `randomPicture`.
  const folders = [0, 0.999].flatMap((draw) => {
    random.next = () => draw;
    return [library.randomOfAllImages(map), library.randomPicture(map)].map(
      (image) => image?.getUrl().split('/')[2],
    );
  });
  // `random` is shared, so it is restored before the expectation, which may throw.
  random.next = next;
  expect(folders).toEqual(['images', 'images', 'backgroundImages', 'icons']);
  const icon = library.randomIcon(map);
  expect(icon && GlobalLibrary.imageFromIcon(icon).getUrl()).toBe(icon?.getUrl());
});

test('a page without libraries has none', () => {
  const { map } = openTestMap();
  const library = new GlobalLibrary({}, createSettings());
  expect([library.getGroupedIcons(), library.randomImage(map)]).toEqual([[], undefined]);
});
