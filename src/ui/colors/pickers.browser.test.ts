import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';

let { core, ui }: OpenedPage = {} as OpenedPage;
beforeEach(async () => {
  await page.viewport(1200, 800);
  localStorage.clear();
  ({ core, ui } = openPage());
});

const picker = () => document.querySelector<HTMLElement>('.color-panel');
const blocks = () => core.calls.filter((call) => call.endsWith('BlockedState'));

test('a chosen swatch is sent once, with its opacity, and blocks the map only while the picker is open', async () => {
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  core.calls.length = 0;
  await click('topic_ln_color', 'button');
  expect(core.calls).toEqual(['enterBlockedState']);
  await userEvent.click(page.getByLabelText('#4a86e8'));
  expect(core.calls).toEqual(['enterBlockedState', 'leaveBlockedState', 'changeLineColor 0x4a86e8ff']);
  expect(picker()).toBeNull();
  expect(isOpen('topic_shapes_panel')).toBe(true);
});

test('a second click neither closes the picker nor hits what a chosen swatch has covered', async () => {
  await page.viewport(390, 844);
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  await userEvent.dblClick(byId('topic_fill_color').querySelector('button') ?? document.body);
  expect(picker()).not.toBeNull();
  core.calls.length = 0;
  await userEvent.dblClick(page.getByLabelText('#4a86e8'));
  expect(core.calls).toEqual(['leaveBlockedState', 'changeFillColor 0x4a86e8ff']);
});

test.each([
  ['a press on the map', () => ui.touchDown(true)],
  ['a press on another control', () => click('topic_shapes_panel', 'h2')],
  ['its panel closing', () => click('icon_topic_shapes')],
  ['a new selection', () => core.select({})],
  ['Escape', () => userEvent.keyboard('{Escape}')],
])('%s closes the picker, chooses nothing and frees the map once', async (_, close) => {
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  await click('topic_ln_color', 'button');
  await close();
  expect(picker()).toBeNull();
  expect(blocks()).toEqual(['enterBlockedState', 'leaveBlockedState']);
  expect(core.calls.some((call) => call.startsWith('change'))).toBe(false);
});

test('any colour can be typed; a picker without opacity keeps the one it had', async () => {
  ui.onPropertyChanged({ color: 'fbfaf780' });
  await click('group_background_fill_color', 'button');
  const text = page.getByRole('textbox', { name: 'Hex' });
  await userEvent.fill(text, '#12');
  await userEvent.keyboard('{Enter}');
  expect(picker()).not.toBeNull();
  await userEvent.fill(text, '#123456');
  await userEvent.keyboard('{Enter}');
  expect(core.calls.at(-1)).toBe('changeBgColor 0x12345680');
  expect(picker()).toBeNull();
});

test('undo takes back what was typed for a colour, also after a look at another window', async () => {
  ui.onBackendEvent('onChangedHistory', { canUndo: true, canRedo: false });
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  await click('topic_ln_color', 'button');
  const text = document.querySelector('.color-panel .field') as HTMLInputElement;
  const before = text.value;
  await userEvent.click(text);
  await userEvent.keyboard('1');
  text.blur();
  text.focus();
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(text.value).toBe(before);
  expect(core.calls).not.toContain('undo');
});

test('after a typed colour the map has the keyboard again, while the panel stays', async () => {
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  await click('topic_ln_color', 'button');
  await userEvent.fill(page.getByRole('textbox', { name: 'Hex' }), '#123456');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.activeElement?.id).toBe('hidden-input');
  expect(isOpen('topic_shapes_panel')).toBe(true);
});

test('a narrow window shows the recent colours, and one row of the palette', async () => {
  const paletteSize = () => picker()?.querySelector('.color-palette')?.childElementCount;
  await click('group_background_fill_color', 'button');
  await userEvent.click(page.getByLabelText('#cc0000'));
  await page.viewport(704, 800);
  await click('group_background_fill_color', 'button');
  expect(paletteSize()).toBe(10);
  expect(picker()?.querySelector('.color-recent')?.childElementCount).toBe(1);
  ui.touchDown(false);
  await page.viewport(705, 800);
  await click('group_background_fill_color', 'button');
  expect(paletteSize()).toBeGreaterThan(10);
});

test('colours shown by the core send nothing', () => {
  core.calls.length = 0;
  ui.onPropertyChanged({ color: '' });
  expect((byId('colorPickerBackgroundFillColor') as HTMLInputElement).value).toBe('ffffffff');
  expect(core.calls).toEqual([]);
});

test('on a phone the picker covers neither its row nor the edge of the window, also once all of it is loaded', async () => {
  await page.viewport(390, 500);
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  await click('topic_fill_color', 'button');
  await expect.poll(() => picker()?.querySelector('.color-area')?.childElementCount).toBe(1);
  const row = byId('topic_fill_color').getBoundingClientRect();
  const { top = 0, bottom = 0 } = picker()?.getBoundingClientRect() ?? {};
  expect(bottom <= row.top || top >= row.bottom).toBe(true);
  expect([top >= 0, bottom <= 500]).toEqual([true, true]);
});

test('the keyboard of the screen does not cover the field that it types into', async () => {
  await page.viewport(360, 740);
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  await click('topic_fill_color', 'button');
  const field = picker()?.querySelector('input');
  field?.focus();
  const keyboard = vi.spyOn(visualViewport as VisualViewport, 'height', 'get').mockReturnValue(400);
  visualViewport?.dispatchEvent(new Event('resize'));
  expect(field?.getBoundingClientRect().bottom).toBeLessThan(400);
  keyboard.mockRestore();
});
