import { expect, test } from 'vitest';
import { fullMap, idOf } from '../../records/testing/fullMap.ts';
import type { MindMap } from '../map.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { getImageUrls, idOfAddress, noteOnLoad, noteOnSave } from './notePictures.ts';

const ID = idOf('picture');
const address = (id: string) =>
  `/Editor/DownloadImage?mapKey=test-key&imageid=${id}&path=resources\\images\\${id}&anonymous=false`;

const thereAndBack = (map: MindMap, html: string) => noteOnSave(map, noteOnLoad(map, html));

test('pictures of the map get an address in the open note, and their identifier back in the stored one', () => {
  const { map } = openTestMap();
  // The same picture twice, and its identifier as text.
  const stored = `<p>${ID}</p><img src="${ID}"><IMG alt="a > b" src='${ID}' width="5">`;
  expect(noteOnLoad(map, stored)).toBe(
    `<p>${ID}</p><img src="${address(ID)}"><IMG alt="a > b" src="${address(ID)}" width="5">`,
  );
  expect(thereAndBack(map, stored)).toBe(stored.replaceAll("'", '"'));
});

test('editors write addresses with character references', () => {
  const { map } = openTestMap();
  const edited = `<img src="${address(ID).replaceAll('&', '&amp;')}">`;
  expect(noteOnSave(map, edited)).toBe(`<img src="${ID}">`);
  expect(getImageUrls(map, edited)).toEqual([address(ID)]);
  expect(idOfAddress(map, address(ID))).toBe(ID);
});

test.each([
  ['from elsewhere', '<img src="https://example.org/a.png?a=1&amp;b=2">'],
  ['without a source', `<img src=""><img alt="src=">`],
  ['of a server that names no picture', '<img src="/Editor/DownloadImage?mapKey=1">'],
  ['that never end', `<img src="${ID}`],
  ['in other tags', `<imgs src="${ID}"><a src="${ID}">`],
])('pictures stay as they are: %s', (_name, html) => {
  const { map } = openTestMap();
  expect([noteOnLoad(map, html), noteOnSave(map, html)]).toEqual([html, html]);
});

test.each([true, false])(
  'data in the map is shown, if it is a picture; in a viewer: %s',
  (imagesOffline64) => {
    const { map } = openTestMap(fullMap(), { settings: { imagesOffline64 } });
    const html = `<img src="${ID}">`;
    expect(noteOnLoad(map, html)).toMatch(/^<img src="data:image\/png;base64,[^"]+">$/);
    map.mapImages.imagesById.get(ID)?.base64.setValue('"><script>alert(1)</script>');
    expect(noteOnLoad(map, html)).not.toContain('script');
  },
);

test('iOS apps take notes as they are stored', () => {
  const { map } = openTestMap();
  Object.assign(map.ports.surroundings, { iOS: true });
  const html = `<img src="${ID}">`;
  expect([noteOnLoad(map, html), getImageUrls(map, html)]).toEqual([html, []]);
  expect(idOfAddress(map, `/Editor/DownloadImage/${ID}`)).toBe(ID);
});
