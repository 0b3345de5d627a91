/*
 * Drives the presentation bars by key and mouse, and checks the visible bar, the focus and the
 * calls that reached the core. Steps within a test build on each other, since each starts from the
 * bar that the step before left open. The tests empty `core.calls` between steps where an
 * expectation should cover only the latest one.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { showBriefMessage } from '../overlays/messages.ts';
import { click, isOpen } from '../testing/click.ts';
import { openPage } from '../testing/openPage.ts';

const BARS = ['menu', 'menu_presentation', 'menu_presentation_2d', 'menu_presentation_3d'];
const shownBars = () => BARS.filter((id) => !byId(id).hidden);
const isOn = (id: string) => byId(id).ariaPressed === 'true';

test('one bar at a time: the way back leads through all of them, with the keyboard', async () => {
  const { core } = openPage();
  // The button is focused first because `changeBars` moves the focus only if the bar that goes
  // away had it. `splice(0)` returns the calls and empties the list, so each press reports its
  // own.
  const press = async (id: string) => {
    byId(id).focus();
    await userEvent.keyboard('{Enter}');
    return [shownBars(), document.activeElement?.id, core.calls.splice(0).join()];
  };
  expect(await press('icon_presentation')).toEqual([
    ['menu_presentation'],
    'icon_back_presentation',
    'globalPresentationEnter',
  ]);
  // `GROUPS` shows the zoom tools with `menu` and `menu_presentation_2d` only.
  expect(byId('zoom_menu').hidden).toBe(true);
  expect(await press('icon_2d_presentation')).toEqual([
    ['menu_presentation_2d'],
    'icon_back_presentation_2d',
    'presentationEnter',
  ]);
  expect(byId('zoom_menu').hidden).toBe(false);
  // Play is hidden once slides run, so the focus has to move to Stop or it would be lost.
  expect((await press('icon_play_presentation_2d'))[1]).toBe('icon_stop_presentation_2d');
  expect(byId('icon_photos_2d').hidden).toBe(true);
  // Slides still play here, so `closeSlides` stops them before it leaves. The focus returns to the
  // control that opened the bar, as listed in `OPENERS`.
  expect(await press('icon_back_presentation_2d')).toEqual([
    ['menu_presentation'],
    'icon_2d_presentation',
    'presentationStop,presentationLeave',
  ]);
  expect(await press('icon_back_presentation')).toEqual([
    ['menu'],
    'icon_presentation',
    'globalPresentationLeave',
  ]);
});

test('the panel that reads aloud leaves the arrows to the map, and goes with its button or a replay', async () => {
  openPage();
  await click('icon_presentation');
  for (const end of ['icon_creation_presentation', 'icon_back_presentation']) {
    await click('icon_speaker');
    // Without `cancelable`, `defaultPrevented` would stay false even if a handler claimed the key,
    // and the check would prove nothing.
    const arrow = new KeyboardEvent('keydown', { key: 'ArrowDown', cancelable: true });
    window.dispatchEvent(arrow);
    expect([isOpen('speech_panel'), arrow.defaultPrevented]).toEqual([true, false]);
    await click(end);
    expect(isOpen('speech_panel')).toBe(false);
  }
});

test('what was undone just before the slides begin does not cover them', async () => {
  openPage();
  await click('icon_presentation');
  await click('icon_2d_presentation');
  showBriefMessage('Undone, view removed');
  await click('icon_play_presentation_2d');
  expect(byId('map_news').textContent).toBe('');
});

test('the buttons show what runs, and one way of presenting ends the other', async () => {
  const { core, ui } = openPage();
  await click('icon_presentation');
  await click('icon_creation_presentation');
  core.calls.length = 0;
  await click('icon_focus_lens_presentation');
  // The order matters: `toggle` leaves the running mode before it enters the next.
  expect(core.calls.splice(0)).toEqual(['creationLeave', 'focusLensEnter']);
  expect([isOn('icon_creation_presentation'), isOn('icon_focus_lens_presentation')]).toEqual([false, true]);
  await click('icon_creation_presentation');
  ui.onEndedCreation();
  expect(isOn('icon_creation_presentation')).toBe(false);

  await click('icon_2d_presentation');
  await click('icon_play_presentation_2d');
  core.calls.length = 0;
  await click('icon_capture_presentation_2d');
  expect(core.calls.splice(0)).toEqual(['presentationStop', 'presentationCapture']);
  await click('icon_play_presentation_2d');
  // Here the slides end without a click on Stop, and Play has to come back all the same.
  ui.onEndedPresentation();
  expect(byId('icon_play_presentation_2d').hidden).toBe(false);
  ui.onBackendEvent('onActivatedMap', null);
  expect(shownBars()).toEqual(['menu']);
});

test('the second click of a double click does nothing in the bar that the first has opened', async () => {
  const { core } = openPage();
  await click('icon_presentation');
  core.calls.length = 0;
  // Measured before the double click, because a hidden button has an empty rectangle.
  const { left, top } = byId('icon_2d_presentation').getBoundingClientRect();
  await userEvent.dblClick(byId('icon_2d_presentation'));
  // Another click there, after a while, removes no slides either.
  expect(document.elementFromPoint(left + 20, top + 20)?.closest('.tool')?.id).toBe('icon_photos_2d');
  expect(core.calls).toEqual(['presentationEnter']);
  await click('icon_capture_presentation_2d');
  // `presentationEnter` is still in the list, since the check before the click did not empty it.
  expect(core.calls.splice(0)).toEqual(['presentationEnter', 'presentationCapture']);
  // The first click puts Stop in place of Play. A second click that counted would add
  // `presentationStop`.
  await userEvent.dblClick(byId('icon_play_presentation_2d'));
  expect([core.calls, byId('icon_stop_presentation_2d').hidden]).toEqual([['presentationPlay'], false]);
});

test('a double click begins a replay, and does not end it at once', async () => {
  const { core } = openPage();
  await click('icon_presentation');
  core.calls.length = 0;
  // The same button also ends the replay, so a second click that counted would add
  // `creationLeave`.
  await userEvent.dblClick(byId('icon_creation_presentation'));
  expect(core.calls).toEqual(['creationEnter']);
});
