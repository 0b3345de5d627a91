import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { MobileTests } from '../../foundation/browser/device.ts';
import { createProfile, createSettings } from '../../foundation/settings.ts';
import type { ClipboardEvents } from './clipboardEvents.ts';
import { createPageServices } from './pageServices.ts';

afterEach(() => {
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

const servicesOf = (useSystemClipboard: boolean, ofHost?: Record<string, unknown>) =>
  createPageServices(
    { ...createSettings(), useSystemClipboard },
    {
      searchEngineHost: '',
      quit() {},
      ui: { closeAllPanelsColorpickers() {}, onProgressStarting() {}, onProgressFinishing() {} },
    },
    ofHost,
  );

let last: ClipboardEvents | undefined;

function startClipboard(isOn = true, ofHost?: Record<string, unknown>) {
  document.body.innerHTML = '<input id="hidden-input" value="" /><input id="other" value="mine" />';
  // The `ClipboardEvents` of an earlier test still listens to the document.
  if (last) last.onPasteFromClipboard = () => false;
  const { manipulator } = servicesOf(isOn, ofHost);
  last = manipulator;
  manipulator.start();
  /** The browser's event as it comes from the element that has the focus; answers whether the core has taken it. */
  const raise = (type: string, data: Record<string, string> = {}) => {
    const clipboardData = new DataTransfer();
    for (const [format, text] of Object.entries(data)) clipboardData.setData(format, text);
    const event = new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
    const copied = Object.fromEntries(
      [...clipboardData.types].map((format) => [format, clipboardData.getData(format)]),
    );
    return { isTaken: event.defaultPrevented, copied };
  };
  return { manipulator, raise };
}

test('copy, cut and paste reach the core, and leave the clipboard alone when that has nothing to copy', () => {
  const { manipulator, raise } = startClipboard();
  expect(document.activeElement?.id).toBe('hidden-input');
  // A selected blank would replace what the user has copied elsewhere.
  expect(getSelection()?.toString()).toBe('');
  expect(raise('copy')).toEqual({ isTaken: false, copied: {} });

  manipulator.onPopulateClipboard = (isCut) => ({ text: '', html: isCut ? '<b>cut</b>' : '<b>copy</b>' });
  expect(raise('cut')).toEqual({ isTaken: true, copied: { 'text/html': '<b>cut</b>' } });
  manipulator.onPasteFromClipboard = vi.fn(() => true);
  expect(raise('paste', { 'text/plain': 'text' }).isTaken).toBe(true);
  expect(manipulator.onPasteFromClipboard).toHaveBeenCalledWith({ json: '', text: 'text', html: '' }, false);
});

const TEXT_BOX =
  '<div id="userInputHolder" hidden style="display: block"><textarea id="userInput"></textarea></div>';

test.each(['', TEXT_BOX])(
  'hosts hear what is typed on the map, whichever field has the keyboard',
  async (box) => {
    const { manipulator } = startClipboard();
    document.body.insertAdjacentHTML('beforeend', box);
    manipulator.focusHiddenArea();
    manipulator.hiddenInputListener = vi.fn();
    await userEvent.keyboard('a b');
    expect(manipulator.hiddenInputListener).toHaveBeenLastCalledWith('a b');
  },
);

test('on a tablet, the command key of a keyboard gives the map a field to copy from, and nothing else does', () => {
  startClipboard(true, { isMobile: { iOS: () => true } });
  const press = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  press('a');
  expect(document.activeElement).toBe(document.body);
  press('Meta');
  expect(document.activeElement?.id).toBe('hidden-input');
});

test('other fields of the page keep their own clipboard, and settings can leave it all to the browser', () => {
  const { manipulator, raise } = startClipboard();
  manipulator.onPasteFromClipboard = () => true;
  document.getElementById('other')?.focus();
  expect(raise('paste', { 'text/plain': 'text' }).isTaken).toBe(false);

  const off = startClipboard(false);
  off.manipulator.onPasteFromClipboard = () => true;
  off.manipulator.focusHiddenArea();
  expect(off.raise('paste').isTaken).toBe(false);
});

test('a press of the mouse wheel pastes nothing on the map, and opens links', () => {
  startClipboard();
  document.body.insertAdjacentHTML('beforeend', '<button>Add</button><a href="#map">Map</a>');
  const isLeftToBrowser = (selector: string) => {
    const press = new MouseEvent('auxclick', { button: 1, bubbles: true, cancelable: true });
    return document.querySelector(selector)?.dispatchEvent(press);
  };
  expect(['button', 'a'].map(isLeftToBrowser)).toEqual([false, true]);
});

test('services that a host has set before are kept beside the others', () => {
  const [launchEditor, downloadBlob] = [vi.fn(), vi.fn()];
  const services = servicesOf(true, { Aviary: { launchEditor }, research: {}, downloadBlob, own: 5 });
  expect(services).toMatchObject({ Aviary: { launchEditor }, downloadBlob, own: 5 });
  expect(services.research.start).toBeTypeOf('function');
});

test('a host may replace a part of a service', () => {
  const { isMobile, research } = servicesOf(true, { isMobile: { Windows: () => true } });
  expect([isMobile.any(), servicesOf(true).isMobile.any()]).toEqual([true, false]);
  research.flickr.baseUrl = ({ id }) => `https://a.example/${id}`;
  const found = research.flickr.model({ photos: { pages: 1, photo: [{ id: 7 }] } }, 1);
  expect(found?.photos).toMatchObject([{ thumb: 'https://a.example/7_s.jpg' }]);
});

test('a host may ask for the kind of device while the page loads, and correct it', () => {
  const { core } = createProfile('browser') as { core: { isMobile: MobileTests } };
  expect([core.isMobile.any(), servicesOf(true, core).isMobile.any()]).toEqual([false, false]);
  core.isMobile.Windows = () => true;
  expect([core.isMobile.any(), servicesOf(true, core).isMobile.any()]).toEqual([true, true]);
});

test('downloads pass on the content of a file, and nothing of an error page', async () => {
  const { downloadBuffer, downloadBlob, dataURItoBlob } = servicesOf(true);
  const answers = [new Response('map'), new Response(''), new Response('not found', { status: 404 })];
  vi.spyOn(window, 'fetch').mockImplementation(
    async () => answers.shift() ?? Promise.reject(new Error('lost')),
  );
  const next = () => new Promise((resolve) => downloadBuffer('a', resolve));
  expect([await next(), await next(), await next(), await next()]).toEqual([
    'data:;base64,bWFw',
    'data:;base64,',
    undefined,
    undefined,
  ]);
  expect(await new Promise((resolve) => downloadBlob('a', resolve))).toBeUndefined();

  const blob = dataURItoBlob('data:image/png;base64,bWFw');
  expect([blob.type, await blob.text()]).toEqual(['image/png', 'map']);
  expect(await dataURItoBlob('data:text/plain,a%20č%C4%8D').text()).toBe('a čč');
  const noText = await dataURItoBlob('data:image/png,%89PNG%FF').arrayBuffer();
  expect([...new Uint8Array(noText)]).toEqual([0x89, 0x50, 0x4e, 0x47, 0xff]);
});

test('a picture and other files that are dropped together all reach the core, the picture first', async () => {
  const surface = document.createElement('canvas');
  surface.id = 'myCanvas';
  document.body.append(surface);
  surface.getContext('2d')?.fillRect(0, 0, 9, 9);
  const { research } = servicesOf(true);
  research.onDroppedHandler = vi.fn();
  research.start();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['text'], 'notes.txt', { type: 'text/plain' }));
  const picture = await new Promise<Blob | null>((resolve) => surface.toBlob(resolve));
  dataTransfer.items.add(new File([picture ?? ''], 'photo.png', { type: 'image/png' }));
  surface.dispatchEvent(new DragEvent('drop', { dataTransfer }));
  await expect
    .poll(() => vi.mocked(research.onDroppedHandler).mock.lastCall?.[4])
    .toMatchObject([
      { kind: 'imageBlob', fileName: 'photo.png' },
      { kind: 'text', fileName: 'notes.txt' },
    ]);
});

test('a link that is dragged beside the map is refused, since the browser would open it in place of the editor', () => {
  document.body.innerHTML = '<button>Tool</button><input />';
  servicesOf(true).research.start();
  const isRefusedBy = (selector: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData('text/uri-list', 'https://example.org/');
    const event = new DragEvent('dragover', { dataTransfer, bubbles: true, cancelable: true });
    return document.querySelector(selector)?.dispatchEvent(event) === false;
  };
  expect(isRefusedBy('button')).toBe(true);
  expect(isRefusedBy('input')).toBe(false);
});

test('simulated clicks reach elements under the veil of the tour', () => {
  const { dispatchEvent } = servicesOf(true).simulate;
  document.body.innerHTML = `
    <div class="myCanvasQT" style="position:fixed;inset:0;z-index:7771998"></div>
    <button class="tool" style="position:fixed;z-index:2000;left:0;top:0;width:50px;height:50px">Tool</button>
    <div id="tabs"><button role="tab">1</button><button role="tab">2</button></div>`;
  const clicked: unknown[] = [];
  document.body.addEventListener('click', ({ target }) => clicked.push((target as Element).textContent));
  expect(dispatchEvent('@tool', 'click', 10, 10)).toBe(true);
  expect(dispatchEvent('@other', 'click', 10, 10)).toBe(false);
  expect(dispatchEvent('.tool', 'click', 0, 0)).toBe(true);
  expect(dispatchEvent('#tabs;1', 'activate', 0, 0)).toBe(true);
  expect(clicked).toEqual(['Tool', 'Tool', '2']);
  expect(document.querySelector<HTMLElement>('.myCanvasQT')?.style.zIndex).toBe('7771998');
});
