import { expect, test } from 'vitest';
import { idOf } from '../../records/testing/fullMap.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { getImageDataUrl } from './loadPicture.ts';
import { noImage, PImage } from './resources.ts';

test('a picture is told as the map carries it, else as it is shown, if it can be had', async () => {
  const { map, pictures } = openTestMap();
  const base64 = 'data:image/png;base64,AA';
  const [carried, shown] = [base64, undefined].map(
    (data) => new PImage(map, { guid: idOf('a'), base64: data }),
  );
  expect(carried && (await getImageDataUrl(carried))).toBe(base64);
  expect(pictures.asked).toEqual([]);
  expect(shown && (await getImageDataUrl(shown))).toBe(pictures.dataUrl());
  expect(await getImageDataUrl(noImage(map))).toBeUndefined();
});
