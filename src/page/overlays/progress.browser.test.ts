/*
 * Drives the progress layer through the page's hooks, from attaching to closing.
 */
import { expect, test } from 'vitest';
import { openPage } from '../testing/openPage.ts';

test('a host can tell more while the same work goes on, and let the page be used meanwhile', () => {
  const { loadFrame: progress } = openPage().frontEnd;
  progress.attachTo(document.body, 'Reading ...', true);
  const layer = () => document.getElementById('overlay-loaderFrame');
  expect(layer()?.matches(':modal')).toBe(false);
  progress.changeMessage('Writing ...');
  progress.clearLoader();
  // A missing layer would give undefined, so null means that the layer stands without its loader.
  expect([layer()?.textContent, layer()?.querySelector('.loader_ms')]).toEqual(['Writing ...', null]);
  progress.close();
  expect(layer()).toBeNull();
});
