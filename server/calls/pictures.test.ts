import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { readPictureFormat } from '../store/pictureFormat.ts';
import { type RunningService, runService } from '../testing/service.ts';
import { fetchPicture, isOwnAddress, isPrivateAddress } from './fetchPicture.ts';

let service: RunningService;
beforeAll(async () => {
  service = await runService();
});
afterAll(() => service.stop());

/** The start of a PNG, which is all that the service reads. */
const png = (width: number, height: number) => {
  const head = Buffer.alloc(33);
  Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex').copy(head);
  head.writeUInt32BE(width, 16);
  head.writeUInt32BE(height, 20);
  return head;
};

const frame = (width: number, height: number) => {
  const size = Buffer.alloc(4);
  size.writeUInt16BE(height, 0);
  size.writeUInt16BE(width, 2);
  return Buffer.concat([Buffer.from('ffc0001108', 'hex'), size]);
};
const jpeg = (...parts: Buffer[]) => Buffer.concat([Buffer.from('ffd8', 'hex'), ...parts]);
/** A camera's note with one entry: how the picture is turned. */
const turned = (how: string) =>
  Buffer.from(
    `ffe10022457869660000 49492a0008000000 0100 1201 0300 01000000 ${how}000000 00000000`.replaceAll(' ', ''),
    'hex',
  );

test.each([
  ['a PNG', png(30, 20), { type: 'image/png', width: 30, height: 20 }],
  [
    'a JPEG',
    jpeg(Buffer.from('ffe000040000', 'hex'), frame(30, 20)),
    { type: 'image/jpeg', width: 30, height: 20 },
  ],
  ['a JPEG that a camera turned', jpeg(turned('06'), frame(30, 20)), { width: 20, height: 30 }],
  ['a JPEG that a camera left as it is', jpeg(turned('01'), frame(30, 20)), { width: 30, height: 20 }],
])('%s is known by its bytes', (_what, bytes, format) => {
  expect(readPictureFormat(bytes)).toMatchObject(format);
});

test.each([
  ['a cut PNG', png(30, 20).subarray(0, 18)],
  ['a cut JPEG', jpeg(turned('06'))],
  ['an SVG', Buffer.from('<svg onload="alert(1)"/>')],
  ['nothing', Buffer.alloc(0)],
])('%s is no picture', (_what, bytes) => {
  expect(readPictureFormat(bytes)).toBeUndefined();
});

describe('uploads', () => {
  const id = (last: number) => `aaaaaaaa-bbbb-4ccc-8ddd-00000000000${last}`;
  const query = (path: string, more = {}) =>
    new URLSearchParams({ mapKey: '00000000', anonymous: 'false', path, ...more });

  const upload = (name: string) =>
    service.call(`/Editor/UploadImageWithData?${query(`resources\\images\\${name}`)}`, {
      image64: png(64, 48).toString('base64'),
    });
  /** It is there before all tests. */
  const first = id(0);
  beforeAll(() => upload(first));

  test('a picture sent as data is found by its identifier alone', async () => {
    expect(await upload(id(1))).toEqual({ error: 0, width: 64, height: 48 });
    // The editor writes this address as it stands, backslashes included.
    const address = `/Editor/DownloadImage?mapKey=other&imageid=${id(1).toUpperCase()}&path=..\\..\\etc&anonymous=true`;
    const picture = await service.get(address);
    expect(picture.headers.get('content-type')).toBe('image/png');
    expect(Buffer.from(await picture.arrayBuffer())).toEqual(png(64, 48));
  });

  test.each([
    ['a picture', png(1, 1), id(2), 'uploadimage'],
    ['an empty file', Buffer.alloc(0), id(3), 'uploaderror'],
    ['another kind of file', Buffer.from('GIF89a'), id(3), 'uploaderrorformat'],
    [
      'a picture of which no browser could show a copy',
      png(2 ** 32 - 1, 2 ** 32 - 1),
      id(3),
      'uploaderrorformat',
    ],
    ['a picture under a hostile name', png(1, 1), '..\\..\\evil', 'uploaderrorformat'],
    ['a picture under the identifier of another', png(2, 2), first, 'uploaderrorformat'],
  ])('%s sent as a form ends on the address that tells the outcome', async (_what, bytes, name, end) => {
    const form = new FormData();
    form.append('file', new Blob([bytes]), '../../name.png');
    const url = `${service.address}/Editor/UploadImage?${query(`resources\\background\\${name}`)}`;
    const reply = await fetch(url, { method: 'POST', body: form });
    expect(reply.status).toBe(200);
    expect(new URL(reply.url).pathname.toLowerCase()).toBe(`/editor/${end}`);
  });

  test.each([
    'http://127.0.0.1/a.png',
    'http://localhost:22/a.png',
    'http://[::1]/a.png',
    'http://[::ffff:10.0.0.1]/a.png',
    'http://2130706433/a.png',
    'http://169.254.169.254/latest/meta-data',
    'file:///etc/passwd',
    'nonsense',
  ])('the address %s is refused', async (imageUrl) => {
    const path = `resources\\images\\${id(4)}`;
    const reply = await service.post(`/Editor/UploadImageWithUrl?${query(path, { imageUrl })}`);
    expect([400, 403]).toContain(reply.status);
    expect((await service.get(`/Editor/DownloadImage?imageid=${id(4)}`)).status).toBe(404);
  });

  test('the machine’s own addresses are known, public ones too', () => {
    const nets = { eth0: [{ address: '93.184.0.9' }, { address: '2a00::9' }] };
    const own = ['93.184.0.9', '::ffff:93.184.0.9', '2a00:0::9', '93.184.0.8'].map((ip) =>
      isOwnAddress(ip, nets),
    );
    expect(own).toEqual([true, true, true, false]);
  });

  test('a picture dragged from another map is copied', async () => {
    const imageUrl = `${service.address}/Editor/DownloadImage?mapKey=k&imageid=${first}&path=x&anonymous=false`;
    const reply = await service.call(
      `/Editor/UploadImageWithUrl?${query(`resources\\images\\${id(5)}`, { imageUrl })}`,
    );
    expect(reply).toEqual({ error: 0, width: 64, height: 48 });
  });
});

describe('fetching from an address', () => {
  let site: Server;
  let address: string;
  beforeAll(async () => {
    site = createServer((request, response) => {
      if (request.url === '/picture') response.end(png(3, 4));
      else if (request.url === '/endless') response.writeHead(302, { location: '/endless' }).end();
      else if (request.url === '/inside') response.writeHead(302, { location: 'http://10.1.2.3/' }).end();
      else if (request.url === '/moved') response.writeHead(301, { location: 'picture' }).end();
      else response.writeHead(404).end();
    });
    await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
    address = `http://localhost:${(site.address() as AddressInfo).port}`;
  });
  afterAll(() => site.close());

  const allButLocal = (ip: string) => !/^(127|::1)/.test(ip) && isPrivateAddress(ip);

  test('follows redirects to the picture', async () => {
    expect(await fetchPicture(`${address}/moved`, allButLocal)).toEqual(png(3, 4));
  });

  test.each([
    ['/inside', 403],
    ['/endless', 502],
    ['/nothing', 502],
  ])('gives up at %s', async (path, status) => {
    await expect(fetchPicture(address + path, allButLocal)).rejects.toMatchObject({ status });
  });
});
