/*
 * Checks the list of pictures against the libraries that name them. It compares addresses and
 * recipes and calls no make itself. The list is built once on load, and both tests read it.
 */
import { expect, test } from 'vitest';
import { pictureLibraries } from '../../src/model/properties/library/libraries.ts';
import { allPictures } from './pictureList.ts';

const pictures = allPictures();
const paths = new Set(pictures.map((picture) => picture.path));

test('every address of the libraries has a picture', () => {
  // The set drops repeats, so equal sizes mean that no two pictures share an address.
  expect(paths.size).toBe(pictures.length);
  const expected = [
    'images/Academics/Draw_line.png',
    'images/ID_Card.png',
    'thumbnails/images/Calendar/calendar_w53.png',
    'icons/7.png',
    'icons/Professional/black5.png',
    'thumbnails/icons/80.png',
    'iconsmm/silk/silk--table.png',
    'iconsmm/emoji/nature/emoji--nature-koala.png',
    'iconsfm/button_ok.png',
    'ui/themes/0f12acfd-f5ed-4b2a-a9f0-798ef2f7557c.png',
    'backgroundImages/Brick/brick_2.jpg',
    'backgroundImages/Miscellaneous/business(28).png',
    'thumbnails/backgroundImages/Textile/denim1.png',
  ];
  expect(expected.filter((path) => !paths.has(path))).toEqual([]);
  const { ovglobal_ImagesLibrary, ovglobal_IconsLibrary } = pictureLibraries();
  const thumbnails = [...paths].filter((path) => /^thumbnails\/(images|icons)\//.test(path));
  // topicPictures and firstSet each add one thumbnail for an image or icon, so the counts must
  // match exactly.
  expect(thumbnails).toHaveLength(ovglobal_ImagesLibrary.images.length + ovglobal_IconsLibrary.icons.length);
});

test('icons that only repeat a topic picture show the one of their marker and place', () => {
  // Drops the leading size, since an icon is drawn at 96 and a topic picture at 256 from the same
  // markup.
  const recipe = (path: string) =>
    pictures.find((picture) => picture.path === path)?.recipe.replace(/^\d+ /, '');
  const days = pictureLibraries().ovglobal_IconsLibrary.iconMarkers?.find((marker) => marker.name === 'Days');
  expect(recipe(`icons/${days?.iconIds[30]}.png`)).toBe(recipe('images/Calendar/calendar_31.png'));
  expect(recipe('images/Calendar/calendar_31.png')).not.toBe(recipe('images/Calendar/calendar_30.png'));
});
