/*
 * Drives `PictureEditing` with parts made here: `launch` only records the address and the save
 * callback in `opening`, and the uploads answer with a fixed id and size. A test puts a picture on
 * the map, calls `editor.open`, then plays the photo editor by calling the recorded callback, and
 * looks at the map. The shared variables steer these parts or record their calls, and are read at
 * the time of each call, so a test can change them while the editor is open.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openWithHistory } from '../history/testing/openWithHistory.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { changeBgImage } from '../model/live/commands/mapPictures.ts';
import { changeTopicImage } from '../model/live/commands/topicImages.ts';
import type { MindMap } from '../model/live/map.ts';
import { select } from '../model/live/testing/commands.ts';
import { PictureEditing, type PictureSaveAnswer, type SavePicture } from './photoEditing.ts';

/**
 * Both uploads return this id, so an item that has it got its picture through a save.
 */
const NEW = 'aaaaaaaa-bbbb-4ccc-8ddd-000000000001';
const PHOTO = new Blob(['photo'], { type: 'image/jpeg' });

let opened = openWithHistory();
let activeMap: MindMap | null = null;
let isRefused = false;
let opening: { source: string; save: SavePicture } | undefined;
/**
 * Goes up when a progress message opens and down when it closes, so 0 means that each was closed.
 */
let running = 0;
const folders: string[] = [];
const told: string[] = [];

const editor = new PictureEditing({
  activeMap: () => activeMap,
  uploads: {
    async postUrl(_, address) {
      if (address.includes('broken')) throw new Error('No address');
      return { id: NEW, width: 100, height: 100 };
    },
    async postBlob(folder) {
      folders.push(folder);
      return isRefused ? { reason: 'The disk is full.' } : { id: NEW, width: 50, height: 50 };
    },
  },
  launch: (source, save) => {
    opening = { source, save };
  },
  beginProgress() {
    running += 1;
  },
  endProgress() {
    running -= 1;
  },
  tell: (message) => told.push(...message),
});

/**
 * The timer lets promises that are already settled run their continuations; what these change on
 * the map needs the second rest.
 */
const comeToRest = async () => {
  opened.comeToRest();
  await new Promise((resolve) => setTimeout(resolve, 0));
  opened.comeToRest();
};

/** Gives the selected topics some built-in image. */
async function withImage(...names: string[]): Promise<void> {
  const { map } = opened;
  select(map, ...names);
  const image = map.ports.library.randomImage(map);
  if (image) changeTopicImage(map, image);
  await comeToRest();
}

beforeEach(() => {
  opened = openWithHistory('C\n  A\n  B');
  activeMap = opened.map;
  [isRefused, opening] = [false, undefined];
  // Emptied in place, because the editor's parts keep writing to the same arrays.
  folders.length = told.length = 0;
});

async function save(): Promise<PictureSaveAnswer | undefined> {
  const answer = await opening?.save(PHOTO);
  await comeToRest();
  return answer;
}

test('the picture of the topic that was selected last is exchanged; undo brings the old one back', async () => {
  await withImage('A', 'B');
  // Topics are searched from the last selected one backwards, so A is taken, not B, which has the
  // same picture.
  select(opened.map, 'C', 'B', 'A');
  const image = () => opened.topic('A').imageId.getValue();
  const old = image();
  const size = opened.topic('A').imageSize.getValue();
  await editor.open(opened.map, 'images');
  expect(opening?.source).toBe(opened.topic('A').image?.getUrl());
  expect(await save()).toEqual({ closes: true });
  expect([image(), opened.topic('B').imageId.getValue()]).toEqual([NEW, old]);
  // A half that was cut out is half as wide on the map.
  expect(opened.topic('A').imageSize.getValue()).toBe('50,50');
  opened.stack.undo();
  await comeToRest();
  expect([image(), opened.topic('A').imageSize.getValue()]).toEqual([old, size]);
});

test('a picture behind the map goes to its own folder', async () => {
  const { map } = opened;
  await editor.open(map, 'background');
  // There is no picture behind the map yet.
  expect(opening).toBeUndefined();
  const image = map.ports.library.randomBackgroundImage(map);
  if (image) changeBgImage(map, image);
  await comeToRest();
  await editor.open(map, 'background');
  await save();
  expect([map.backgroundImage.id, folders]).toEqual([NEW, ['background']]);
});

test('nothing opens without a picture, or for an unknown folder', async () => {
  select(opened.map, 'A');
  await editor.open(opened.map, 'images');
  await withImage('A');
  // A has a picture now, so only the folder name can stop it. `FINDERS` is a `Map`, where
  // `constructor` isn't found; a plain object would return its inherited function.
  await editor.open(opened.map, 'constructor');
  expect(opening).toBeUndefined();
});

test("a picture that is still loading opens as soon as it is there; if it can't be loaded, the user is told", async () => {
  const { map } = opened;
  const image = map.ports.library.randomBackgroundImage(map);
  if (image) changeBgImage(map, image);
  await editor.open(map, 'background');
  expect(opening?.source).toBe(map.backgroundImage.getUrl());
  opening = undefined;
  map.ports.pictures.load = async () => undefined;
  if (image) changeBgImage(map, image);
  // Otherwise `#loadPicture` would return at once with the loaded picture.
  map.backgroundImage.picture = undefined;
  await editor.open(map, 'background');
  expect([opening, told]).toEqual([undefined, ['The picture could not be loaded.']]);
});

test('a host may return an address in place of the data; the progress message closes in any case', async () => {
  await withImage('A');
  await editor.open(opened.map, 'images');
  // Silences the one error that the failed upload logs.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  expect(await opening?.save('http://a.example/broken')).toMatchObject({ closes: false });
  expect(await opening?.save('http://a.example/sky.png')).toEqual({ closes: true });
  expect([opened.topic('A').imageId.getValue(), running]).toEqual([NEW, 0]);
});

test('a refused picture leaves the editor open, and says why', async () => {
  await withImage('A');
  await editor.open(opened.map, 'images');
  isRefused = true;
  expect(await save()).toEqual({ closes: false, problem: 'The picture is not saved. The disk is full.' });
  expect(opened.topic('A').imageId.getValue()).not.toBe(NEW);
});

test('an answer that comes after its topic was deleted, or another map opened, changes nothing', async () => {
  await withImage('A');
  await editor.open(opened.map, 'images');
  // The picture is still uploaded, but not put on a map that is no longer the active one.
  activeMap = null;
  await save();
  expect(opened.topic('A').imageId.getValue()).not.toBe(NEW);
  activeMap = opened.map;
  // Kept in a variable, as the map no longer contains A after the deletion.
  const topic = opened.topic('A');
  select(opened.map, 'A');
  deleteSelected(opened.map);
  opened.comeToRest();
  // The upload succeeded, so the editor may close, even though `replace` stops at the deleted
  // topic.
  expect(await save()).toEqual({ closes: true });
  expect(topic.imageId.getValue()).not.toBe(NEW);
});
