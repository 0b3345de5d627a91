/*
 * Checks how maps travel as files: packing a map with its pictures, opening such a file again,
 * refusing files that hold no usable map, and turning a style into XML. The tests share one
 * service, started once, so what one of them stores is still there for the next. Map files go over
 * the wire as base64 inside JSON, and zips are built or taken apart here to look behind the
 * replies.
 */
import { unzipSync, zipSync } from 'fflate';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SHARING_VERSION } from '../../src/sharing/version.ts';
import { type RunningService, runService, someMap } from '../testing/service.ts';

let service: RunningService;
beforeAll(async () => {
  service = await runService();
});
afterAll(() => service.stop());

const id = 'aaaaaaaa-bbbb-4ccc-8ddd-000000000001';
const picture = Buffer.concat([
  Buffer.from('89504e470d0a1a0a0000000d4948445200000001000000010806000000', 'hex'),
]);

test('a map file carries the map and its pictures to another service', async () => {
  const path = encodeURIComponent(`resources\\images\\${id}`);
  await service.call(`/Editor/UploadImageWithData?path=${path}`, { image64: picture.toString('base64') });
  // The map refers to the picture by its id alone, which is how packing knows that the uploaded
  // bytes belong in the file.
  const map = someMap('With a picture', { mapImages: { images: [{ guid: id }] } });
  const { base64 } = await service.call('/Editor/SaveAsAnonymous?mapKey=00000000', map);
  expect(Object.keys(unzipSync(Buffer.from(String(base64), 'base64')))).toEqual([
    'map.json',
    `pictures/${id}.png`,
  ]);

  // Nothing is uploaded to this second service, so the 200 for the picture's id shows that opening
  // the file stored it.
  const other = await runService();
  const opened = await other.call('/Editor/OpenAsAnonymous?mapKey=00000000', {
    base64,
    name: 'From a friend',
  });
  // The name sent with the file replaces the one inside the map; the rest has to come back
  // unchanged.
  expect(opened).toEqual({ ...map, name: 'From a friend' });
  expect((await other.get(`/Editor/DownloadImage?imageid=${id}`)).status).toBe(200);
  await other.stop();
});

test('a damaged map file opens with its name and all topics that are whole', async () => {
  const map = someMap('Root', { topics: [...someMap().topics, { text: 'First' }, { text: 'Second' }] });
  const lines = `{"name":"Trip"}\n${JSON.stringify({ ...map, name: 'Trip' })}`;
  // The cut falls inside the word Second, so the text ends in the middle of the third topic. Root
  // and First are complete before it and survive. The name Trip from the file wins here over the
  // name that is sent.
  const base64 = Buffer.from(lines.slice(0, lines.indexOf('cond'))).toString('base64');
  const opened = await service.call('/Editor/OpenAsAnonymous?mapKey=x', { base64, name: 'map' });
  expect(opened).toMatchObject({ name: 'Trip', topics: [{ text: 'Root' }, { text: 'First' }] });
});

/** A zip whose directory lists the first entry another hundred times. */
function overlapping(): Buffer {
  const picture = `pictures/${id}.png`;
  const zip = Buffer.from(
    zipSync({ [picture]: Buffer.alloc(1e5, 1), 'map.json': Buffer.from('{"topics":[{}]}') }, { level: 0 }),
  );
  // A zip without a comment ends in a record of 22 bytes. At 16 it holds the offset of the
  // directory, at 8 and 10 the number of entries.
  const end = zip.length - 22;
  const list = zip.readUInt32LE(end + 16);
  // A directory entry has 46 fixed bytes before its name.
  const first = zip.subarray(list, list + 46 + picture.length);
  const tail = Buffer.from(zip.subarray(end));
  // 100 copies and the 2 real entries make 102. The picture is then listed 101 times, so about 110
  // KB claim to hold 10.1 million bytes.
  tail.writeUInt16LE(102, 8);
  tail.writeUInt16LE(102, 10);
  return Buffer.concat([
    zip.subarray(0, list),
    ...Array.from({ length: 100 }, () => first),
    zip.subarray(list, end),
    tail,
  ]);
}

test.each([
  ['no zip', Buffer.from('a text')],
  ['a zip without a map', Buffer.from(zipSync({ '../map.json': Buffer.from('{}') }))],
  ['a zip with another map.json', Buffer.from(zipSync({ 'map.json': Buffer.from('{"error":0}') }))],
  ['a zip whose entries are all the same bytes', overlapping()],
])('%s is refused', async (_what, file) => {
  const reply = await service.post('/Editor/OpenAsAnonymous?mapKey=x', {
    base64: file.toString('base64'),
    name: 'x',
  });
  expect(reply.status).toBe(400);
  expect(await reply.json()).toMatchObject({ error: 400 });
});

test('a map that is nested very deeply opens again, or is refused at once', async () => {
  // Both replies are compared as text, without the outer braces where other fields may be added.
  const nested = `{"topics":[${'['.repeat(1e5)}${']'.repeat(1e5)}]}`;
  const base64 = Buffer.from(zipSync({ 'map.json': Buffer.from(nested) })).toString('base64');
  const opened = await service.post('/Editor/OpenAsAnonymous?mapKey=x', { base64, name: 'x' });
  const saved = await service.post('/Editor/FirstSave?close=true', nested);
  // Some versions of Node can read such a map and not write it.
  if (opened.status === 400) return expect(saved.status).toBe(400);
  expect(await opened.text()).toContain(nested.slice(0, -1));
  const { mapKey } = await saved.json();
  const loaded = await service.get(`/Editor/Load?mapKey=${mapKey}&share=true&version=${SHARING_VERSION}`);
  expect(await loaded.text()).toContain(nested.slice(1, -1));
});

test('a style becomes an XML file', async () => {
  const topicStyles = [{ fillColor: '0xff0000ff', shape: 2 }];
  const reply = await service.post('/Editor/ConvertStyle', {
    name: 'Sunset & sea',
    hasRainbowStyle: true,
    topicStyles,
  });
  expect(reply.headers.get('content-type')).toContain('text/xml');
  const xml = await reply.text();
  // True is written as 1, and the ampersand is escaped. The dot matches no line break, so the
  // declaration and the root element must share a line.
  expect(xml).toMatch(/^<\?xml .*<ovm:mapStyles .*name="Sunset &amp; sea" hasRainbowStyle="1"/);
  expect(xml).toContain('<ovm:topicStyle fillColor="0xff0000ff"');
  expect((await service.post('/Editor/ConvertStyle', { name: 5 })).status).toBe(400);
});
