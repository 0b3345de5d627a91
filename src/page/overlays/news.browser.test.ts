/*
 * Runs the messages against the page's real styles: how long a passing one stands, and whether the
 * newest of twenty is scrolled into its box.
 */
import { afterEach, expect, test, vi } from 'vitest';
import '../styles/page.css';
import { showForNow, showNews } from './news.ts';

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
  // The steps came at 0, 3000 and 6000 ms, so this reaches 13000. The last one is due at 14000;
  // the first one's timer, if left running, would have removed the same words at 8000.
  vi.advanceTimersByTime(4000);
  expect(shown()).toBe('Undone');
  vi.advanceTimersByTime(2000);
  expect(shown()).toBeUndefined();
});

test('the last of many messages can be read at once', () => {
  document.body.innerHTML = '<div class="notes_beside"><div id="map_news"></div></div>';
  for (let i = 0; i < 20; i++) showNews(`Two people have changed the same text at once, ${i}`);
  const room = document.querySelector('.notes_beside')?.getBoundingClientRect();
  const last = document.querySelector('.note:last-child')?.getBoundingClientRect();
  expect(last?.bottom).toBeLessThanOrEqual(Math.ceil(room?.bottom ?? 0));
});
