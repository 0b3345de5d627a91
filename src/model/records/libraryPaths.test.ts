/*
 * Checks the paths that are built from nested folders, and the clean-up that removes references to
 * missing records and links icons to their markers. Small libraries are made by hand, with
 * identifiers derived from names through `idOf`, so that equal names refer to each other.
 */
import { describe, expect, it } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { iconPaths, imagePaths, linkIcons, linkImages } from './libraryPaths.ts';
import { fullMap, idOf } from './testing/fullMap.ts';

describe('libraries', () => {
  const group = (name: string, icons: string[], groups: string[] = []) => ({
    guid: idOf(name),
    name,
    iconIds: icons.map(idOf),
    iconMarkerIds: [],
    subGroupIds: groups.map(idOf),
  });

  it('tell a picture’s path from the outermost folder on', () => {
    const { mapImages, mapIcons } = fullMap();
    expect(mapImages && imagePaths(mapImages)(idOf('picture'), 'cat')).toBe('Outer/Inner/cat');
    // No folder lists this icon, so its path is the bare name.
    expect(mapIcons && iconPaths(mapIcons)(idOf('number 1'), 'one')).toBe('one');
    // A holds the icon, B lists A, and A lists B. The walk adds A, then B, and stops on meeting A
    // again, which gives "B/A/cow".
    const circle = iconPaths({ iconGroups: [group('A', ['cow'], ['B']), group('B', [], ['A'])] });
    expect(circle(idOf('cow'), 'cow')).toBe('B/A/cow');
    const nameless = iconPaths({ iconGroups: [{ ...group('A', ['cow']), name: undefined }] });
    // A folder without a name still counts as a step and leaves an empty part before the slash.
    expect(nameless(idOf('cow'), 'cow')).toBe('/cow');
  });

  it('drop what they do not hold, and tell icons their marker', () => {
    const icon = (name: string) => ({ guid: idOf(name), name, markerGuiD: Guid.empty, markerName: '' });
    const marker = (name: string, ...icons: string[]) => ({
      guid: idOf(name),
      name,
      iconIds: icons.map(idOf),
    });
    // Icon 2 is listed by both markers. Markers are applied in order, so Second overwrites First,
    // while the icon's own order 5 is kept; icon 1 has none and gets 0.
    const linked = linkIcons({
      iconGroups: [group('Outer', ['1', 'gone'], ['Inner', 'gone']), group('Inner', [])],
      iconMarkers: [marker('First', '1', '2'), marker('Second', '2', 'gone')],
      icons: [icon('1'), { ...icon('2'), markerOrder: 5 }, icon('3')],
    });
    expect(linked.iconGroups[0]).toEqual(group('Outer', ['1'], ['Inner']));
    expect(linked.iconMarkers[1]).toEqual(marker('Second', '2'));
    expect(linked.icons).toEqual([
      { ...icon('1'), markerGuiD: idOf('First'), markerName: 'First', markerOrder: 0 },
      { ...icon('2'), markerGuiD: idOf('Second'), markerName: 'Second', markerOrder: 5 },
      icon('3'),
    ]);
    const images = { imageGroups: [{ imageIds: [idOf('gone')], subGroupIds: [] }], images: [] };
    expect(linkImages(images).imageGroups[0]?.imageIds).toEqual([]);
  });
});
