/*
 * Checks how the pictures of a map get their addresses, how `MapIcons` and `MapImages` avoid
 * duplicates and survive storing, and how links are completed. Addresses come first because the
 * libraries rely on them: an added picture is looked up by its address, then by its identifier.
 * Storing is tested by feeding the result of `toRecord` to a new library for the same map and
 * comparing records or entries.
 */
import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { ImageType } from '../../properties/enums.ts';
import { fullMap, idOf } from '../../records/testing/fullMap.ts';
import type { MindMap } from '../map.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { completeAddress, isUpload, uploadQuery } from './addresses.ts';
import {
  BackgroundImage,
  ForegroundImage,
  IconResource,
  ImageResource,
  MapIcons,
  MapImages,
  noImage,
} from './resources.ts';

/**
 * Finds a built-in picture through the picker lists, where `value` is the identifier, so that the
 * tests need not spell out identifiers.
 */
const builtIn = (map: MindMap, group: string, name: string) => {
  const groups = map.ports.library.getGroupedImages().concat(map.ports.library.getGroupedIcons());
  const found = groups.find((g) => g.name === group)?.items.find((item) => item.name === name);
  return Guid.from(found?.value ?? '');
};

test('every picture has its address', () => {
  const { map } = openTestMap();
  const guid = idOf('upload');
  // Expects `path` already encoded, since the cases differ in what is escaped: `&`, `#`, `%` and
  // the double quote are, while the space and the umlaut in `Grün 1` stay.
  const query = (folder: string, path: string) =>
    `/Editor/DownloadImage?mapKey=test-key&imageid=${guid}&path=resources\\${folder}\\${path}&anonymous=false`;
  // Covers each source of an address: none, a link, an upload in each of the four folders, and the
  // built-in sets. For a built-in picture the identifier decides, so the name `other` does not
  // show up in the path.
  const cases = [
    [noImage(map), ''],
    [
      new ImageResource(map, { guid: Guid.empty, link: 'https://example.org/a b.png' }),
      'https://example.org/a b.png',
    ],
    [new ImageResource(map, { guid, name: 'Grün 1' }), query('images', 'Grün 1')],
    [new IconResource(map, { guid, name: 'a&mapKey=x#%"' }), query('icons', 'a%26mapKey=x%23%25%22')],
    [new BackgroundImage(map, { guid, name: 'n' }), query('background', 'n')],
    [new ForegroundImage(map, { guid, name: 'n' }), query('foreground', 'n')],
    [
      new ImageResource(map, { guid: builtIn(map, 'Academics', 'Draw_line'), name: 'other' }),
      '/global/images/Academics/Draw_line.png',
    ],
    [new IconResource(map, { guid: builtIn(map, 'Numbers', '7') }), '/global/icons/7.png'],
  ] as const;
  for (const [picture, address] of cases) {
    expect(picture.getUrl()).toBe(address);
    // Only uploads are fetched through the editor's download address; the two helpers must agree
    // with `getUrl` on that.
    const isUploaded = address.startsWith('/Editor/');
    expect(isUpload(picture)).toBe(isUploaded);
    expect(uploadQuery(picture)).toBe(isUploaded ? address.replace(/.*\?/, '') : '');
  }
});

test('a library holds a picture once, also when it is chosen again after the map was reopened', () => {
  const { map } = openTestMap();
  const [icon, image] = [map.ports.library.randomIcon(map), map.ports.library.randomImage(map)];
  if (!icon || !image) throw new Error('The built-in libraries are empty');
  const [ownIcon, ownImage] = [map.mapIcons.addIcon(icon), map.mapImages.addImage(image)];
  // The second call finds the first entry by address and returns that same object, not another
  // copy.
  expect(map.mapIcons.addIcon(icon)).toBe(ownIcon);
  expect(map.mapImages.addImage(image)).toBe(ownImage);
  // An entry is stored under its identifier as name, in place of the built-in name.
  expect([ownIcon.name.getValue(), ownImage.name.getValue()]).toEqual([icon.id, image.id]);
  expect(ownIcon.clone().toRecord()).toEqual(ownIcon.toRecord());

  // A reopened library starts without its index by address. The first `addImage` builds it from
  // the stored entries, so the image is recognised and the count stays at 1.
  const reopened = new MapImages(map, map.mapImages.toRecord());
  expect(reopened.addImage(image)).toBe(reopened.getImage(image.id));
  expect(reopened.images.length).toBe(1);
  // An unknown identifier yields the empty image, not undefined, so callers can read its `id`
  // without a check.
  expect(reopened.getImage(idOf('unknown')).id).toBe(Guid.empty);
});

test('taking a picture away leaves no entry without identifier, and such an entry of another program is dropped', () => {
  const { map } = openTestMap();
  const image = defined(map.ports.library.randomImage(map));
  // Adding the empty image returns a placeholder that is kept outside the list, so only the real
  // image reaches the record.
  for (const chosen of [image, noImage(map)]) map.mapImages.addImage(chosen);
  const stored = map.mapImages.toRecord();
  expect(stored.images.map(({ guid }) => guid)).toEqual([image.id]);
  // Appends an entry with the empty identifier by hand; the constructor has to filter it out
  // again.
  const others = { ...stored, images: [...stored.images, noImage(map).toRecord()] };
  expect(new MapImages(map, others).toRecord()).toEqual(stored);
});

test('stored libraries keep their folders, and their icons learn their markers', () => {
  const { map } = openTestMap();
  const { mapIcons, mapImages } = fullMap();
  // The first pass may fill in marker fields of the icons, so the second pass is compared with the
  // first and not with the source.
  const icons = new MapIcons(map, mapIcons).toRecord();
  expect(new MapIcons(map, icons).toRecord()).toEqual(icons);
  expect([icons.icons.length, icons.iconGroups.length]).toEqual([
    mapIcons?.icons.length,
    mapIcons?.iconGroups.length,
  ]);
  const images = new MapImages(map, mapImages).toRecord();
  expect(new MapImages(map, images).toRecord()).toEqual(images);

  const guid = idOf('icon');
  // The icon's own marker fields are empty and must be filled from the marker that lists it. The
  // marker also lists an icon that the library lacks, which must do no harm.
  const marked = new MapIcons(map, {
    icons: [{ guid, markerGuiD: Guid.empty, markerName: '' }],
    iconMarkers: [{ guid: idOf('marker'), name: 'Flags', iconIds: [guid, idOf('gone')] }],
    iconGroups: [],
  });
  expect(marked.iconsById.get(guid)?.toRecord()).toEqual({
    guid,
    markerGuiD: idOf('marker'),
    markerName: 'Flags',
    markerOrder: 0,
  });
});

test('a map knows whether it has a background, and can carry the picture itself along', () => {
  const { map } = openTestMap();
  expect([map.backgroundImage.hasImage, map.backgroundImage.toRecord()]).toEqual([
    false,
    { guid: Guid.empty },
  ]);
  // An empty record bypasses the constructor's default, yet must still count as no background.
  expect(new BackgroundImage(map, {}).hasImage).toBe(false);
  const picture = new BackgroundImage(map, { guid: idOf('bg'), imageType: ImageType.jpegImage });
  expect(picture.hasImage).toBe(true);
  // The callback supplies the data only because the picture has no `base64` of its own; without a
  // callback the field is left out.
  expect(picture.toRecord(() => 'data:image/png;base64,AA').base64).toBe('data:image/png;base64,AA');
  expect(picture.toRecord().base64).toBeUndefined();
});

test('links get a scheme unless they have a harmless one', () => {
  const harmless = [
    'tel:+43 1 234',
    'SMS:+431234?body=Hi',
    'facetime-audio:ada@example.org',
    'geo:48.2,16.4',
  ];
  for (const link of [...harmless, 'HTTPS://a.org', 'ftp://a', 'file:///a', 'mailto:ada@example.org']) {
    expect(completeAddress(link)).toBe(link);
  }
  // Any other scheme is treated as part of a web address. A scheme needs its colon: `tel.example`
  // and `httpsomething` merely begin like one.
  for (const link of ['a.org', 'javascript:alert(1)', 'data:text/html,x', 'tel.example', 'httpsomething']) {
    expect(completeAddress(link)).toBe(`http://${link}`);
  }
  expect(completeAddress('feed:https://a.org/new')).toBe('https://a.org/new');
  expect(completeAddress('feed://a.org/new')).toBe('http://a.org/new');
});
