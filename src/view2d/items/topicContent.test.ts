/*
 * Checks what a topic hands to the 3D scene: its text lines with their offsets, and its pictures
 * with place and size. The callbacks collect what they are given, and the expectations compare
 * that with the topic's measures.
 */
import { expect, it } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { IconResource, ImageResource } from '../../model/live/pictures/resources.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { runImageRunner } from './drawTopicPictures.ts';
import { runTextRunner } from './drawTopicText.ts';

it('hands a topic to the 3D scene line by line and picture by picture', () => {
  const { map, topic } = openTestMap('C');
  const { box, text, icons } = topic('C');
  text.setValue('one\nlonger\nשלום');
  const lines: string[] = [];
  const { start, width } = runTextRunner(topic('C'), (offset, line) => {
    // Divided by the line height, the offsets don't depend on the font size: 1, 2.25 and 3.5 mean
    // a step of 1.25 line heights.
    lines.push(`${line} ${offset.x} ${offset.y / box.measures.lineHeight}`);
  });
  // The right-to-left line is aligned to the right.
  expect(lines).toEqual(['one 0 1', 'longer 0 2.25', 'שלום 16 3.5']);
  // The widest line has 6 letters of 8 units. The right-to-left one has 4, so it is indented by 48
  // - 32 = 16.
  expect(width).toBe(6 * 8);
  expect(box.contains(start)).toBe(true);

  const image = new ImageResource(map);
  image.picture = { naturalWidth: 400, naturalHeight: 200 };
  topic('C').setImage(image);
  for (const size of [undefined, 48]) {
    const icon = new IconResource(map);
    icon.picture = size ? { naturalWidth: size, naturalHeight: size } : undefined;
    topic('C').addIcon(icon);
  }
  const pictures: [Point, number, number][] = [];
  runImageRunner(topic('C'), (_picture, at, w, h) => pictures.push([at, w, h]));
  // The first icon hasn't loaded yet, but keeps its place.
  expect(pictures.map(([, w, h]) => [w, h])).toEqual([
    [100, 50],
    [20, 20],
  ]);
  // One icon size to the right, past the icon without a picture, and one margin down.
  const iconPlace = (box.measures.icons?.topLeft ?? new Point()).plus(new Point(20, 2));
  expect(pictures[1]?.[0].equals(box.position.plus(iconPlace))).toBe(true);
  expect(icons).toHaveLength(2);
});
