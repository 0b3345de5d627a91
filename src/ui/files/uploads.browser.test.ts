/*
 * Runs picture uploads through the page's real file field while `fetch` is replaced, so no request
 * leaves the browser. `answer` sets the address and status of the reply, `choose` puts a file in
 * the field, and the tests then poll, because the upload goes on after the event. The outcome is
 * read from the core's recorded calls, the request addresses and the alert. Both lists are emptied
 * before each test, since they are compared whole.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';

let { core }: OpenedPage = {} as OpenedPage;
const requests: string[] = [];

/** The service answers with a redirect to this address. */
function answer(path: string, status = 200): void {
  vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
    // Decoded, because the query escapes the backslashes of `path` as %5C.
    requests.push(decodeURIComponent(String(address)));
    const response = new Response('', { status });
    // A constructed `Response` has an empty `url`, which `new URL` in `sendPicture` would reject.
    Object.defineProperty(response, 'url', { value: `${location.origin}${path}` });
    return response;
  });
}

beforeEach(async () => {
  ({ core } = openPage());
  requests.length = 0;
  core.select({ topics: 1 });
  await click('icon_library');
  core.calls.length = 0;
});
afterEach(() => vi.restoreAllMocks());

/** The smallest one: a single pixel. */
const PIXEL = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  (char) => char.charCodeAt(0),
);

function choose(name: string, content: BlobPart = PIXEL): void {
  const chooser = byId('emUploadTopicImage') as HTMLInputElement;
  const files = new DataTransfer();
  files.items.add(new File([content], name));
  chooser.files = files.files;
  // Setting `files` from a script fires no event.
  chooser.dispatchEvent(new Event('change'));
}

test('a stored picture goes to the selected topics, under the identifier that was sent', async () => {
  answer('/Editor/UploadImage');
  choose('Photo.JPEG');
  // The ending is lower-cased, and all but "png" become "jpg" for a picture sent unchanged.
  await expect.poll(() => core.calls).toEqual(['changeImageFromUpload new-picture jpg']);
  expect(requests).toEqual([
    '/Editor/UploadImage?mapKey=key&anonymous=false&path=resources\\images\\new-picture',
  ]);
  expect(document.getElementById('overlay-loaderFrame')).toBeNull();
});

test.each([
  ['a wrong format', 'a.png', '/Editor/UploadErrorFormat', 200, 'do not correspond to'],
  ['an empty file', 'a.png', '', 200, 'an empty file', ''],
  ['a full disk', 'a.png', '/Editor/UploadImage', 507, 'could not be stored'],
  [
    'a proxy that refuses long messages',
    'a.png',
    '/Editor/UploadImage',
    413,
    'refuses messages of this size',
  ],
  ['an answer from elsewhere', 'a.png', '/Account/Login', 200, 'could not be stored'],
  ['another kind of file', 'a.<img src=x>', '', 200, 'with ".<img src=x>" extension'],
])('%s is told, and the panel stays open', async (_, name, path, status, message, content?: string) => {
  answer(path, status);
  // An undefined `content` gives the pixel, but the empty string stays and makes a file of size 0.
  choose(name, content);
  await expect.poll(() => document.querySelector('.alert')?.textContent).toContain(message);
  await userEvent.keyboard('{Escape}');
  expect(document.querySelector('dialog')).toBeNull();
  expect(isOpen('topic_image_library_panel')).toBe(true);
  expect(core.calls).toEqual([]);
});
