import { expect, test, vi } from 'vitest';
import { lazy } from './lazy.ts';

test('a lazy part loads once for all its users, and again after a failure', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const load = vi.fn(async () => ({}));
  load.mockRejectedValueOnce(new Error('No line'));
  const tell = vi.fn();
  const use = lazy(load, tell);
  const used: object[] = [];
  const note = async (part: object) => void used.push(part);
  await use(note);
  expect([used, tell.mock.calls.length]).toEqual([[], 1]);
  await Promise.all([use(note), use(note)]);
  await use(note);
  expect([used.length, new Set(used).size, load.mock.calls.length]).toEqual([3, 1, 2]);
});
