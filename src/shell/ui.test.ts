import { afterEach, expect, test, vi } from 'vitest';
import { ui } from './ui.ts';

afterEach(() => void vi.unstubAllGlobals());

test('a host’s page may lack the hooks for questions and tours, but no others', async () => {
  const confirm = vi.fn(() => true);
  vi.stubGlobal('confirm', confirm);
  vi.stubGlobal('orvella', { frontend: {} });
  await ui.loadTour();
  expect(await ui.askYesOrNo('Again?')).toBe(true);
  expect(confirm).toHaveBeenCalledWith('Again?');
  expect(() => ui.create()).toThrow('The page has no create');
});
