/*
 * Checks which requests the graph service adapter and the speech call send, and what they make of
 * the answers. The first test replaces the global `fetch`, which `speech` calls directly. The
 * second hands a fake fetch to `ServiceClient`, so that choosing the method, building the address
 * and reading the answer all run as they do in the page.
 */
import { expect, test, vi } from 'vitest';
import { createLookupRequest, createRequest } from '../../../importExport/web/records.ts';
import { ServiceClient } from './client.ts';
import { graphService, speech } from './graphs.ts';

const requestOf = (label: string) =>
  createLookupRequest({ mapKey: '', anonymous: true }, { nodes: [{ label }], edges: [], size: null });

test('other programs ask for speech, or for what they name themselves', async () => {
  const meta = { mapKey: 'k', anonymous: false };
  const data = { state: null, ssid: null, details: 'full' };
  const voice = new Response();
  const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValue(voice);
  expect(await speech(meta, 'Hello')).toBe(voice);
  const [[address, options] = []] = fetch.mock.calls;
  fetch.mockRestore();
  expect([address, options?.method]).toEqual(['/Spider/SpeechWeb', 'POST']);
  expect(JSON.parse(String(options?.body))).toEqual({
    _ov_meta: meta,
    request_type: 'Speech',
    request_data: { ...data, details: 'Hello' },
  });
  // Without a text of its own, a request keeps `full` as its details, where speech puts the text
  // to be spoken.
  expect(createRequest(meta)).toEqual({ _ov_meta: meta, request_type: 'Enrich', request_data: data });
});

/** Asks a service that gives this answer. Returns the requests and the result. */
async function ask(spiderOn: boolean, label: string, answer: string, status = 200) {
  const asked: string[] = [];
  const client = new ServiceClient(async (address, { method, body } = {}) => {
    // Both are cut to the part that tells the requests apart: 44 characters end within the
    // callback's name, and 12 just after the first key of the posted JSON.
    asked.push(`${method} ${address}`.slice(0, 44), String(body).slice(0, 12));
    return new Response(answer, { status });
  });
  return { reply: await graphService(client, { spiderOn }).construct(requestOf(label)), asked };
}

const POSTED = ['POST /Spider/ConstructWeb', '{"_ov_meta":'];

test('a service is asked by post, or by an address as long as that is short enough', async () => {
  // The bracket within a string must not be taken for the end of the JSONP call. The error number
  // 7 makes the reply an `error`, but that still has a record, so the graph is taken from it.
  const graph = '{"result": {"nodes": [")"]}, "error": 7}';
  const result = { nodes: [')'] };
  expect(await ask(true, 'x', graph)).toEqual({ reply: { result }, asked: POSTED });
  // The label alone has 8000 characters, so path and query together exceed the limit, and the
  // request is posted although `spiderOn` is false.
  expect(await ask(false, 'x'.repeat(8000), graph)).toEqual({ reply: { result }, asked: POSTED });
  expect(await ask(false, 'x', `constructed(${graph});`)).toEqual({
    reply: { result },
    asked: ['GET /Spider/ConstructWeb?jsonpCallback=const', 'undefined'],
  });
  expect((await ask(true, 'x', '{"message": "Full."}', 503)).reply).toEqual({ reason: 'Full.' });
});
