/*
 * Clicks through the page as a user would and reads `core.calls`, the list in which the test core
 * records the entry points it was asked for. Each test starts from a fresh page with unsaved
 * changes, and a test that needs another user or host opens the page again and reassigns `core`
 * and `ui`. Time stands still for timeouts and intervals, so a delayed step runs only when a test
 * advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createSettings } from '../../foundation/settings.ts';
import { saveAndStay } from '../files/saving.ts';
import type { ProgressKind } from '../hooks.ts';
import { PageActions } from '../pageActions.ts';
import { click } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';

const overlay = (name: string) => document.getElementById(`overlay-${name}`);
const host = window as { orvella?: { global_CollaborationOngoing?: boolean } };

let { core, ui }: OpenedPage = {} as OpenedPage;
beforeEach(() => {
  // Only these two are faked. Promises still settle by themselves, so the awaited clicks and key
  // presses can finish while delays are held back.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  ({ core, ui } = openPage());
  core.values.unsaved = 'yes';
});
afterEach(() => {
  vi.useRealTimers();
  // Puts the real `fetch` back after the test that replaces it.
  vi.restoreAllMocks();
});

test('closing with changes asks, and Cancel changes nothing', async () => {
  await click('close');
  // The save button has the focus from the start, which is why a bare Enter saves further down.
  expect(document.activeElement?.id).toBe('btnOK');
  // Clears what opening the question has recorded, so that the empty list below speaks for Cancel
  // alone.
  core.calls.length = 0;
  await click('btnCancel');
  expect(overlay('closeFrame')).toBeNull();
  expect(core.calls).toEqual([]);

  // When the focus has left the question's buttons, Tab leads back to them, and Escape still works.
  await click('close');
  (document.activeElement as HTMLElement).blur();
  const tab = new KeyboardEvent('keydown', { key: 'Tab', bubbles: true, cancelable: true });
  // `dispatchEvent` returns false when a listener cancels the event. True means that the browser's
  // own Tab movement still takes place.
  expect(document.body.dispatchEvent(tab)).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect(overlay('closeFrame')).toBeNull();

  await click('close');
  await userEvent.keyboard('{Enter}');
  // A call is recorded as its name and its arguments, so this stands for `webSaveMap('true')`.
  expect(core.calls.at(-1)).toBe('webSaveMap true');

  await click('close');
  await click('btnDiscard');
  expect(overlay('loaderFrame')?.textContent).toBe('Closing Map ...');
  // `discard` shows its message first and cleans the map after 1000 ms, so exactly this step makes
  // the timeout fire.
  vi.advanceTimersByTime(1000);
  expect(core.calls.at(-1)).toBe('webCleanMap');
});

test('what nobody has to be asked about happens at once', async () => {
  // With this flag set, one click leads to the save without a press on `btnOK`, and the flag is
  // false afterwards.
  host.orvella = { global_CollaborationOngoing: true };
  await click('close');
  expect(core.calls.at(-1)).toBe('webSaveMap true');
  expect(host.orvella.global_CollaborationOngoing).toBe(false);
});

// Either condition of `closeMap` is enough for discarding at once. The first row empties
// `unsaved`; the second leaves it at 'yes' and lets `droppedByDiscard` answer 'nothing'.
test.each([
  ['has no changes', { unsaved: '' }],
  ['is as earlier visits have left it', { dropped: 'nothing' as const }],
])('a map that %s closes without a question', async (_, values) => {
  Object.assign(core.values, values);
  await click('close');
  expect(overlay('closeFrame')).toBeNull();
  vi.advanceTimersByTime(1000);
  expect(core.calls.at(-1)).toBe('webCleanMap');
});

test('a native host is asked to save and go back, or to discard', async () => {
  // With `web` false and a user who has an account, `closeMap` hands over to `goBackToHost`, which
  // acts without a question or a delay. That is why no clock is advanced here.
  ({ core, ui } = openPage({ settings: { web: false } }));
  core.values.unsaved = 'yes';
  await click('close');
  expect(core.calls.at(-1)).toBe('externalDoSaveAndGoBack');
  core.values.unsaved = '';
  await click('close');
  expect(core.calls.at(-1)).toBe('externalDoDiscardAndGoBack');
});

test('a failed save of a user without an account is told, and the map stays', async () => {
  ({ core, ui } = openPage({ user: 'anonymous' }));
  core.values.unsaved = 'yes';
  // A real `fetch` also rejects with a TypeError when the network fails.
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('no connection'));
  await click('close');
  await click('btnOK');
  // The rejection arrives some time after the click, so the message has to be polled for.
  await expect.poll(() => overlay('constraintFrame')?.textContent).toContain('connection loss');
  expect(overlay('loaderFrame')).toBeNull();
  await userEvent.keyboard('{Escape}');
  expect(overlay('constraintFrame')).toBeNull();
});

test('while a message of progress stands, keys reach neither the map nor the page', async () => {
  const heard = vi.fn();
  window.addEventListener('keydown', heard);
  ui.onProgressStarting('loading', false);
  await userEvent.keyboard('{Tab}x{Tab}{Control>}s{/Control}');
  // This event goes straight to the body, wherever the focus is, so it covers keys that don't
  // start inside the message.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }));
  expect(core.calls).toEqual([]);
  expect(heard).not.toHaveBeenCalled();
  ui.onProgressFinishing('loading', false);
  // The same key is heard once the message is gone. This shows that the listener works and that
  // the silence before came from the message.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }));
  expect(heard).toHaveBeenCalledOnce();
  // Restoring mocks doesn't detach listeners, so this one has to be removed by hand.
  window.removeEventListener('keydown', heard);
});

test('a demo tells that it cannot be saved, and a native host saves by itself', () => {
  const device = { isApple: false, isMobile: false, takesTouches: false };
  // Outside the web and without the demo user, the call shows nothing and asks the core for
  // nothing. The user becomes 'demo' only afterwards, so the two results can't mix.
  saveAndStay(new PageActions({ ...createSettings(), web: false }, device));
  expect(overlay('constraintFrame')).toBeNull();
  core.values.user = 'demo';
  saveAndStay(new PageActions(createSettings(), device));
  expect(overlay('constraintFrame')?.textContent).toContain('cannot be saved');
  expect(core.calls).toEqual([]);
});

// 'saving' replaces 'loading', while 'layouting' and the unknown kind leave it standing, so one
// frame with the text for saving remains. Ending 'export', which never started, still removes it,
// and a second end does no harm.
test('one message of progress at a time; kinds without one change nothing, any end ends it', () => {
  ui.onProgressStarting('loading', true);
  ui.onProgressStarting('saving', false);
  ui.onProgressStarting('layouting', true);
  // A host may bring a core with kinds of its own.
  const unknown: string = 'knotting';
  // The constant is typed as a plain string because TypeScript rejects a cast from a literal that
  // the union lacks.
  ui.onProgressStarting(unknown as ProgressKind, true);
  expect(document.querySelectorAll('.m-loader-frame')).toHaveLength(1);
  expect(overlay('loaderFrame')?.textContent).toBe('Saving Map ...');
  ui.onProgressFinishing('export', true);
  ui.onProgressFinishing('export', true);
  expect(overlay('loaderFrame')).toBeNull();
});

test('a warning shows its text as text, whatever it holds, and a press beside it closes it', async () => {
  ui.showConstraintWarning({ message: ['Not read: a.<img src=x onerror=alert(1)>'] });
  expect(overlay('constraintFrame')?.textContent).toContain('a.<img src=x');
  // If the text were parsed as markup, there would be an image element here.
  expect(overlay('constraintFrame')?.querySelector('img')).toBeNull();
  // The position counts from the overlay's top left corner, which lies outside the message itself.
  await userEvent.click(overlay('constraintFrame') as HTMLElement, { position: { x: 5, y: 5 } });
  expect(overlay('constraintFrame')).toBeNull();
});

test('errors cannot be dismissed and discard the map where they say so; unknown numbers show nothing', async () => {
  const guard = vi.fn();
  window.addEventListener('beforeunload', guard);
  ui.showConstraintWarning({ error: 5 });
  expect(overlay('constraintFrame')).toBeNull();
  window.dispatchEvent(new Event('beforeunload'));
  // The event reaches a listener on the window as long as no error has made the page leave.
  expect(guard).toHaveBeenCalledOnce();
  ui.showConstraintWarning({ error: 101 });
  // Escape closes other warnings, but this one still has its text afterwards.
  await userEvent.keyboard('{Escape}');
  expect(overlay('constraintFrame')?.textContent).toContain('removed you from collaboration');
  vi.advanceTimersByTime(5000);
  expect(core.calls.at(-1)).toBe('webCleanMap');
  // The page goes without the question that guards unsaved work.
  window.dispatchEvent(new Event('beforeunload'));
  // The count is still one, so the second event didn't get through to `guard`.
  expect(guard).toHaveBeenCalledOnce();

  // Without a map, it leaves for the place that its host has named.
  ({ core, ui } = openPage());
  // The three places differ, so the hash tells which one was taken: `userspace` for this user.
  // Hashes change the address without loading another page, which would end the test.
  ui.appnavigator = { location: { landing: '#login', userspace: '#maps', anon: '#site' } };
  ui.showConstraintWarning({ error: 2 });
  vi.advanceTimersByTime(5000);
  expect(location.hash).toBe('#maps');
  location.hash = '';
});
