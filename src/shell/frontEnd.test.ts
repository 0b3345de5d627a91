import { afterEach, expect, test, vi } from 'vitest';
import { frontEnd } from './frontEnd.ts';

afterEach(() => void vi.unstubAllGlobals());

test('the page of a host needs no question of its own and no way to load tours, but all else', async () => {
  const confirm = vi.fn(() => true);
  vi.stubGlobal('confirm', confirm);
  vi.stubGlobal('orvella', { frontend: {} });
  await frontEnd.loadTour();
  expect(await frontEnd.askYesOrNo('Again?')).toBe(true);
  expect(confirm).toHaveBeenCalledWith('Again?');
  expect(() => frontEnd.create()).toThrow('The page has no create');
});
