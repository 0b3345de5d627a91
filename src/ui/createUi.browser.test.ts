import { expect, test, vi } from 'vitest';
import { setSpriteSources } from './appearance.ts';
import { byId } from './dom.ts';
import { click, isOpen } from './testing/click.ts';
import { openPage } from './testing/openPage.ts';

test("panels stay open while a dialog of a host's notes editor is open; afterwards, the host closes its own with them", async () => {
  const { ui } = openPage();
  const close = vi.spyOn(ui, 'closeAllPanelsColorpickers');
  const isDialogOpen = vi.spyOn(ui, 'isNotesDialogOpen').mockReturnValue(true);
  await click('icon_themes');
  ui.touchDown(false);
  expect([isOpen('theme_panel'), close.mock.calls]).toEqual([true, []]);
  isDialogOpen.mockReturnValue(false);
  ui.touchDown(false);
  expect([isOpen('theme_panel'), close.mock.calls]).toEqual([false, [[true]]]);
});

test('a host that shows progress itself is told when the page begins something', async () => {
  const { ui, core } = openPage();
  expect(document.getElementById('beginning')).toBeNull();
  const starting = vi.spyOn(ui, 'onProgressStarting').mockReturnValue();
  core.values.unsaved = 'yes';
  const importAfterSaving = async () => {
    const transfer = new DataTransfer();
    transfer.items.add(new File(['Plan'], 'Plan.opml'));
    const chooser = byId('emImportFile') as HTMLInputElement;
    chooser.files = transfer.files;
    chooser.dispatchEvent(new Event('change'));
    await click('btnOK');
  };
  // The first save fails: it finishes without `onStored`. The next one succeeds.
  await importAfterSaving();
  ui.onProgressFinishing('saving', false);
  await new Promise((resolve) => setTimeout(resolve));
  ui.onBackendEvent('onStored', null);
  await new Promise((resolve) => setTimeout(resolve));
  expect(core.calls.at(-1)).toBe('webSaveMap false');
  await importAfterSaving();
  ui.onBackendEvent('onStored', null);
  await expect.poll(() => core.calls.at(-1)).toBe('coreImport opml key Plan Plan');
  expect(starting).toHaveBeenCalledExactlyOnceWith('loading', true);
  expect(document.getElementById('overlay-loaderFrame')).toBeNull();
});

test("a host's own picture search, text box and list of links get what they show", () => {
  const ReSearch = { init: vi.fn(), show: vi.fn(), onIdeaChanged: vi.fn(), onResize: vi.fn() };
  const inputMenuWorker = { init: vi.fn(), show: vi.fn(), getCaret: () => 0 };
  const onChangedLinks = vi.fn();
  const { ui, core } = openPage({ ofHost: { ReSearch, inputMenuWorker, onChangedLinks } });
  for (const { init } of [ReSearch, inputMenuWorker]) expect(init).toHaveBeenCalledOnce();
  core.select({ topics: 1 });
  expect(ReSearch.onIdeaChanged).toHaveBeenLastCalledWith('Design');
  ui.triggerUserInputMenu(0, 0, '', 'Garden');
  expect(inputMenuWorker.show).toHaveBeenCalledExactlyOnceWith(0, 0, '', 'Garden');
  ui.onBackendEvent('onResize', null);
  expect(ReSearch.onResize).toHaveBeenCalledOnce();
  ui.onBackendEvent('onChangedLinks', 'http://a.example;');
  expect(onChangedLinks).toHaveBeenCalledExactlyOnceWith('http://a.example;');
});

test("a text box of the host keeps the focus when the window is resized, also outside the editor's frame", () => {
  const { ui } = openPage({ extra: '<input id="ownBox" />' });
  const around = parent.document.body.appendChild(parent.document.createElement('input'));
  for (const box of [byId('ownBox'), around]) {
    box.focus();
    ui.closeAllPanelsColorpickers(false);
    expect(box.ownerDocument.activeElement).toBe(box);
  }
  around.remove();
});

test('the map ignores the wheel if a host handles it and returns nothing', () => {
  const { ui } = openPage();
  const turn = new WheelEvent('wheel');
  expect(ui.wheelMe(turn)).toBe(true);
  Object.assign(ui, { onWheel() {} });
  expect(ui.wheelMe(turn)).toBeFalsy();
});

test('the tools stand beside the small toolbar that some hosts have on the map', () => {
  openPage({ settings: { pageMode: 3 } });
  expect(byId('menu').offsetLeft).toBeGreaterThan(32);
});

test('the page of a host may lack controls', async () => {
  const lacking = new Set(['icon_transform', 'colorPickerLineColor', 'theme_panel', 'userInput']);
  const real = document.getElementById.bind(document);
  const find = vi.spyOn(document, 'getElementById');
  find.mockImplementation((id) => (lacking.has(id) ? null : real(id)));
  const { core } = openPage();
  core.select({ topics: 1 });
  await click('icon_link');
  expect(isOpen('link_panel')).toBe(true);
  find.mockRestore();
});

test("a host's page can have its own pictures for the marks on topics", () => {
  openPage();
  const mark = byId('myInd_note') as HTMLImageElement;
  mark.src = 'data:image/png;base64,';
  setSpriteSources();
  expect(mark.src).toBe('data:image/png;base64,');
});

test('keys from before the page had loaded also arrive where a host shows progress itself', async () => {
  Object.assign(window, { earlyKeys: [new KeyboardEvent('keydown', { key: 'Shift' })] });
  const heard = vi.fn();
  window.addEventListener('keydown', heard, { once: true });
  openPage({ ofHost: { onProgressStarting() {}, onProgressFinishing() {} } });
  await Promise.resolve();
  expect(heard).toHaveBeenCalledOnce();
});
