/*
 * Checks the sizes and places that `measureTopic` calculates, and when `TopicArea` calculates
 * them. `subtopic` fixes font, line and positions, on which the expected numbers depend. Tests
 * change a topic and then read `box.size`, `box.rect` or `box.measures`; the reading, not the
 * change, measures the topic.
 */
import { expect, test } from 'vitest';
import { Point, Size } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { ImagePosition, PenWidth, TopicShape } from '../../properties/enums.ts';
import { IndicatorType } from '../../properties/viewEnums.ts';
import type { Topic } from '../items/topic.ts';
import { IconResource, ImageResource } from '../pictures/resources.ts';
import { openTestMap } from '../testing/openTestMap.ts';

/** A subtopic with a line 1 wide around it, and a font of 10 points. */
function subtopic() {
  // T is on the third level, so it gets the narrowest margin, 0.25 of the line height; A would get
  // 0.335 as a main topic.
  const { map, topic } = openTestMap('C\n  A\n    T');
  const T = topic('T');
  T.font.size.setValue(10);
  T.text.setValue('');
  T.lineWidth.setValue(PenWidth.onePenWidth);
  for (const cell of [T.imagePosition, T.iconPosition]) cell.setValue(ImagePosition.imageLeft);
  return { map, T, C: topic('C') };
}

/**
 * The picture is set before the image is given to the topic, since `sizeOfImage` yields nothing
 * without one.
 */
const showImage = (topic: Topic, naturalWidth: number, naturalHeight: number) => {
  const image = new ImageResource(topic.map);
  image.picture = { naturalWidth, naturalHeight };
  topic.setImage(image);
};

test('an empty topic is one line high', () => {
  const { T } = subtopic();
  // The line height is 10 * 1.33 = 13.3, so the margin is 3.325, and 5.325 at the sides, where
  // icons may stand. The outline adds 5 left and right and 2 above and below: 2 * (5.325 + 5) =
  // 20.65 and 13.3 + 2 * (3.325 + 2) = 23.95.
  expect(T.box.size.width).toBeCloseTo(20.65, 1);
  expect(T.box.size.height).toBeCloseTo(23.95, 1);
  expect(T.box.measures.text).toMatchObject({
    x: expect.closeTo(10.325),
    y: expect.closeTo(5.325),
    width: 0,
  });
});

test('letters of a damaged map are not larger than can be drawn', () => {
  const { T } = subtopic();
  T.font.size.setValue(1e15);
  expect(T.box.size.height).toBeLessThan(5000);
  // The limit applies to measuring alone; the stored value stays as it was.
  expect(T.font.size.getValue()).toBe(1e15);
});

test('the central topic has the widest margin', () => {
  const { C } = subtopic();
  C.font.size.setValue(16);
  C.shape.setValue(TopicShape.noShape);
  const { font, text } = C.box.measures;
  // 16 points are 21.28 units, and 0.575 of that is the margin of 12.236. The CSS font has whole
  // pixels, while the layout keeps the fraction.
  expect([font, text.y]).toEqual(['normal normal normal 21px Arial', expect.closeTo(12.236)]);
  expect(C.box.size.height).toBeCloseTo(12.236 + 21.28 + 12.236);
});

test.each([
  ['a large picture shrinks', [400, 200], undefined, [104, 54]],
  ['a small one grows', [50, 25], undefined, [104, 54]],
  ['the user chose a size', [50, 25], '120,80', [124, 84]],
  ['an unreadable size', [50, 25], 'large', [54, 29]],
])('images: %s', (_name, [width = 0, height = 0], imageSize, area) => {
  const { T } = subtopic();
  T.imageSize.setUserValue(imageSize);
  showImage(T, width, height);
  const { image } = T.box.measures;
  // The areas include a margin of 2 on each side, so 100 by 50 becomes 104 by 54. A size that
  // cannot be parsed falls back to the natural 50 by 25, not to the fitted size.
  expect([image?.width, image?.height].map((side) => Math.round(side ?? 0))).toEqual(area);
});

test('image and icons stand beside the text, icons outside', () => {
  const { map, T } = subtopic();
  T.text.setValue('text');
  showImage(T, 100, 100);
  T.addIcon(new IconResource(map));
  const order = () => {
    const { text, image, icons } = T.box.measures;
    const areas = Object.entries({ text, image, icons }).map(([name, area]) => ({ name, x: area?.x ?? 0 }));
    return areas.sort((a, b) => a.x - b.x).map(({ name }) => name);
  };
  // With both on the left, the icons take column 0, the image the middle cell and the text the
  // cell across, column 2.
  expect(order()).toEqual(['icons', 'image', 'text']);
  T.iconPosition.setValue(ImagePosition.imageRight);
  expect(order()).toEqual(['image', 'text', 'icons']);
  T.imagePosition.setValue(ImagePosition.imageRight);
  expect(order()).toEqual(['text', 'image', 'icons']);
  T.iconPosition.setValue(ImagePosition.imageTop);
  // The row of icons is 20 + 2 * 2 = 24 high, so it ends above the text.
  expect(T.box.measures.icons?.y).toBeLessThan(T.box.measures.text.y - 24);
});

test.each([ImagePosition.imageLeft, ImagePosition.imageRight])(
  'an image or icon on side %i does not change how far the text is from the opposite edge',
  (side) => {
    const { map, T } = subtopic();
    for (const cell of [T.imagePosition, T.iconPosition]) cell.setValue(side);
    T.text.setValue('text');
    const isLeft = side === ImagePosition.imageLeft;
    const edge = () => {
      const { text, outline } = T.box.measures;
      return isLeft ? outline.size.width - text.right : text.left;
    };
    const alone = edge();
    showImage(T, 100, 50);
    const { text, image = new Rect() } = T.box.measures;
    const gap = isLeft ? text.left - image.right : image.left - text.right;
    // The gap of 4 is taken from the margin on the image's side, so the opposite edge keeps its
    // distance.
    expect([edge(), gap]).toEqual([expect.closeTo(alone), expect.closeTo(4)]);
    T.addIcon(new IconResource(map));
    expect(edge()).toBeCloseTo(alone);
  },
);

test('a change is measured once, when the size is asked for, and keeps the corner', () => {
  const { map, T } = subtopic();
  const measurer = map.ports.measurer;
  let measured = 0;
  Object.assign(map.ports, {
    measurer: {
      ...measurer,
      // An empty text is never passed to the measurer, so reading `rect` before the changes does
      // not count.
      measureWidth: (text: string, font: string) => {
        measured += 1;
        return measurer.measureWidth(text, font);
      },
    },
  });
  T.box.setPosition(new Point(30, 40));
  const { width } = T.box.rect;
  T.text.setValue('first');
  T.text.setValue('second');
  T.followStyle();
  // The test measurer gives 8 units per letter here, so the six letters of "second" add 48;
  // "first" is never measured.
  expect(T.box.rect).toMatchObject({ x: 30, y: 40, width: expect.closeTo(width + 48) });
  expect([T.box.center.x > 30, measured]).toEqual([true, 1]);
});

test('a topic whose size is frozen keeps it', () => {
  const { T } = subtopic();
  T.text.setValue('before');
  // Freezing measures a stale topic first, so the size kept is that of "before".
  T.box.isSizeFrozen = true;
  const { width } = T.box.size;
  T.text.setValue('much longer than before');
  expect([T.box.size.width, T.box.measureWithImage(new Size(16, 16)).width]).toEqual([width, width]);
  T.box.isSizeFrozen = false;
  expect(T.box.size.width).toBeGreaterThan(width);
});

test('a topic has room for an image that is still loading, until something changes', () => {
  const { T } = subtopic();
  const { width } = T.box.size;
  expect(T.box.measureWithImage(new Size(16, 16)).width).toBeCloseTo(width + 104);
  expect(T.box.size.width).toBeCloseTo(width + 104);
  T.text.setValue('x');
  expect(T.box.size.width).toBeCloseTo(width + 8);
  T.imageSize.setValue('300,20');
  // The size chosen by the user wins over the natural one: 300 + 2 * 2 for the image and 8 for the
  // letter make 312.
  expect(T.box.measureWithImage(new Size(16, 16)).width).toBeCloseTo(width + 312);
});

test('taps hit the indicators that show, and the image', () => {
  const { T } = subtopic();
  T.box.setPosition(new Point(500, 500));
  const tapsOnIndicators = () => {
    const { x, y, width } = T.box.measures.indicators ?? new Rect();
    // Indicators are 16 wide, so these offsets fall into the first, second and third; those beyond
    // the row are left out.
    return [1, 17, 33]
      .filter((dx) => dx < width)
      .map((dx) => T.box.indicatorAt(new Point(500 + x + dx, 500 + y + 8)));
  };
  const { link, note, image, customProperty, none } = IndicatorType;
  T.link.setValue('https://example.org');
  T.propertyList.restore({ name: 'Cost' });
  expect(tapsOnIndicators()).toEqual([link, customProperty]);
  T.note.html.setValue('<p>Note</p>');
  expect(tapsOnIndicators()).toEqual([link, note, customProperty]);
  showImage(T, 100, 100);
  // `getImageRect` includes the margin of 2, so this point lies on the margin and still counts as
  // the image.
  const corner = T.box.getImageRect()?.topLeft.plus(new Point(1, 1)) ?? new Point();
  expect([T.box.indicatorAt(corner), T.box.indicatorAt(T.box.position)]).toEqual([image, none]);
});
