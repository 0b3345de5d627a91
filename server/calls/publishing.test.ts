/*
 * Runs the service and checks over HTTP how the shared page of a map is prepared, uploaded, seen,
 * changed and ended. One service and one folder with a small page template serve all tests, while
 * a new map is saved before each of them. `prepare` asks for the keys and the link of a share, and
 * `upload` hands in a page under these keys; only then does the link lead anywhere. Ending the
 * copies takes effect only once the map is deleted, so the order of the forms matters too.
 */
import { mkdir, mkdtemp, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { payloadPlaceholder } from '../../src/importExport/exportedPages/fillTemplate.ts';
import { type RunningService, runService, someMap } from '../testing/service.ts';

let service: RunningService;
let builtFolder: string;
let mapKey: string;
beforeAll(async () => {
  builtFolder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  await mkdir(join(builtFolder, 'page'));
  const template = `<!doctype html>!~title~! ${payloadPlaceholder('tessalyglobalXml64')} !~htmlUrl~!`;
  // So short a template lets `pageOf` below compare whole pages as text, with the title, the
  // payload and the address filled in.
  await writeFile(join(builtFolder, 'page/TessalySocialBig.html'), template);
  service = await runService(undefined, { builtFolder });
});
beforeEach(async () => {
  mapKey = String((await service.call('/Editor/FirstSave?close=true', someMap())).mapKey);
});
afterAll(async () => {
  await service.stop();
  await rm(builtFolder, { recursive: true });
});

const in64 = (text: string) => Buffer.from(text).toString('base64');
/**
 * The default is worked out at each call, so it is the map of the running test.
 */
const prepare = (key = mapKey) => service.call(`/Editor/SocialSharePrepare?mapKey=${key}`);
const upload = (keys: Record<string, unknown>, body: object) => {
  // The keys come from the answer of `prepare`, and a test can replace one of them. The map is the
  // current one in any case.
  const query = new URLSearchParams({ mapKey, htmlKey: String(keys.htmlKey), pngKey: String(keys.pngKey) });
  return service.post(`/Editor/SocialShareUpload?${query}`, body);
};

test('a shared page is seen by its link, apart from the service, and renewed under the same link', async () => {
  const share = await prepare();
  // The link is known from the preparation on, but there is no page behind it before the first
  // upload.
  expect((await service.get(String(share.htmlUrl))).status).toBe(404);
  for (const text of ['One', 'Two']) {
    expect(
      (await upload(await prepare(), { html64: in64(`<!doctype html>${text}`), png64: '' })).status,
    ).toBe(200);
    // Each round prepares anew but reads the first link, so the second round shows that the link
    // stays and its page is replaced.
    const page = await service.get(String(share.htmlUrl));
    expect(await page.text()).toBe(`<!doctype html>${text}`);
    const policy = page.headers.get('content-security-policy');
    // The lookahead searches all of the policy after `sandbox`. With `allow-same-origin`, the
    // scripts of a shared page would run with the origin of the service.
    expect(policy).toMatch(/^sandbox (?!.*allow-same-origin).*default-src 'none'/);
    // The page may send its changes to its own address, also when a proxy serves it by HTTPS on any port.
    const address = service.address.replace('http:', 'https:') + share.htmlUrl;
    // Split at the blanks, the address must be a whole source of the policy, not just the
    // beginning of a longer one.
    expect(policy?.split(' ')).toContain(address);
  }
  expect(JSON.stringify(share)).not.toContain(mapKey);
});

test('uploads of anything but an announced page and its PNG are refused', async () => {
  const share = await prepare();
  const page = { html64: in64('<!doctype html>'), png64: '' };
  const answers = [
    await upload({ ...share, htmlKey: 'a'.repeat(32) }, page),
    await upload(share, { html64: in64('text') }),
    await upload(share, { ...page, png64: in64('<svg/>') }),
    await service.post('/Editor/SocialSharePrepare?mapKey=11111111-2222-4333-8444-555555555555'),
    await service.get('/Shared/..%2F..%2Fmaps'),
  ];
  // In order: a page key that was not announced, a text that is no HTML page, a picture that is no
  // PNG, a map that is not stored, and a path with encoded slashes.
  expect(answers.map(({ status }) => status)).toEqual([403, 400, 415, 404, 404]);
});

test('a user who deletes a shared map is told so, and can end its copies, which stay ended when the map is restored', async () => {
  const share = await prepare();
  await upload(share, { html64: in64('<!doctype html>One'), png64: '' });
  const seen = async () => (await service.get(String(share.htmlUrl))).status;
  // The forms answer with the address of the next page, and the message stands there, so that page
  // is fetched as well.
  const submit = async (form: string) => {
    const { headers } = await service.post(`/UserSpace/${form}`, `map=${mapKey}`);
    return (await service.get(headers.get('location') ?? '')).text();
  };
  // As long as the map is not deleted, this ends nothing: the copy can still be seen after the
  // deletion that follows.
  expect(await submit('EndCopies')).not.toContain('shared copy');
  expect(await submit('Delete')).toContain('still sees');
  expect(await seen()).toBe(200);
  expect(await submit('EndCopies')).toContain('nobody sees its shared copy');
  expect(await seen()).toBe(404);
  await submit('Restore');
  expect(await seen()).toBe(404);
  // Whoever has the old link sees nothing new, either.
  const anew = await prepare();
  await upload(anew, { html64: in64('<!doctype html>Two'), png64: '' });
  expect([await seen(), (await service.get(String(anew.htmlUrl))).status]).toEqual([404, 200]);
});

test('a changed copy gets a link of its own, which only the page that made it can update', async () => {
  const share = await prepare();
  await upload(share, { html64: in64('<!doctype html>One'), png64: '' });
  // Takes a single digit, so that the identifier keeps its length.
  const id = (last: number) => `aaaaaaaa-bbbb-4ccc-8ddd-00000000000${last}`;
  // Does what the script of a published page does: it posts to its own address, with the origin
  // 'null' of a sandbox. `more` is spread last, so it can replace the secret or the texts.
  const shareAgain = (title: string, more: object = {}, from = share.htmlUrl) => {
    const texts = { title, tessalyglobalXml64: in64(title) };
    return service.post(String(from), { secret: id(1), texts, ...more }, { origin: 'null' });
  };
  const linkOf = async (answer: Promise<Response>) => String((await (await answer).json()).htmlUrl);
  const see = async (link: unknown) => {
    const page = await service.get(String(link));
    return page.ok ? page.text() : page.status;
  };
  // For 'Two', the page reads `<!doctype html>Two VHdv`, followed by its full address.
  const pageOf = (title: string, link: string) =>
    `<!doctype html>${title} ${in64(title)} ${service.address}${link}`;

  const first = await linkOf(shareAgain('Two'));
  expect(await see(first)).toBe(pageOf('Two', first));
  // The same secret from the same page replaces the earlier copy instead of adding one.
  expect(await linkOf(shareAgain('Three'))).toBe(first);
  // Somebody else, who got that link.
  const second = await linkOf(shareAgain('Four', { secret: id(2) }, first));
  expect([await see(share.htmlUrl), await see(first), await see(second)]).toEqual([
    '<!doctype html>One',
    pageOf('Three', first),
    pageOf('Four', second),
  ]);

  // These run at once, but `Promise.all` keeps their order, so each status below belongs to the
  // request in the same place.
  const refused = [
    shareAgain('<script>'),
    shareAgain('Five', { texts: { tessalyglobalXml64: "';alert()//" } }),
    shareAgain('Five', { texts: '<!doctype html>' }),
    shareAgain('Five', { secret: '' }),
    shareAgain('Five', { png64: in64('<svg/>') }),
    shareAgain('Five', {}, `/Shared/${'a'.repeat(32)}`),
  ];
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([400, 400, 400, 400, 415, 404]);

  // One copy takes up all the bytes that are allowed.
  await truncate(join(service.dataFolder, first.replace('/Shared', 'shares')), 2 ** 28);
  // The file now has 268,435,456 bytes. A new secret needs a further copy, for which there is no
  // room, while the known secret replaces the big file itself.
  expect([(await shareAgain('Five', { secret: id(3) })).status, (await shareAgain('Five')).status]).toEqual([
    413, 200,
  ]);

  for (const form of ['Delete', 'EndCopies']) await service.post(`/UserSpace/${form}`, `map=${mapKey}`);
  // Ending reaches the copies made from copies as well, and the first page can no longer be shared
  // again.
  expect([await see(first), await see(second), (await shareAgain('Five')).status]).toEqual([404, 404, 404]);
  await service.post('/UserSpace/Restore', `map=${mapKey}`);
});
