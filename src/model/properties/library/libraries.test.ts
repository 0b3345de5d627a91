/*
 * Checks the built-in picture libraries against the rules that stored maps and the core rely on.
 * The five libraries are built once, when the module loads, and the tests only read them, so their
 * order does not matter. Most checks compare whole lists, so a failure shows the offending names
 * or identifiers.
 */
import { createHash } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { pictureLibraries } from './libraries.ts';

const {
  ovglobal_IconsLibrary: icons,
  ovglobal_IconsMMLibrary: iconsMM,
  ovglobal_IconsFMLibrary: iconsFM,
  ovglobal_ImagesLibrary: images,
  ovglobal_BackgroundImagesLibrary: backgrounds,
} = pictureLibraries();

describe('built-in picture libraries', () => {
  test('have pictures in every group but that of the user', () => {
    const groups = [
      ...[...images.imageGroups, ...backgrounds.imageGroups].map(({ name, imageIds }) => ({
        name,
        ids: imageIds,
      })),
      ...[...(icons.iconGroups ?? []), ...(icons.iconMarkers ?? [])].map(({ name, iconIds }) => ({
        name,
        ids: iconIds,
      })),
    ];
    expect(groups.map(({ name }) => name)).toEqual(expect.arrayContaining(['Business', 'Paper', 'Days']));
    // A group without a list counts as empty, just like one whose list has no entries.
    const empty = groups.filter(({ ids }) => !ids?.length).map(({ name }) => name);
    expect(new Set(empty)).toEqual(new Set(['My_Imported']));
    // A library whose data has neither groups nor markers must lack both keys, not hold empty
    // lists.
    expect(Object.keys(iconsFM)).toEqual(['guid', 'icons']);
  });

  test('leave out what a record does not have', () => {
    expect(images.imageGroups.at(-1)).toEqual({
      guid: '196c6ace-dce3-407f-a787-cc909a1d96a6',
      name: 'My_Imported',
    });
    expect(images.images.find((image) => image.name === 'Draw_line')).toEqual({
      guid: 'e8aac7df-7ab4-48e9-8931-c2dfed8f3e22',
      imageType: 0,
      name: 'Draw_line',
    });
    // The third word of an icon's line becomes a number: "3" gives 3. Without that word the key is
    // absent.
    expect(icons.icons.find((icon) => icon.name === '14')).toMatchObject({ markerOrder: 3 });
    expect(icons.icons.find((icon) => icon.name === 'black5')).not.toHaveProperty('markerOrder');
  });

  test('give each picture an identifier of its own, and each group only pictures that exist', () => {
    const pictures = [icons.icons, iconsMM.icons, iconsFM.icons, images.images, backgrounds.images].flat();
    expect(new Set(pictures.map((picture) => picture.guid)).size).toBe(pictures.length);
    for (const library of [icons, iconsMM]) {
      const known = new Set(library.icons.map((icon) => icon.guid));
      const listed = [...(library.iconGroups ?? []), ...(library.iconMarkers ?? [])].flatMap(
        (group) => group.iconIds ?? [],
      );
      expect(listed.filter((id) => !known.has(id))).toEqual([]);
      // An icon listed in two groups, or in a group and a marker, would also appear twice among
      // the icons.
      expect(new Set(listed).size).toBe(listed.length);
      expect(new Set(library.icons.map((icon) => icon.name)).size).toBe(library.icons.length);
    }
  });

  test('never change an identifier, since stored maps point at it; only new pictures may give a new sum', () => {
    const pairs = [icons.icons, iconsMM.icons, iconsFM.icons, images.images, backgrounds.images]
      .flat()
      .map((picture) => `${picture.guid} ${picture.name}`);
    // Sorting first lets lines move within or between libraries without changing the sum; a new
    // identifier or name changes it.
    expect(createHash('sha256').update(pairs.sort().join('\n')).digest('hex').slice(0, 16)).toBe(
      'b3b10f7d59b7b2b4',
    );
  });
});
