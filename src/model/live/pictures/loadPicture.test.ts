import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { createSettings } from '../../../foundation/settings.ts';
import { laterPictures } from '../../properties/library/laterPictures.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { getImageDataUrl, pictureOf } from './loadPicture.ts';
import { GlobalLibrary } from './pictureLibrary.ts';
import { BackgroundImage, ForegroundImage, ImageResource, noImage } from './resources.ts';

test('the data of a picture is read from the map if it is stored there, else from the loaded picture', async () => {
  const { map, pictures } = openTestMap();
  const base64 = 'data:image/png;base64,AA';
  const [carried, shown] = [base64, undefined].map(
    (data) => new ImageResource(map, { guid: idOf('a'), base64: data }),
  );
  expect(carried && (await getImageDataUrl(carried))).toBe(base64);
  expect(pictures.asked).toEqual([]);
  expect(shown && (await getImageDataUrl(shown))).toBe(pictures.dataUrl());
  expect(await getImageDataUrl(noImage(map))).toBeUndefined();
});

test.each([
  ['behind the map', BackgroundImage],
  ['before its background', ForegroundImage],
  ['on a topic', ImageResource],
])('a built-in background is also shown %s where the page loads them late', async (_, Kind) => {
  const { map, pictures } = openTestMap();
  const library = new GlobalLibrary({}, createSettings(), async () => laterPictures());
  Object.assign(map, { ports: { ...map.ports, library } });
  // There are no uploads.
  pictures.load = async (address) => (address.startsWith('/global/') ? pictures.picture : undefined);
  const guid = Guid.from(laterPictures().ovglobal_BackgroundImagesLibrary.images[0]?.guid ?? '');
  expect(await pictureOf(new Kind(map, { guid }))).toBe(pictures.picture);
});
