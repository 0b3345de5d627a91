/*
 * Checks that each Escape undoes only the innermost thing that is open, until nothing is left.
 * Open panels and text fields go first, then the buttons in the order of `WAYS_OUT`.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { openPage } from '../testing/openPage.ts';

test('Escape leads out one step at a time, after an open panel or text', async () => {
  const { core, ui } = openPage();
  const pressEscape = async () => {
    core.calls.length = 0;
    await userEvent.keyboard('{Escape}');
    return core.calls.join();
  };
  await click('icon_presentation');
  await click('icon_focus_lens_presentation');
  await click('icon_speaker');
  // Only the panel closes. The lens stays on until the next press.
  expect(await pressEscape()).not.toContain('Leave');
  expect(isOpen('speech_panel')).toBe(false);
  expect(await pressEscape()).toBe('focusLensLeave');
  await click('icon_2d_presentation');
  ui.triggerUserInputMenu(0, 0, 'matrix(1,0,0,1,0,0)', 'Design', true);
  // Escape keeps the typed text and submits it, and the slides bar stays open.
  expect(await pressEscape()).toBe('machinaQuit,submitText Design');
  await click('icon_play_presentation_2d');
  expect(await pressEscape()).toBe('presentationStop');
  expect(await pressEscape()).toBe('presentationLeave');
  expect(await pressEscape()).toBe('globalPresentationLeave');
  expect(byId('menu').hidden).toBe(false);
  // In the editing bar no way out is visible, so the core hears nothing.
  expect(await pressEscape()).toBe('');
});

test('Escape ends the replay that a reader has begun, wherever the keyboard is', async () => {
  const { core } = openPage({ settings: { pageMode: 1 } });
  byId('play_creation').focus();
  await userEvent.keyboard('{Enter}{Escape}');
  expect(core.calls).toEqual(['creationEnter', 'creationLeave']);
});
