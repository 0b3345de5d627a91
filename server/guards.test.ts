/*
 * Checks which requests the service turns away: by host name and origin, by path, by key and by
 * the size of the body. `send` is for requests whose headers or path `fetch` would change, and the
 * helpers of the service do for the rest. All tests share one service, whose names are read from a
 * setting as a user might write it.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readSettings } from './settings.ts';
import { type RunningService, runService, someMap } from './testing/service.ts';

let service: RunningService;
beforeAll(async () => {
  // Covers capitals, a whole address, an empty entry and a name with a port. The table below
  // expects the plain names `maps.example`, `plans.example` and `ideas.example` to work.
  const { names } = readSettings({
    HOST_NAMES: 'Maps.example, https://plans.example:443/, , ideas.example:443',
  });
  service = await runService(undefined, { names });
});
afterAll(() => service.stop());

/** Sends headers that `fetch` would not, and the path exactly as it stands. */
function send(method: string, path: string, headers: Record<string, string>, body = ''): Promise<number> {
  // Only the port is taken from the address. The connection goes to this machine, whatever name
  // the `host` header claims.
  const { port } = new URL(service.address);
  return new Promise((resolve, reject) => {
    const sent = request({ host: '127.0.0.1', port, method, path, headers }, (reply) => {
      // The end comes only after the body has been read, so it is read and dropped.
      reply.resume().on('end', () => resolve(reply.statusCode ?? 0));
    });
    sent.on('error', reject).end(body);
  });
}

test.each([
  [200, 'a page of the service itself', { host: '127.0.0.1:8080', origin: 'http://127.0.0.1:8080' }],
  [
    200,
    'a name from the settings, behind a secure proxy',
    { host: 'maps.example', origin: 'https://maps.example' },
  ],
  [200, 'a name that was set by its address', { host: 'plans.example' }],
  [200, 'a name that was set with its port', { host: 'ideas.example' }],
  [200, 'a program without a page', { host: 'localhost:8080' }],
  [403, 'another site', { host: '127.0.0.1:8080', origin: 'http://evil.example' }],
  [403, 'another local page', { host: '127.0.0.1:8080', origin: 'http://127.0.0.1:3000' }],
  [403, 'a page without an origin', { host: '127.0.0.1:8080', origin: 'null' }],
  [403, 'a foreign name for this machine', { host: 'evil.example:8080', origin: 'http://evil.example:8080' }],
])('answers %i to a save from %s', async (status, _who, headers) => {
  expect(await send('POST', '/Editor/FirstSave?close=true', headers, JSON.stringify(someMap()))).toBe(status);
});

test('a proxy that does not pass the name on is told of', async () => {
  // The origin is one of the service's own names, but the request arrives under the address of
  // this machine, as behind a proxy that replaces the header. The two differ, so the message has
  // to explain why.
  const reply = await service.post('/Editor/IAmAlive', '', { origin: 'https://maps.example' });
  expect(await reply.json()).toMatchObject({ message: expect.stringContaining('pass on the header "Host"') });
});

test('shows no maps under a host name that is not its own', async () => {
  // Reading changes nothing, but the name is checked for every request, before the origin.
  expect(await send('GET', '/UserSpace/Index', { host: 'evil.example' })).toBe(403);
});

test.each(['/UserSpace/Index', '/Editor/DownloadImage', '/nowhere'])(
  'no other site can frame %s',
  async (path) => {
    const { headers } = await service.get(path);
    // This holds for an address that does not exist, too.
    expect(headers.get('content-security-policy')).toContain("frame-ancestors 'self'");
  },
);

/**
 * A name that the guard accepts, so that a refusal below is due to the path.
 */
const local = { host: 'localhost' };
test.each([
  '/../server/main.ts',
  '/..%2f..%2fpackage.json',
  '/global/..%2f..%2fserver%2fmain.js',
  '/UserSpace/Thumbnail/..%2f..%2fpictures',
])('the path %s leads nowhere', async (path) => {
  // Either refusal will do, as long as no file is sent.
  expect([403, 404]).toContain(await send('GET', path, local));
});

test('keys and names that are file paths find nothing', async () => {
  expect(await send('GET', '/UserSpace/Open/..%2f..', local)).toBe(303);
  expect(await service.call('/UserSpace/ForceOpen?mapKey=..%2f..')).toEqual({ result: '/UserSpace/Index' });
  expect(await service.call('/Editor/Discard?mapKey=..%2f..')).toEqual({ error: 0 });
  for (const call of ['GetTemplate?templateId=../../package', 'Load?mapKey=../../x&mapInstanceId=1']) {
    expect(await (await service.get(`/Editor/${call}`)).json()).toEqual({ error: 2 });
  }
});

test('a page without an origin, and without a link, is refused before anything of its text is read', async () => {
  // Without `close`, the next request would go over the same connection, and be taken for the missing text.
  const headers = { ...local, origin: 'null', 'content-length': '60000000', connection: 'close' };
  // The headers announce 60,000,000 bytes, but none follow. An answer can come only if the service
  // does not wait for them.
  expect(await send('POST', `/Shared/${'a'.repeat(32)}`, headers)).toBe(404);
});

test('no messages, as when a network has lost them, and more than any page sends at once are refused', async () => {
  for (const said of ['', ' '.repeat(1000)])
    expect((await service.post('/Editor/Exchange', said)).status).toBe(400);
});

test('a body over the limit is refused', async () => {
  // The service may close the connection while the text is still on its way. Then `fetch` fails
  // instead of giving a status, and that counts as a refusal too.
  const reply = await service.post('/Editor/IAmAlive', 'x'.repeat(2_000_000)).catch(() => undefined);
  expect(reply?.status ?? 413).toBe(413);
});
