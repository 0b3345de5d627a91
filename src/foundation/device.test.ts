import { expect, test } from 'vitest';
import { legacyVersion, readDevice } from './device.ts';

test.each([
  ['Mozilla/5.0 (Linux; Android 14; Pixel 8)', 5, { isApple: false, isMobile: true }],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)', 5, { isApple: true, isMobile: true }],
  // A tablet that calls itself a desktop, and a real one.
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 5, { isApple: true, isMobile: true }],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 0, { isApple: false, isMobile: false }],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 10, { isApple: false, isMobile: false }],
])('%s with %i touch points', (userAgent, maxTouchPoints, device) => {
  expect(readDevice({ userAgent, maxTouchPoints })).toEqual(device);
});

test('engines of former days tell their version', () => {
  expect(legacyVersion('Mozilla/5.0 (compatible; MSIE 10.0; Windows NT 6.2)')).toBe(10);
  expect(legacyVersion('Mozilla/5.0 (Windows NT 10.0; Trident/7.0; rv:11.0) like Gecko')).toBe(11);
  expect(legacyVersion('Mozilla/5.0 (X11; Linux x86_64) Chrome/130.0')).toBe(0);
});
