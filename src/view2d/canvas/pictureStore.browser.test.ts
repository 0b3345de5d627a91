/*
 * Runs the picture store in a real browser against a host that only notes what it is asked, so a
 * test plays the host by calling `resourceIsReady` itself. Loads are started first and answered,
 * broken or left to time out afterwards, because an answer finds no element before `load` has
 * created one. Pictures mostly come as data texts, which need no network.
 */
import { expect, it, vi } from 'vitest';
import { createSettings, type Settings } from '../../foundation/settings.ts';
import { dataUrlOf, isReadable, PictureStore, type PictureType } from './pictureStore.ts';

/**
 * The red area is 50 wide, so a picture of width 40 is covered completely and its average colour
 * is pure, opaque red.
 */
const svg = (width: number) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20"><path fill="red" d="M0 0h50v20H0z"/></svg>`)}`;

function storeWith(settings: Partial<Settings> = {}, patience?: number) {
  // Holds one entry for each request, so its length tells how often the store has asked.
  const asked: [string, PictureType][] = [];
  const needsRender = vi.fn();
  const debug = vi.fn();
  const askHost = (address: string, type: PictureType) => asked.push([address, type]);
  const store = new PictureStore(
    { settings: { ...createSettings(), ...settings }, askHost, debug, needsRender },
    patience,
  );
  return { store, asked, debug, needsRender };
}

it('loads a picture once for all who show it, and gives its pixels', async () => {
  const { store } = storeWith();
  const both = [store.load(svg(40)), store.load(svg(40))];
  const [first, second] = await Promise.all(both);
  expect(first?.naturalWidth).toBe(40);
  expect(second).toBe(first);
  // The shared request has ended by now, so this goes through the weak reference to the element,
  // which `first` keeps alive.
  expect(await store.load(svg(40))).toBe(first);
  if (first) expect(store.dataUrl(first)).toMatch(/^data:image\/png;base64,/);
  if (first) expect(store.colorOf(first)).toBe('0xff0000ff');
});

it('tells the host of a picture that nobody may read, and finds those of the page by name', () => {
  const { store, debug } = storeWith();
  const foreign = Object.assign(new Image(), { id: 'foreign', src: 'http://a.example/sky.png' });
  document.body.append(foreign);
  expect([dataUrlOf(store, 'foreign'), dataUrlOf(store, 'nobody')]).toEqual([undefined, undefined]);
  // Once, not twice: for an id without an element, `dataUrlOf` returns before it reaches the
  // store.
  expect(debug).toHaveBeenCalledOnce();
  foreign.remove();
});

it.each([
  ['an address without a picture', '/there/is/none.png', {}],
  ['no address', '', {}],
  ['an address that is none', 'http://', {}],
  ['broken data', 'data:image/png;base64,AAAA', {}],
  ['a viewer that only shows embedded pictures', '/favicon.ico', { imagesOffline64: true }],
  ['a host that never answers', '/favicon.ico', { imageResolver: false }],
])('ends the wait for %s', async (_case, address, settings) => {
  // Only the silent host needs the 200 ms; the other cases end by themselves.
  expect(await storeWith(settings, 200).store.load(address)).toBeUndefined();
});

it('takes pictures from the native host, also again after they are shown', async () => {
  const { store, asked, needsRender } = storeWith({ imageResolver: false });
  expect(store.resourceIsReady('key', svg(40))).toBe(false);
  const waiting = store.load('key', 'icon');
  expect(asked).toEqual([['key', 'icon']]);
  expect(store.resourceIsReady('key', svg(40))).toBe(true);
  const picture = await waiting;
  expect(picture?.naturalWidth).toBe(40);

  // Nothing is loading any more, so the same element gets the new data and the store asks for a
  // redraw.
  expect(store.resourceIsReady('key', svg(60))).toBe(true);
  await expect.poll(() => needsRender).toHaveBeenCalled();
  expect(picture?.naturalWidth).toBe(60);
});

it.each(['before', 'after'])(
  'asks again for a picture that was given up %s the connection was back',
  async (moment) => {
    const { store, asked } = storeWith({ imageResolver: false });
    const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
    const listens = vi.spyOn(window, 'addEventListener');
    const waiting = store.load('key');
    store.resourceIsReady('key', 'data:image/png;base64,AAAA');
    // Waits until the store listens for the connection. In the other case the event below goes
    // unheard, and the store has to notice by `navigator.onLine` that it may ask again.
    if (moment === 'before') await expect.poll(() => listens.mock.calls.flat()).toContain('online');
    expect(asked).toHaveLength(1);
    for (const spy of [isOnline, listens]) spy.mockRestore();
    window.dispatchEvent(new Event('online'));
    await expect.poll(() => asked).toHaveLength(2);
    store.resourceIsReady('key', svg(40));
    expect((await waiting)?.naturalWidth).toBe(40);
  },
);

it('knows the pictures that would make an export fail', () => {
  const picture = new Image();
  picture.src = 'https://pictures.example/cat.jpg';
  expect(isReadable(picture)).toBe(false);
  picture.crossOrigin = 'anonymous';
  expect(isReadable(picture)).toBe(true);
  picture.crossOrigin = null;
  // A relative address resolves to the page's own origin.
  picture.src = '/cat.jpg';
  expect(isReadable(picture)).toBe(true);
});
