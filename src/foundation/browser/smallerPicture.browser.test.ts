import { expect, test, vi } from 'vitest';
import { encodePicture, readPicture, smallerPicture } from './smallerPicture.ts';

/** Much detail makes a large file. */
async function photo(type: string, opacity: number): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = 900;
  canvas.height = 600;
  const pen = canvas.getContext('2d');
  const image = new ImageData(canvas.width, canvas.height);
  for (let at = 0; at < image.data.length; at++) {
    image.data[at] = at % 4 === 3 ? opacity : Math.sin(at * at) * 127 + 127;
  }
  pen?.putImageData(image, 0, 0);
  return (await encodePicture(canvas, type)) as Blob;
}

test.each([
  ['a photo', 'image/jpeg', 255, 'image/jpeg'],
  ['a screenshot', 'image/png', 255, 'image/jpeg'],
  ['a picture that one can see through', 'image/png', 100, 'image/png'],
])('%s is made smaller until it fits, in its own proportions', async (_, type, opacity, result) => {
  const file = await photo(type, opacity);
  expect(file.size).toBeGreaterThan(50_000);
  const small = (await smallerPicture(file, 50_000)) as Blob;
  expect(small.size).toBeLessThanOrEqual(50_000);
  expect(small.type).toBe(result);
  const picture = await readPicture(small);
  expect((picture?.naturalWidth ?? 0) / (picture?.naturalHeight ?? 1)).toBeCloseTo(1.5, 1);
});

test('a picture of a kind that nobody keeps becomes one that is kept', async () => {
  const file = await photo('image/webp', 255);
  expect((await smallerPicture(file, 10 * file.size))?.type).toBe('image/jpeg');
});

test('a large picture is drawn with as many pixels as phones can', async () => {
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="5700" height="4300"><rect width="9" height="9"/></svg>';
  const file = new Blob([drawing], { type: 'image/svg+xml' });
  const picture = await readPicture((await smallerPicture(file, 10_000_000)) as Blob);
  const pixels = (picture?.naturalWidth ?? 0) * (picture?.naturalHeight ?? 0);
  expect(pixels).toBeGreaterThan(16_000_000);
  expect(pixels).toBeLessThanOrEqual(4096 * 4096);
});

test('what is small enough stays as it is; what is no picture gives nothing', async () => {
  const file = await photo('image/png', 255);
  expect(await smallerPicture(file, file.size)).toBe(file);
  expect(
    await smallerPicture(new Blob([new Uint8Array(60)], { type: 'image/jpeg' }), 60_000),
  ).toBeUndefined();
});

test('where a browser invents what a page reads, a file stays as it is or is refused', async () => {
  const file = await photo('image/png', 255);
  const invented = new ImageData(900, 600);
  crypto.getRandomValues(invented.data.subarray(0, 60_000));
  vi.spyOn(CanvasRenderingContext2D.prototype, 'getImageData').mockReturnValue(invented);
  expect(await smallerPicture(file, file.size)).toBe(file);
  await expect(smallerPicture(file, file.size - 1)).rejects.toThrow('To protect you');
  vi.restoreAllMocks();
});

test.each(['image/png', 'image/jpeg'])(
  'of a small %s that was cut off, only what can be seen is taken',
  async (type) => {
    const canvas = document.createElement('canvas');
    canvas.getContext('2d')?.fillRect(0, 0, canvas.width, canvas.height);
    const file = (await encodePicture(canvas, type)) as Blob;
    const beginning = (bytes: number) => file.slice(0, bytes, type);
    expect(await smallerPicture(beginning(60), file.size)).toBeUndefined();
    expect(await smallerPicture(beginning(file.size * 0.95), file.size)).toBeDefined();
  },
);
