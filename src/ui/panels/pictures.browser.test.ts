/*
 * Drives the picture panels in a browser page whose `core` stands where the map would be and keeps
 * each call it gets as a line of text. A test sets up a selection or values in `core`, clicks
 * through the page as a user does, and compares the calls made since it last looked. `beforeEach`
 * opens a page anew, so that calls and selections don't pass from one test to the next. What the
 * page marks or shows afterwards is checked as well, since the controls must follow the map and
 * not just send to it.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';

let { core, ui }: OpenedPage = {} as OpenedPage;
beforeEach(() => {
  ({ core, ui } = openPage());
});

/**
 * Looking also empties the record, so each check sees only the calls since the one before. A bare
 * `sent()` drops what the preparation has caused.
 */
const sent = () => core.calls.splice(0).filter((call) => !/machinaQuit|BlockedState/.test(call));
/**
 * Names the marked buttons in the order of the page: by their label if they have one, as 'Left',
 * or else by the id of their picture, as 'btn-img-12'.
 */
const marked = (id: string) =>
  [...byId(id).querySelectorAll('[aria-checked=true], [aria-pressed=true]')].map(
    (button) => button.ariaLabel ?? button.querySelector('img')?.id,
  );

test('a topic gets an image, which is marked, placed and removed again', async () => {
  core.select({ topics: 1 });
  await click('icon_library');
  expect(isOpen('btnRemoveTopicImage')).toBe(false);
  expect(isOpen('topic_image_overlay_align')).toBe(true);
  expect(byId('topic_image_library_container').querySelectorAll('img')).toHaveLength(14);

  sent();
  // Ids are numbered through all groups. The click lands on the image inside the button.
  await userEvent.click(byId('btn-img-12'));
  // The number in the element's id is the place in the whole grid, counted from 0; what is sent is
  // the picture's own id.
  expect(sent()).toEqual(['changeTopicImage Root-1']);
  expect(marked('topic_image_library_tab')).toEqual(['Left', 'btn-img-12']);

  // 'Left' is marked already, so choosing it again must not reach the map.
  await click('topic_image_library_tab', '[aria-label=Left]');
  expect(sent()).toEqual([]);
  await click('topic_image_library_tab', '[aria-label=Bottom]');
  expect(sent()).toEqual(['changeImagePosition 1']);

  await click('btnRemoveTopicImage');
  // Removal is sent as a change to the id in `NO_PICTURE`. The place is no longer marked either,
  // as a topic without an image has none.
  expect(sent()).toEqual(['changeTopicImage 00000000-0000-0000-0000-000000000000']);
  expect(marked('topic_image_library_tab')).toEqual([]);
});

test('what was chosen in a panel is undone by keys, although the panel keeps them from the map', async () => {
  core.select({ topics: 1 });
  await click('icon_library');
  await userEvent.click(byId('btn-img-12'));
  ui.onBackendEvent('onChangedHistory', { canUndo: true, canRedo: false });
  sent();
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(sent()).toEqual(['undo']);
  expect(isOpen('topic_image_library_panel')).toBe(true);
});

// Two topics hide the button for the last icon, and one topic brings it back. The second opening
// finds the icons still in sight, without another click on their tab.
test('the last icon can be taken off a single topic, and all icons off several', async () => {
  core.values.icons = '2';
  core.select({ topics: 2 });
  await click('icon_library');
  await click('topic_li2');
  expect([isOpen('btnRemoveLastIcon'), isOpen('btnRemoveAllIcons')]).toEqual([false, true]);
  core.select({ topics: 1 });
  await click('icon_library');
  expect(isOpen('btnRemoveLastIcon')).toBe(true);
  sent();
  await userEvent.click(byId('btn-ico-2'));
  expect(sent()).toEqual(['addIcon Flags-2']);
});

// Both rows count as open here while the map has no picture, and no longer do once one is chosen.
test('a map without pictures offers only the library and uploads', async () => {
  await click('icon_photos');
  const rows = ['map_pattern_overlay_transform', 'map_pattern_overlay_placement'];
  expect(rows.map(isOpen)).toEqual([true, true]);
  expect((byId('map_pattern_transparency_slider') as HTMLInputElement).disabled).toBe(true);

  sent();
  await userEvent.click(byId('btn-bg-3'));
  // The second click chooses what the map already has, so that the two clicks make one call.
  await userEvent.click(byId('btn-bg-3'));
  expect(sent()).toEqual(['changeBgImage Paper-3']);
  expect(rows.map(isOpen)).toEqual([false, false]);
  expect(marked('map_pattern_library_tab')).toEqual(['Turns with the map', 'Repeat on the map', 'btn-bg-3']);
});

test('a slider shows each value on the map, and makes one change when it rests', async () => {
  core.values.bguid = 'Paper-1';
  await click('icon_photos');
  const slider = byId('map_pattern_transparency_slider') as HTMLInputElement;
  // Imitates a slider in motion: the value changes and `input` is fired, but not yet `change`,
  // which a browser fires when the slider is let go.
  const slideTo = (value: string) => {
    slider.value = value;
    slider.dispatchEvent(new Event('input', { bubbles: true }));
  };
  sent();
  slideTo('5');
  slideTo('35');
  slider.dispatchEvent(new Event('change'));
  // The calls of one slide: a start, a preview for each value, and a single change to the last
  // one. `drag(5, 35)` expects previews of 5 and 35, then a change to 35.
  const drag = (...values: number[]) => [
    'startBgImageTransparency',
    ...values.map((value) => `previewBgImageTransparency ${value}`),
    `changeBgImageTransparency ${values.at(-1)}`,
  ];
  expect(sent()).toEqual(drag(5, 35));

  slider.focus();
  // The key is held for three steps of 5, from 35 to 50, and still counts as one slide.
  await userEvent.keyboard('{ArrowRight>3/}');
  expect(sent()).toEqual(drag(40, 45, 50));

  // No `change` follows this `input`. The touch on the map has to end the slide, or its last value
  // would stay a mere preview.
  slideTo('60');
  ui.touchDown(false);
  expect(sent()).toEqual(drag(60));
});

test('opening the panel stops the slides that play', async () => {
  core.select({});
  // Puts the buttons in the state they have while slides play: stop is shown, and play is hidden.
  byId('menu_presentation_2d').hidden = false;
  byId('icon_stop_presentation_2d').hidden = false;
  byId('icon_play_presentation_2d').hidden = true;
  sent();
  byId('icon_photos_2d').click();
  // Each try of the poll empties the record, so the call has to turn up alone in one of them.
  await expect.poll(sent).toEqual(['presentationStop']);
  expect(byId('icon_play_presentation_2d').hidden).toBe(false);
});
