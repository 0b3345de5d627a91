/*
 * Checks the speech calls against a small local server that takes the part of the outside speech
 * service. That server notes the address of each request in `asked` and answers with audio, or
 * with an error for a text that contains 'Secret'. The service under test gets its address and a
 * key, and the second test starts another service without them.
 */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningService, runService } from '../testing/service.ts';

const KEY = '0123456789abcdef0123456789abcdef';
let outside: Server;
const asked: string[] = [];
let service: RunningService;

beforeAll(async () => {
  outside = createServer((request, response) => {
    asked.push(request.url ?? '');
    const isRefused = request.url?.includes('Secret');
    // The status is 200 in both cases, so only the content type tells an error from speech.
    response.setHeader('content-type', isRefused ? 'text/plain' : 'audio/mpeg');
    response.end(isRefused ? 'ERROR: The key is not known' : 'spoken');
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await once(outside, 'listening');
  const { port } = outside.address() as AddressInfo;
  service = await runService(undefined, { speechUrl: `http://127.0.0.1:${port}/`, speechKey: KEY });
});
afterAll(async () => {
  await service.stop();
  outside.close();
});

test('has a text spoken with the key that only the service knows', async () => {
  const reply = await service.post('/Editor/Speech', 'Cats & dogs, \r\n');
  expect([reply.headers.get('content-type'), await reply.text()]).toEqual(['audio/mpeg', 'spoken']);
  // The blank and the line break at the end must arrive too, as `%20%0D%0A`.
  expect(asked).toEqual([`/?key=${KEY}&src=Cats%20%26%20dogs%2C%20%0D%0A&hl=en-gb&f=16khz_8bit_stereo`]);
  // Silences a single call; later errors are printed as usual.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const refused = await service.post('/Editor/Speech', 'Secret');
  expect([refused.status, (await refused.text()).includes(KEY)]).toEqual([502, false]);
});

test('tells when no speech service is set up, and refuses other sites', async () => {
  const mute = await runService();
  expect(await (await mute.get('/Editor/Speech')).json()).toEqual({ canSpeak: false });
  expect((await mute.post('/Editor/Speech', 'Hello')).status).toBe(404);
  await mute.stop();
  expect(await (await service.get('/Editor/Speech')).json()).toEqual({ canSpeak: true });
  const elsewhere = { origin: 'https://elsewhere.example' };
  expect((await service.post('/Editor/Speech', 'Hello', elsewhere)).status).toBe(403);
});
