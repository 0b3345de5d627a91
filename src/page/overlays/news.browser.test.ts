import { afterEach, expect, test, vi } from 'vitest';
import { showForNow } from './news.ts';

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

test('what a step has done can be read for eight seconds, also when an earlier one did the same', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="map_news"></div>';
  const shown = () => document.querySelector('#map_news p')?.textContent;
  for (const step of ['Undone', 'Redone', 'Undone']) {
    showForNow(step);
    vi.advanceTimersByTime(3000);
  }
  vi.advanceTimersByTime(4000);
  expect(shown()).toBe('Undone');
  vi.advanceTimersByTime(2000);
  expect(shown()).toBeUndefined();
});
