import { afterEach, expect, test, vi } from 'vitest';
import { legacyVersion, readDevice } from './device.ts';

const APPLE = { isApple: true, isMobile: true, takesTouches: true };
const ANOTHER = { ...APPLE, isApple: false };
const LAPTOP = { isApple: false, isMobile: false, takesTouches: true };
const DESKTOP = { ...LAPTOP, takesTouches: false };

afterEach(() => vi.unstubAllGlobals());

// Many tablets call themselves desktops.
test.each([
  ['a phone', 'Linux; Android 14; Pixel 8', 5, false, ANOTHER],
  ['an Apple phone', 'iPhone; CPU iPhone OS 17_0 like Mac OS X', 5, false, APPLE],
  ['an Apple tablet', 'Macintosh; Intel Mac OS X 10_15_7', 5, false, APPLE],
  ['an Apple computer', 'Macintosh; Intel Mac OS X 10_15_7', 0, true, DESKTOP],
  ['another tablet', 'X11; Linux x86_64', 5, false, ANOTHER],
  ['a laptop whose screen takes touches', 'X11; Linux x86_64', 10, true, LAPTOP],
  ['a television', 'X11; Linux x86_64', 0, false, DESKTOP],
  ['a laptop that is folded over', 'Windows NT 10.0; Win64; x64', 10, false, LAPTOP],
])('%s', (_, system, maxTouchPoints, hasMouse, device) => {
  vi.stubGlobal('matchMedia', () => ({ matches: hasMouse }));
  expect(readDevice({ userAgent: `Mozilla/5.0 (${system})`, maxTouchPoints })).toEqual(device);
});

test('engines of former days tell their version', () => {
  expect(legacyVersion('Mozilla/5.0 (compatible; MSIE 10.0; Windows NT 6.2)')).toBe(10);
  expect(legacyVersion('Mozilla/5.0 (Windows NT 10.0; Trident/7.0; rv:11.0) like Gecko')).toBe(11);
  expect(legacyVersion('Mozilla/5.0 (X11; Linux x86_64) Chrome/130.0')).toBe(0);
});
