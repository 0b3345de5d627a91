/*
 * Sends JSON requests to small maps and checks where new topics land, how a topic looks afterwards
 * and which undo steps remain. Both functions under test act on the map's last selected topic, so
 * the name passed to `openMap` decides which one grows or changes. An `EditCheck` has two copies
 * of the map: requests go to `mine`, and a test that moves a topic by hand before `check.run` does
 * so in both.
 */
import { expect, test } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { EditCheck } from '../history/testing/checkEdit.ts';
import { select } from '../model/live/testing/commands.ts';
import { mapOf } from '../model/live/testing/outline.ts';
import { coveredTopics } from '../model/live/testing/tidiness.ts';
import { applyRequestedFormats } from './hostFormats.ts';
import { addRequestedTopics } from './hostTopics.ts';
import { writeOutline } from './outlines/outline.ts';

/** A stands to the right of C, and B to its left. */
function openMap(selected: string): EditCheck {
  const check = new EditCheck(mapOf('C\n  A\n    A1\n  B'));
  for (const { topic } of [check.mine, check.theirs]) topic('B').box.setPosition(new Point(-300, 0));
  select(check.mine.map, selected);
  return check;
}

/**
 * The second node has no text and is left out together with `lost`, and the number 7 is read as
 * "7". A flat request therefore makes three topics, a nested one four.
 */
const NODES = [
  { text: 'x', nodes: [{ text: 'x1' }] },
  { nodes: [{ text: 'lost' }] },
  { text: 7 },
  { text: 'z' },
];

// `x` runs from the parent's edge to a topic's left edge: 50 + 30 = 80 on the right, -(50 + 30 +
// 60) = -140 on the left. In a flat list a negative `gapX` counts as 0, which gives -110. Three
// lines are 2 * 60 + 40 = 160 high, so the first begins 80 above the parent's middle.
test.each([
  { parent: 'C', flat: false, x: 80, tops: [-65, -14, 34] },
  { parent: 'C', flat: true, x: 80, tops: [-80, -20, 40] },
  { parent: 'B', flat: true, x: -140, tops: [-80, -20, 40] },
  { parent: 'B', flat: true, gapX: -10, x: -110, tops: [-80, -20, 40] },
])('a host builds on $parent, flat: $flat, gap: $gapX', ({ parent, x, tops, ...values }) => {
  const check = openMap(parent);
  const { map, topic } = check.mine;
  // Its line is clear of the new topics.
  for (const each of [check.mine, check.theirs]) each.topic('A').box.setPosition(new Point(200, 200));
  const before = map.topics.map(({ box }) => box.position);
  check.run('building', () => addRequestedTopics(map, JSON.stringify({ gapX: 30, nodes: NODES, ...values })));
  const { rect, center } = topic(parent).box;
  const made = topic(parent).children.filter(({ text }) => !'AB'.includes(text.getValue()));
  expect(made.map(({ text, children }) => [text.getValue(), children.length])).toEqual([
    ['x', values.flat ? 0 : 1],
    ['7', 0],
    ['z', 0],
  ]);
  for (const [row, { box }] of made.entries()) {
    const aside = box.rect.left - (x < 0 ? rect.left : rect.right);
    // Maps store places in whole units.
    expect(Math.abs(aside - x)).toBeLessThan(1);
    expect(Math.abs(box.rect.top - center.y - (tops[row] ?? 0))).toBeLessThan(1);
  }
  expect(map.topics.slice(0, 4).map(({ box }) => box.position)).toEqual(before);
  expect(coveredTopics(map)).toEqual([]);
});

test('what was there makes room for what a host builds', () => {
  const { map, topic } = openMap('A').mine;
  topic('A1').box.setPosition(topic('A').box.rect.topRight.plus(new Point(60, 0)));
  addRequestedTopics(map, JSON.stringify({ nodes: [...NODES, ...NODES] }));
  expect(coveredTopics(map)).toEqual([]);
});

test('a host changes the look of the selected topic, and what it does not say stays', () => {
  const check = openMap('A');
  const { map, topic } = check.mine;
  const change = (record: object) => applyRequestedFormats(map, JSON.stringify(record));
  // The number is taken from "14px", but "True" is not equal to "true", so it turns italic off.
  check.run('restyling', () =>
    change({
      ...{ text: 'New', image: '{0B6E7A70-0001-4000-8000-000000000001}', imageSize: '400,200', shape: 5 },
      ...{ fillColor: '0x102030ff', fontName: 'Arial', fontSize: '14px', fontBold: true, fontItalic: 'True' },
    }),
  );
  const { text, shape, fillColor, font, imageSize, imageId } = topic('A');
  const values = () =>
    [text, shape, fillColor, font.name, font.size, font.bold].map((cell) => cell.getValue());
  expect(values()).toEqual(['New', 5, '0x102030ff', 'Arial', 14, true]);
  expect(font.italic.getValue()).toBe(false);
  expect(String(imageSize.getValue())).toBe('100,50');
  expect(imageId.getValue()).toBe('0b6e7a70-0001-4000-8000-000000000001');
  // None of these values passes its check, so the look stays. The text is emptied all the same,
  // since a request without `text` means an empty one.
  change({ shape: 'x', fillColor: 'javascript:', fontSize: -3, image: 'none', fontName: {} });
  expect(values()).toEqual(['', 5, '0x102030ff', 'Arial', 14, true]);
});

test('a topic without a picture takes no room for one when a host sends a size for it', () => {
  const { map, topic } = openMap('A').mine;
  const before = String(topic('A').box.size);
  // The size is stored, but the box is measured with it only when the topic has an image.
  applyRequestedFormats(map, '{"text": "A", "imageSize": "400,200"}');
  expect(String(topic('A').box.size)).toBe(before);
});

test('undo also takes back a look that the topic had by its style before a host asked for it', () => {
  const { topic, map, stack } = openMap('A').mine;
  const { bold } = topic('A').font;
  applyRequestedFormats(map, '{"text": "A", "fontBold": "false"}');
  // The cell now holds a value of its own, so undo has to restore the automatic state and not just
  // the look.
  expect(bold.isAutomatic()).toBe(false);
  stack.undo();
  expect(bold.isAutomatic()).toBe(true);
});

test.each(['', 'no JSON', '[]', '7', '{"nodes": {}}', '{"nodes": [null, {"text": ""}]}', '{"nodes": []}'])(
  'a host that sends %j builds nothing',
  (json) => {
    const { map, stack } = openMap('A').mine;
    addRequestedTopics(map, json);
    // An object without `text` would empty A and leave a step, so only input that is no object
    // goes to both functions.
    if (!json.startsWith('{')) applyRequestedFormats(map, json);
    expect(stack.isAtStart).toBe(true);
    expect(writeOutline(map)).toContain('A1');
  },
);
