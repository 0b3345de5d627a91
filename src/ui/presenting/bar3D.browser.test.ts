/*
 * Checks in a real page which bar shows while a presentation starts, flies and ends, and what the
 * buttons ask of the core. Each test opens its own page after stubbing the global `orvella`, then
 * clicks or plays the core's part by calling `ui` directly. The outcome is read from the open
 * elements and from `core.calls`, which keeps the order of the requests.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { click, isOpen } from '../testing/click.ts';
import { openPage } from '../testing/openPage.ts';

afterEach(() => vi.unstubAllGlobals());

const BARS = ['menu', 'menu_presentation', 'menu_presentation_3d', 'help_and_close', 'zoom_menu'];
/**
 * Names come in the order of `BARS`, not in that in which the bars opened.
 */
const shown = () => BARS.filter(isOpen).join(' ');

function openPresenting(isMobile = false) {
  const orvella = { core: { toggleFullScreen: vi.fn() } };
  vi.stubGlobal('orvella', orvella);
  return { ...openPage({ device: { isMobile } }), orvella };
}

test('the bars take each other’s place, and come back as they were', async () => {
  const { core, ui } = openPresenting();
  await click('icon_presentation');
  expect(shown()).toBe('menu_presentation');
  await click('icon_3d_presentation');
  expect(core.calls).toEqual(['globalPresentationEnter', 'presentation3DEnter fly']);
  ui.show3Dmenus(true);
  expect(shown()).toBe('menu_presentation_3d');
  const howToSteer = () => document.getElementById('next_step')?.textContent;
  expect(howToSteer()).toMatch(/W, A, S|Drag/);
  ui.onBackendEvent('onSteered3D', null);
  expect(howToSteer()).toBe('');
  ui.show3Dmenus(false);
  expect(shown()).toBe('menu_presentation');
  await click('icon_back_presentation');
  expect(shown()).toBe('menu help_and_close zoom_menu');

  // A native host may enter at any time.
  ui.show3Dmenus(true);
  // Entering twice must not replace the remembered bars with the state in 3D, or the single exit
  // below could not bring back the first three.
  ui.show3Dmenus(true);
  ui.show3Dmenus(false);
  expect(shown()).toBe('menu help_and_close zoom_menu');
});

test('a flight shows the button that stops it, which every other button of the bar does first', async () => {
  const { core, ui } = openPresenting();
  ui.show3Dmenus(true);
  ui.onBackendEvent('onStartedPresentation3D', null);
  expect([isOpen('icon_play_presentation_3d'), isOpen('icon_stop_presentation_3d')]).toEqual([false, true]);
  await click('icon_capture_presentation_3d');
  await click('icon_clear_presentation_3d');
  // Only one stop for two clicks: the first ends the flight, so clearing has nothing left to stop.
  expect(core.calls).toEqual(['presentation3DStop', 'presentation3DCapture', 'presentation3DClear']);
  ui.onBackendEvent('onStartedPresentation3D', null);
  ui.onEndedPresentation3D();
  expect([isOpen('icon_play_presentation_3d'), isOpen('icon_stop_presentation_3d')]).toEqual([true, false]);
});

test.each([
  ['granted', 'motion'],
  ['denied', 'fly'],
])('with a phone in a headset, the device steers if it may: %s', async (answer, steering) => {
  vi.stubGlobal('DeviceOrientationEvent', { requestPermission: async () => answer });
  const { core, ui, orvella } = openPresenting(true);
  await click('icon_presentation');
  // Drops the `globalPresentationEnter` of the first click, so that the comparison below sees only
  // the entry into 3D.
  core.calls.length = 0;
  await click('icon_3d_AR');
  // The answer about the sensor arrives asynchronously, so the request may come after the click
  // has finished.
  await expect.poll(() => core.calls).toEqual([`presentation3DEnter ${steering}`]);
  expect(orvella).toMatchObject({ global_The3DStereo: true, global_The3DAugmented: true });
  expect(orvella.core.toggleFullScreen).toHaveBeenCalledOnce();
  expect(isOpen('menu_presentation_3d')).toBe(false);
  expect(document.getElementById('next_step')?.textContent).toContain('Tap');
  expect(document.querySelector('#overlay-constraintFrame') !== null).toBe(answer === 'denied');
  ui.show3Dmenus(false);
});
