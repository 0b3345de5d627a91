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

const sizes = (groups: { name: string; imageIds?: string[]; iconIds?: string[] }[] = []) =>
  Object.fromEntries(groups.map((group) => [group.name, (group.imageIds ?? group.iconIds ?? []).length]));

describe('built-in picture libraries', () => {
  test('hold the promised groups and counts', () => {
    expect(images.images).toHaveLength(514);
    expect(sizes(images.imageGroups)).toEqual({
      Academics: 11,
      Business: 45,
      Calendar: 98,
      Departments: 18,
      People: 6,
      Personal: 46,
      Places: 6,
      Project: 15,
      Ratings: 18,
      Science: 11,
      Smileys: 10,
      Weather: 15,
      Mono: 180,
      My_Imported: 0,
    });
    expect(backgrounds.images).toHaveLength(175);
    expect(backgrounds.images.filter((image) => image.imageType === 1)).toHaveLength(111);
    expect(Object.values(sizes(backgrounds.imageGroups))).toEqual([6, 24, 25, 5, 10, 14, 19, 32, 10, 30]);
    expect(icons.icons).toHaveLength(368);
    expect(Object.values(sizes(icons.iconGroups))).toEqual([100, 9, 10, 0]);
    expect(Object.values(sizes(icons.iconMarkers))).toEqual([
      10, 4, 4, 7, 5, 10, 2, 2, 31, 12, 53, 9, 5, 10, 15, 18, 6, 6,
    ]);
    expect(iconsMM.icons).toHaveLength(1060);
    expect(Object.values(sizes(iconsMM.iconGroups))).toEqual([200, 0, 186, 115, 259, 106, 194]);
    expect(Object.keys(iconsFM)).toEqual(['guid', 'icons']);
    expect(iconsFM.icons).toHaveLength(75);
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
    expect(icons.icons.find((icon) => icon.name === '14')).toMatchObject({ markerOrder: 3 });
    expect(icons.icons.find((icon) => icon.name === 'black5')).not.toHaveProperty('markerOrder');
    expect(icons.icons.filter((icon) => icon.name === icon.guid)).toHaveLength(188);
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
      expect(new Set(listed).size).toBe(listed.length);
      expect(new Set(library.icons.map((icon) => icon.name)).size).toBe(library.icons.length);
    }
  });

  test('never change an identifier, since stored maps point at it', () => {
    const pairs = [icons.icons, iconsMM.icons, iconsFM.icons, images.images, backgrounds.images]
      .flat()
      .map((picture) => `${picture.guid} ${picture.name}`);
    expect(createHash('sha256').update(pairs.sort().join('\n')).digest('hex').slice(0, 16)).toBe(
      'b3b10f7d59b7b2b4',
    );
  });
});
