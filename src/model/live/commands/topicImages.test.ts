import { expect, test } from 'vitest';
import { GuidD } from '../../../foundation/guid.ts';
import { TimeStuff } from '../../../foundation/timers.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import type { PMapDocument } from '../map.ts';
import { PImage } from '../pictures/resources.ts';
import { selectAll, selectOnly } from '../selection.ts';
import { openTestMap, type TestMap } from '../testing/openTestMap.ts';
import { changeFontSize } from './formats.ts';
import { changeTopicImage } from './topicImages.ts';

const upload = (map: PMapDocument, name = 'upload') => new PImage(map, { guid: idOf(name), name });

/** What the last step tells: each changed property, with its new value unless that is a whole record. */
const told = ({ stack }: TestMap) =>
  stack.last?.actions.map((action) => {
    if (!('property' in action)) return action.kind;
    const { propertyName, value, isAuto } = action.property;
    return value.startsWith('{') ? propertyName : `${propertyName} ${isAuto ? 'automatic' : value}`;
  });

test('a new image fades in on all selected topics, in one step that tells its size', async () => {
  const opened = openTestMap('C\n  A\n  B');
  const { map, topic, frames, pictures, stack } = opened;
  selectAll(map, true, false, false);
  changeTopicImage(map, upload(map));
  await pictures.arrive();
  expect(map.topics.map(({ myIImage }) => myIImage)).toEqual([null, null, null]);
  frames.run(350);
  expect(map.topics.map(({ myIImage }) => myIImage?.guID)).toEqual(Array(3).fill(idOf('upload')));
  expect(topic('A').alphas[5]).toBeLessThan(1);
  frames.run(350);
  expect([topic('A').alphas[5], stack.stillGoingForward, TimeStuff.globalAsyncLock]).toEqual([
    null,
    false,
    false,
  ]);
  expect(told(opened)).toEqual([1018, 1018, 1018, ...Array(3).fill('1023 100,50')]);
  expect(pictures.asked.length).toBeGreaterThan(0);
});

test('neither the step nor the next change waits for a slow picture', async () => {
  const opened = openTestMap('C\n  A');
  const { map, topic, frames, pictures, stack } = opened;
  pictures.onDemand = true;
  selectOnly(map, topic('A'));
  changeTopicImage(map, upload(map));
  frames.run(350);
  expect([stack.stillGoingForward, TimeStuff.globalAsyncLock]).toEqual([false, false]);
  expect(told(opened)).toEqual([1018, '1023 automatic']);

  changeFontSize(map, 20);
  await pictures.arrive();
  expect(topic('A').myIImage?.guID).toBe(idOf('upload'));
  frames.run(350);
  expect(told(opened)).toEqual(['1013 20']);
});

test('a picture that never comes leaves the topic without one, and nothing behind', async () => {
  const { map, topic, frames, pictures, stack } = openTestMap('C');
  pictures.picture = undefined;
  selectOnly(map, topic('C'));
  changeTopicImage(map, upload(map));
  await pictures.arrive();
  frames.run(350);
  await pictures.arrive();
  expect([topic('C').myIImage, topic('C').alphas[5]]).toEqual([null, null]);
  expect([stack.stillGoingForward, TimeStuff.globalAsyncLock]).toEqual([false, false]);
});

test('a late picture that is no longer wanted does not show', async () => {
  const { map, topic, frames, pictures } = openTestMap('C\n  A');
  pictures.onDemand = true;
  selectAll(map, true, false, false);
  changeTopicImage(map, upload(map, 'first'));
  frames.run(700);
  selectOnly(map, topic('A'));
  changeTopicImage(map, upload(map, 'second'));
  frames.run(700);
  await pictures.arrive();
  expect(map.topics.map(({ myIImage }) => myIImage?.guID)).toEqual([idOf('first'), idOf('second')]);
  changeTopicImage(map, GuidD.empty);
  frames.run(700);
  expect([topic('A').myIImage, topic('A').imageId.isAutomatic()]).toEqual([null, true]);
  expect(topic('C').myIImage?.picture).toBeDefined();
});

test('the second click of a double click only finishes what the first one began', async () => {
  const { map, topic, frames, pictures, stack } = openTestMap('C');
  selectOnly(map, topic('C'));
  changeTopicImage(map, upload(map, 'first'));
  await pictures.arrive();
  frames.run(100);
  changeTopicImage(map, upload(map, 'second'));
  expect(topic('C').myIImage?.guID).toBe(idOf('first'));
  expect([stack.steps.length, stack.stillGoingForward, TimeStuff.globalAsyncLock]).toEqual([1, false, false]);
});

test('an unknown built-in image changes nothing', () => {
  const { map, topic, stack } = openTestMap('C');
  selectOnly(map, topic('C'));
  changeTopicImage(map, idOf('nowhere'));
  expect(stack.steps).toEqual([]);
  changeTopicImage(map, GuidD.from('{A41A4863-557C-468C-B4E4-49D15A23E29B}'));
  expect(map.ports.library.isTopicImage(topic('C').imageId.getValue())).toBe(true);
});
