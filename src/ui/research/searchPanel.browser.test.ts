import { afterEach, expect, test, vi } from 'vitest';
import { createSettings } from '../../foundation/settings.ts';
import {
  type ImageProvider,
  imageSearch,
  type SearchSettings,
} from '../../shell/pageServices/imageSearch.ts';
import { openPage } from '../testing/openPage.ts';
import { panelSize } from './panelSize.ts';

// Puts the real `fetch` back after the test that replaces it.
afterEach(() => void vi.restoreAllMocks());

/** What a host's page brings along. */
const PANEL = `
  <button id="research">Pictures</button>
  <div id="research_menu" hidden>
    <div id="research_menu_buttons">
      <span id="span_researchWord"></span>
      <select id="imageProviders"><option value="flickr">Photos</option><option value="openclipart">Drawings</option></select>
      <button id="btn_researchImage">Search</button>
    </div>
    <div id="research_content_div"><div id="research_content" style="overflow: auto"></div></div>
  </div>`;

/**
 * The title goes into the address as well, so that markup in it is checked in both places.
 */
const photoOf = (title: string) => ({ thumb: 'data:,', normal: `https://a.test/${title}.jpg`, title });

async function openPanel() {
  const asked: string[] = [];
  const imageProvider: ImageProvider = Object.assign(
    async (_amount: number, page: number, word: string) => {
      // Records only requests that reach the provider. Results the panel has cached leave no
      // entry.
      asked.push(`${word} ${page}`);
      return word;
    },
    { model: (word: unknown) => ({ pages: 2, photos: [photoOf(`<b>${word}</b>`)] }) },
  );
  const { core, ui } = openPage({ extra: PANEL, imageProvider });
  const element = (selector: string) => document.querySelector(selector) as HTMLElement;
  const field = () => element('.txt_researchWord') as HTMLInputElement;
  // The panel's code loads asynchronously, and the field exists only once its `init` has run.
  await expect.poll(field).toBeTruthy();
  return { asked, core, ui, element, field };
}

test('searches for what is selected, and asks for each page of results once', async () => {
  const { asked, core, ui, element, field } = await openPanel();
  // The panel is still closed, so the word only goes into the field. Opening the panel then
  // searches for it.
  ui.ReSearch.onIdeaChanged('Too early');
  expect(asked).toEqual([]);
  element('#research').click();
  core.select({ topics: 1 });
  // The selection starts a second search before the first is answered. The late answer for "Too
  // early" is cached, but not shown.
  await expect.poll(() => element('#research_content a')?.title).toBe('<b>Design</b>');
  expect(element('#research_content b')).toBeNull();
  expect(element('#research_content a').getAttribute('href')).toBe('https://a.test/<b>Design</b>.jpg');
  // The first event asks for page 1, and the others are ignored while that request is waiting.
  for (let i = 0; i < 3; i++) element('#research_content').dispatchEvent(new Event('scroll'));
  await expect.poll(() => element('#research_content').children).toHaveLength(2);
  field().value = 'Too early';
  element('#btn_researchImage').click();
  // "Too early" was searched twice but asked for once, as the second search finds page 0 in the
  // cache.
  expect(asked).toEqual(['Too early 0', 'Design 0', 'Design 1']);
});

test('keeps the map still while a word is typed, and gives keys and wheel back', async () => {
  const { asked, core, ui, element, field } = await openPanel();
  element('#research').click();
  element('#research_menu').dispatchEvent(new PointerEvent('pointerenter'));
  expect(ui.wheelMe(new WheelEvent('wheel'))).toBe(false);
  field().focus();
  field().value = 'sun';
  field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  // No polling is needed, because the provider is called before the search first waits.
  expect(asked.at(-1)).toBe('sun 0');
  field().value = 'moon';
  ui.kBEnter();
  expect(asked.at(-1)).toBe('moon 0');
  field().blur();
  expect(core.calls).toEqual(['enterBlockedState', 'leaveBlockedState']);
  // Closing the panel has to release the wheel itself, since no `pointerleave` was sent.
  element('#research').click();
  expect(ui.wheelMe(new WheelEvent('wheel'))).toBe(true);
  ui.kBEnter();
  // The three are "mind", the first word, on opening, then "sun" and "moon". The last Enter adds
  // none, because the blur removed its hook.
  expect(asked).toHaveLength(3);
});

test('has its place beside the map only where there is room', () => {
  // Each pair lies on both sides of a limit: 400 is still too narrow, while 700 and 860 still
  // belong to the smaller width.
  const widths = [400, 401, 700, 701, 860, 861].map((width) => panelSize(width, 900)?.width);
  expect(widths).toEqual([undefined, 270, 270, 350, 350, 430]);
  // A height of 280 is the least allowed, and leaves 280 - 130 = 150 for the panel.
  expect([279, 280].map((height) => panelSize(900, height)?.height)).toEqual([undefined, 150]);
});

const SET: SearchSettings = {
  clipArtSearchUrl: 'https://clips.test/search/json/',
  photoSearchUrl: 'https://photos.test/services/rest/',
  photoSearchKey: '0123',
  photoPictureHost: 'static.test',
};

test('services are asked by address, and their answers never run', async () => {
  const addresses: string[] = [];
  // The answer is wrapped in a function call, as for a script. The bracket in the title "a)"
  // checks that unwrapping does not end too early.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address) => {
    addresses.push(String(address));
    return new Response(
      'call({"photos": {"pages": 3, "photo": [{"farm": 1, "server": 2, "id": 3, "secret": 4, "title": "a)"}]}})',
    );
  });
  // With the default settings neither service has an answer, and no request goes out.
  const off = imageSearch(createSettings());
  expect(await off.flickr(80, 0, 'x')).toBeUndefined();
  expect(await off.openclipart(80, 0, 'x')).toBeUndefined();
  expect(addresses).toEqual([]);

  const { flickr, openclipart } = imageSearch(SET);
  const address = 'https://farm1.static.test/2/3_4';
  expect(flickr.model(await flickr(80, 1, 'a b'), 80)).toEqual({
    pages: 3,
    photos: [{ thumb: `${address}_s.jpg`, normal: `${address}_c.jpg`, title: 'a)' }],
  });
  await openclipart(80, 1, 'x&y');
  expect(addresses).toEqual([
    'https://photos.test/services/rest/?format=json&method=flickr.photos.search&api_key=0123&text=a+b&per_page=80&page=1',
    'https://clips.test/search/json/?amount=80&page=1&query=x%26y',
  ]);
  const svg = { png_thumb: 'https://a.test/s.png', png_full_lossy: 'https://a.test/l.png' };
  // An entry whose picture address would run a script is left out, while the good one beside it
  // stays.
  const bad = { svg: { ...svg, png_full_lossy: 'javascript:alert(1)' } };
  expect(openclipart.model({ info: { pages: '2' }, payload: [{ svg, title: 'Sun' }, bad] }, 80)).toEqual({
    pages: 2,
    photos: [{ thumb: svg.png_thumb, normal: svg.png_full_lossy, title: 'Sun' }],
  });
  // An answer without the expected parts gives undefined, which the panel treats like a failed
  // request.
  expect([flickr.model(null, 80), openclipart.model({ info: {} }, 80)]).toEqual([undefined, undefined]);
});
