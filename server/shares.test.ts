/*
 * Publishes a map through the service's HTTP calls and looks at the copy as a visitor with the
 * link would. `prepare` agrees on the two keys of a copy, and `upload` must give both back with
 * the page. All tests share one service and one map, made once before the first of them, and the
 * last test deletes that map and restores it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type RunningService, runService, someMap } from './testing/service.ts';

let service: RunningService;
let mapKey: string;
beforeAll(async () => {
  service = await runService();
  mapKey = String((await service.call('/Editor/FirstSave?close=true', someMap())).mapKey);
});
afterAll(() => service.stop());

const in64 = (text: string) => Buffer.from(text).toString('base64');
const prepare = (key = mapKey) => service.call(`/Editor/SocialSharePrepare?mapKey=${key}`);
/**
 * Keys go into the query and contents into the body. A key that is lacking is sent as the text
 * 'undefined'.
 */
const upload = (keys: Record<string, unknown>, body: object) => {
  const query = new URLSearchParams({ mapKey, htmlKey: String(keys.htmlKey), pngKey: String(keys.pngKey) });
  return service.post(`/Editor/SocialShareUpload?${query}`, body);
};

test('a shared page is seen by its link, apart from the service, and renewed under the same link', async () => {
  const share = await prepare();
  // Preparing only hands out the link. Nothing is seen there until a page has been uploaded.
  expect((await service.get(String(share.htmlUrl))).status).toBe(404);
  // Each round prepares anew but reads at the link of the first `share`, so the test fails if
  // preparing again changes the keys.
  for (const text of ['One', 'Two']) {
    expect(
      (await upload(await prepare(), { html64: in64(`<!doctype html>${text}`), png64: '' })).status,
    ).toBe(200);
    const page = await service.get(String(share.htmlUrl));
    expect(await page.text()).toBe(`<!doctype html>${text}`);
    expect(page.headers.get('content-security-policy')).toMatch(
      /^sandbox (?!.*allow-same-origin).*default-src 'none'/,
    );
  }
  // Whoever gets the link must not learn the map's own key from it.
  expect(JSON.stringify(share)).not.toContain(mapKey);
});

test('only what was agreed is taken', async () => {
  const share = await prepare();
  const page = { html64: in64('<!doctype html>'), png64: '' };
  // In order: a well-formed key that was not agreed, a page without a doctype, a picture that is
  // SVG instead of PNG, a map that does not exist, and a path that tries to climb out of the
  // folder.
  const answers = [
    await upload({ ...share, htmlKey: 'a'.repeat(32) }, page),
    await upload(share, { html64: in64('text') }),
    await upload(share, { ...page, png64: in64('<svg/>') }),
    await service.post('/Editor/SocialSharePrepare?mapKey=11111111-2222-4333-8444-555555555555'),
    await service.get('/Shared/..%2F..%2Fmaps'),
  ];
  expect(answers.map(({ status }) => status)).toEqual([403, 400, 415, 404, 404]);
});

test('whoever deletes a shared map is told so, and ends its copies with it until the map is back', async () => {
  const share = await prepare();
  await upload(share, { html64: in64('<!doctype html>One'), png64: '' });
  const seen = async () => (await service.get(String(share.htmlUrl))).status;
  // The form is answered with a redirect, and its message stands on the page that the `location`
  // header names, so that page is fetched here.
  const submit = async (form: string) => {
    const { headers } = await service.post(`/UserSpace/${form}`, `map=${mapKey}`);
    return (await service.get(headers.get('location') ?? '')).text();
  };
  // While the map is still there, ending its copies does nothing, and the 200 after the deletion
  // confirms it.
  expect(await submit('EndCopies')).not.toContain('shared copy');
  expect(await submit('Delete')).toContain('still sees');
  expect(await seen()).toBe(200);
  expect(await submit('EndCopies')).toContain('nobody sees its shared copy');
  expect(await seen()).toBe(404);
  await submit('Restore');
  expect(await seen()).toBe(200);
});
