import { expect, test } from 'vitest';
import { openPage } from '../testing/openPage.ts';
import { Progress } from './progress.ts';

test('a host can tell more while the same work goes on, and let the page be used meanwhile', () => {
  openPage();
  const progress = new Progress();
  progress.show('Reading ...', false, true);
  const layer = () => document.getElementById('overlay-loaderFrame');
  expect(layer()?.matches(':modal')).toBe(false);
  progress.changeMessage('Writing ...');
  progress.clearLoader();
  expect([layer()?.textContent, layer()?.querySelector('.loader_ms')]).toEqual(['Writing ...', null]);
  progress.end();
  expect(layer()).toBeNull();
});
