/*
 * Runs the photo editor from `launchPhotoEditor` to the saved blob in a browser. `open` starts it
 * on a drawn picture and waits until it can be used; the tests then work its buttons, sliders and
 * keys. What is saved lands in `saved`, and `answer` decides what the editor is told about it. The
 * results are read back as a size and a few greys, which tell where the white half of the picture
 * has gone.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { readPicture } from '../../foundation/browser/smallerPicture.ts';
import { defined } from '../../foundation/testing/defined.ts';
import type { PictureSaveAnswer } from '../../importExport/photoEditing.ts';
import { openPage } from '../testing/openPage.ts';
import { launchPhotoEditor } from './launchPhotoEditor.ts';

/** Left half white, right half black. */
function picture(type: string): string {
  const canvas = document.createElement('canvas');
  canvas.width = 400;
  canvas.height = 200;
  const pen = canvas.getContext('2d');
  // A new canvas draws in black, so the first fill makes the whole picture black and the second
  // whitens its left half.
  pen?.fillRect(0, 0, 400, 200);
  if (pen) pen.fillStyle = '#fff';
  pen?.fillRect(0, 0, 200, 200);
  return canvas.toDataURL(type);
}

let saved: Blob[] = [];
/**
 * Read at the moment of saving, so a test can set it before it opens the editor.
 */
let answer: PictureSaveAnswer = { closes: true };
const onError = vi.fn();
const onClose = vi.fn();

/** On a busy machine, browsers may take long to encode a picture. */
const eventually = (check: () => void) => vi.waitFor(check, { timeout: 30_000 });

const control = (selector: string) => document.querySelector(`.photo ${selector}`) as HTMLElement;

async function open(source: string): Promise<void> {
  launchPhotoEditor(
    'edited',
    source,
    async (_, result) => {
      if (result instanceof Blob) saved.push(result);
      return answer;
    },
    onError,
    onClose,
  );
  // Saving is enabled last, after the frame is in place and the controls are connected. Clicks
  // before that could be lost.
  await eventually(() => expect(document.querySelector('.photo [name=save]:enabled')).not.toBeNull());
}

beforeEach(() => {
  openPage();
  [saved, answer] = [[], { closes: true }];
  vi.clearAllMocks();
});

async function pixelsOf(blob: Blob | undefined) {
  const image = defined(blob && (await readPicture(blob)));
  const canvas = document.createElement('canvas');
  const [width, height] = [image.naturalWidth, image.naturalHeight];
  Object.assign(canvas, { width, height });
  const pen = canvas.getContext('2d');
  pen?.drawImage(image, 0, 0);
  // Reads one channel, enough for greys, and rounds to tens, so that small losses of a JPEG don't
  // matter. White, 255, becomes 260.
  const grey = (x: number, y: number) => Math.round((pen?.getImageData(x, y, 1, 1).data[0] ?? 0) / 10) * 10;
  return { width, height, grey };
}

/** Width, height, and the grey at the middle of the left edge and of the top edge. */
async function read(blob: Blob | undefined) {
  const { width, height, grey } = await pixelsOf(blob);
  return [width, height, grey(5, height / 2), grey(width / 2, 5)];
}

test('a photo is turned, mirrored and darkened in its own size, and stays a photo', async () => {
  await open(picture('image/jpeg'));
  await userEvent.click(control('[value=right]'));
  await userEvent.click(control('[value=upsideDown]'));
  const brightness = control('[name=brightness]') as HTMLInputElement;
  // A slider at -50 gives a factor of 0.5. Setting the value fires nothing, so the event is sent
  // by hand.
  brightness.value = '-50';
  brightness.dispatchEvent(new Event('input'));
  await userEvent.click(control('[name=save]'));
  await eventually(() => expect(onClose).toHaveBeenCalledOnce());
  // Turning has swapped 400 × 200 to 200 × 400. The middle of the left edge lies where white meets
  // black, so any value will do there.
  expect(saved[0]?.type).toBe('image/jpeg');
  // White was at the left, came to the top, and went to the bottom.
  expect(await read(saved[0])).toEqual([200, 400, expect.anything(), 0]);
  expect(document.querySelector('dialog')).toBeNull();
});

test('black is as black inside the frame as it is saved', async () => {
  await open(picture('image/png'));
  const shown = await page.elementLocator(control('.cropper-crop-box')).screenshot({ save: false });
  const { width, height, grey } = await pixelsOf(
    await (await fetch(`data:image/png;base64,${shown}`)).blob(),
  );
  // At 0.8 of the width it is well inside the black half, whatever size the picture has on the
  // screen.
  expect(grey(width * 0.8, height / 2)).toBe(0);
  await userEvent.keyboard('{Escape}');
});

test('the frame is moved and resized by keys, and follows the picture as it turns', async () => {
  await open(picture('image/png'));
  // The arrow keys are heard on the stage alone, so it needs the focus.
  control('.photo_stage').focus();
  // Each press asks for a frame 10 pixels narrower while its left edge stays, which leaves a strip
  // of the white half.
  for (let step = 0; step < 40; step++) await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}');
  await userEvent.click(control('[value=left]'));
  await userEvent.click(control('[name=save]'));
  await eventually(() => expect(saved).toHaveLength(1));
  const [width, height, left] = await read(saved[0]);
  // The old height of 200 is now the width, and 260 is white. A height below 200 means that less
  // than half of the former 400 is left.
  expect([saved[0]?.type, width, left]).toEqual(['image/png', 200, 260]);
  expect(height).toBeLessThan(200);
});

test('the frame stays around the same part when the phone is turned', async () => {
  // Remembered because the size of the window outlasts the test; it is put back at the end.
  const { innerWidth: width, innerHeight: height } = window;
  await page.viewport(390, 700);
  await open(picture('image/png'));
  control('.photo_stage').focus();
  for (let step = 0; step < 10; step++) await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}');
  const frame = () => control('.cropper-crop-box').getBoundingClientRect();
  // The frame's share of the picture's width. It can be compared across window sizes, which pixels
  // can't.
  const shown = () => frame().width / control('.cropper-canvas').getBoundingClientRect().width;
  const before = shown();
  expect(before).toBeLessThan(0.9);
  await page.viewport(700, 390);
  // The frame is put back in a later animation frame, so the check has to wait for it. One decimal
  // allows a difference below 0.05.
  await eventually(() => {
    expect(shown()).toBeCloseTo(before, 1);
    const { top, bottom } = control('.photo_stage').getBoundingClientRect();
    expect([frame().top >= top, frame().bottom <= bottom]).toEqual([true, true]);
  });
  await userEvent.keyboard('{Escape}');
  await page.viewport(width, height);
});

test('it stays open with the reason when the picture is not stored; Escape gives up', async () => {
  answer = { closes: false, problem: 'The disk is full.' };
  await open(picture('image/png'));
  await userEvent.click(control('[name=save]'));
  await eventually(() => expect(control('.problem').textContent).toBe('The disk is full.'));
  // The editor stays usable after a failed save, so closing is told only after Escape.
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('a picture that cannot be loaded closes the editor and is told', async () => {
  launchPhotoEditor('edited', 'data:image/png;base64,AAAA', async () => answer, onError, onClose);
  await eventually(() => expect(onError).toHaveBeenCalledOnce());
  // `launchPhotoEditor` closes before it reports the failure, so both functions are called, each
  // once.
  expect(onClose).toHaveBeenCalledOnce();
  expect(document.querySelector('dialog')).toBeNull();
});
