/*
 * Runs `changeTopicImage` on small maps, moving the clock by hand with `frames.run` and letting
 * pictures come with `pictures.arrive`, so that fading and loading can meet in different orders.
 * Model values such as `topic.image` hold as soon as the command returns, whereas `shown` gives
 * what is on the screen at that moment. `recorded` turns the last step of the history into short
 * texts. The later tests count steps to see which calls have become an edit of their own.
 */
import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { fontCommands } from '../formats/formats.ts';
import type { MindMap } from '../map.ts';
import { ImageResource } from '../pictures/resources.ts';
import { selectOnly, selectVisible } from '../selection.ts';
import { openTestMap, type TestMap } from '../testing/openTestMap.ts';
import { changeTopicImage } from './topicImages.ts';

/**
 * The same name gives the same id but a new object, so a repeated upload is known by its id alone.
 */
const upload = (map: MindMap, name = 'upload') => new ImageResource(map, { guid: idOf(name), name });

/** What the last step recorded: each changed property, with its new value unless that is a whole record. */
const recorded = ({ stack }: TestMap) =>
  stack.last?.actions.map((action) => {
    if (!('property' in action)) return action.kind;
    const { kind, value, isAuto } = action.property;
    // A known size of 100 by 50 reads `1023 100,50`, one that is not known yet reads `1023
    // automatic`.
    return value.startsWith('{') ? kind : `${kind} ${isAuto ? 'automatic' : value}`;
  });

test('the old image fades out while the new one loads, then that one fades in', async () => {
  const opened = openTestMap('C\n  A\n  B');
  const { map, topic, frames, pictures } = opened;
  selectVisible(map, map.topics);
  const shown = shownOf(map);
  const seen = () => shown(() => [topic('A').image?.id, Number(topic('A').opacities[5])]);
  changeTopicImage(map, upload(map, 'first'));
  // The others make room at once, though nobody knows yet how large the pictures are.
  expect(recorded(opened)).toEqual([1018, 1018, 1018, ...Array(3).fill('1023 automatic'), 195, 195]);
  await pictures.arrive();
  // The first image has to finish fading in, or the next change would start from a half visible
  // one.
  frames.run(700);
  changeTopicImage(map, upload(map, 'second'));
  await pictures.arrive();
  // The model has the second image already, while the screen still shows the first.
  expect(map.topics.map(({ image }) => image?.id)).toEqual(Array(3).fill(idOf('second')));
  for (const name of ['first', 'second']) {
    frames.run(200);
    // With a precision of 0, `closeTo` accepts a difference below 0.5, so any opacity under 0.6
    // passes. The looks are at 200, when `first` is going, and at 200 + 150 + 200 = 550, when
    // `second` is coming.
    expect(seen()).toEqual([idOf(name), expect.closeTo(0.1, 0)]);
    frames.run(150);
  }
  // The picture of `first` has been loaded by now, so its size is recorded.
  frames.run(400);
  // This new object has no picture itself. The size is known because `addImage` returns the entry
  // that the map has held since the first upload.
  changeTopicImage(map, upload(map, 'first'));
  expect(recorded(opened)).toEqual([1018, 1018, 1018, ...Array(3).fill('1023 100,50')]);
});

test('neither the step nor the next change waits for a slow picture, which fades in when it comes', async () => {
  const opened = openTestMap('C\n  A');
  const { map, topic, frames, pictures } = opened;
  pictures.onDemand = true;
  selectVisible(map, map.topics);
  const shown = shownOf(map);
  const opacities = () => shown(() => map.topics.map((each) => each.opacities[5]));
  changeTopicImage(map, upload(map));
  expect(recorded(opened)).toEqual([1018, 1018, '1023 automatic', '1023 automatic', 195]);
  // Another edit while the picture is still on its way: it must neither wait nor stop the picture
  // from showing later.
  fontCommands.changeFontSize(map, 20);
  frames.run(700);
  await pictures.arrive();
  expect(topic('A').image?.id).toBe(idOf('upload'));
  // The fade in starts at 0 on arrival, although the old look was gone long before; `null` after
  // another 350 means that no fade is running.
  expect(opacities()).toEqual([0, 0]);
  frames.run(350);
  expect(opacities()).toEqual([null, null]);
  // The arrival is announced outside of any step, so the font size is still the last one.
  expect(recorded(opened)).toEqual(['1013 20', '1013 20', 195]);
});

test('a picture that never comes leaves the topic without one', async () => {
  const { map, topic, frames, pictures } = openTestMap('C');
  // Loading then ends without a picture, and `showLate` announces nothing.
  pictures.picture = undefined;
  selectOnly(map, topic('C'));
  changeTopicImage(map, upload(map));
  await pictures.arrive();
  frames.run(700);
  expect(topic('C').box.measures.image).toBeUndefined();
});

test('a late picture that is no longer wanted does not show', async () => {
  const { map, topic, frames, pictures } = openTestMap('C\n  A');
  pictures.onDemand = true;
  selectVisible(map, map.topics);
  changeTopicImage(map, upload(map, 'first'));
  frames.run(700);
  // Both topics wait for `first`, but A changes its mind. When both pictures come, `showLate`
  // compares each with what the topic has by then, so `first` may show on C and not on A.
  selectOnly(map, topic('A'));
  changeTopicImage(map, upload(map, 'second'));
  frames.run(700);
  await pictures.arrive();
  expect(map.topics.map(({ image }) => image?.id)).toEqual([idOf('first'), idOf('second')]);
  // A is still the only selected topic, so C keeps its picture.
  changeTopicImage(map, Guid.empty);
  frames.run(700);
  expect([topic('A').image, topic('A').imageId.isAutomatic()]).toEqual([null, true]);
  expect(topic('C').image?.picture).toBeDefined();
});

test('the same image again for the same topics is a double click, anything else counts', () => {
  const { map, topic, frames, stack } = openTestMap('C\n  A');
  // Returns the number of steps so far; a call taken for a double click leaves it as it was.
  const choose = (name: string) => {
    changeTopicImage(map, upload(map, name));
    frames.run(100);
    return stack.steps.length;
  };
  selectOnly(map, topic('C'));
  // The second `first` repeats the choice just made and adds no step. The last one does count,
  // because `second` came in between.
  expect(['first', 'first', 'second', 'first'].map(choose)).toEqual([1, 1, 2, 3]);
  selectOnly(map, topic('A'));
  expect(choose('first')).toBe(4);
  // By now too much time has passed for a double click, so the same choice for the same topic is a
  // new step.
  frames.run(700);
  expect(choose('first')).toBe(5);
});

test('an unknown built-in image changes nothing', () => {
  const { map, topic, stack } = openTestMap('C');
  selectOnly(map, topic('C'));
  changeTopicImage(map, idOf('nowhere'));
  // The command returns before it opens an edit, so not even an empty step is left.
  expect(stack.steps).toEqual([]);
  changeTopicImage(map, Guid.from('{A41A4863-557C-468C-B4E4-49D15A23E29B}'));
  // Asks only whether the library knows the image that the topic got, not whether it has the id
  // given above.
  expect(map.ports.library.isTopicImage(topic('C').imageId.getValue())).toBe(true);
});

test('topics that are not selected can get an image, too', () => {
  const { map, topic } = openTestMap('C\n  A\n  B');
  selectOnly(map, topic('C'));
  // The topics given here replace the selection, so the selected C stays without an image of its
  // own.
  changeTopicImage(map, upload(map), [topic('A'), topic('B')]);
  expect(map.topics.map(({ imageId }) => imageId.getUserValue())).toEqual([
    undefined,
    idOf('upload'),
    idOf('upload'),
  ]);
});
