import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openPage } from '../testing/openPage.ts';

test('a host can change the message during the work, and let the page be used meanwhile', () => {
  const { loadFrame: progress } = openPage().ui;
  progress.attachTo(document.body, 'Reading ...', true);
  const layer = () => document.getElementById('overlay-loaderFrame');
  expect(layer()?.matches(':modal')).toBe(false);
  progress.changeMessage('Writing ...');
  progress.clearLoader();
  expect([layer()?.textContent, layer()?.querySelector('.loader_ms')]).toEqual(['Writing ...', null]);
  progress.close();
  expect(layer()).toBeNull();
});

test('what is typed under a progress message arrives when it closes', async () => {
  const { loadFrame: progress } = openPage().ui;
  const heard = vi.fn();
  document.addEventListener('keydown', heard);
  progress.attachTo(document.body, 'Reading ...');
  await userEvent.keyboard('x');
  expect(heard).not.toHaveBeenCalled();
  progress.close();
  await Promise.resolve();
  document.removeEventListener('keydown', heard);
  expect(heard).toHaveBeenCalled();
});
