/*
 * Drives a whole page in the browser through its file fields, its menu and the events that the
 * core would send, and then looks at the calls that the core recorded, the open overlays and the
 * news beside the map. The tests follow a file from its choice to the import, with the save of
 * unsaved changes in between, and then the messages, downloads and rescue that go with saving.
 * Each test starts with a new core and ui, which a test with other settings replaces by its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createSettings } from '../../foundation/settings.ts';
import { byId } from '../dom.ts';
import { ALL_LOST } from '../overlays/warnings.ts';
import { PageActions } from '../pageActions.ts';
import { click } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';
import { rescueMap } from './rescue.ts';

/**
 * The empty object only satisfies the types until beforeEach has opened a page.
 */
let { core, ui }: OpenedPage = {} as OpenedPage;
beforeEach(() => {
  ({ core, ui } = openPage());
});
// Without this, a replaced fetch or click on links would reach into the next test.
afterEach(() => vi.restoreAllMocks());

const overlay = (name: string) => document.getElementById(`overlay-${name}`);
/**
 * Polls, because files are read asynchronously. It compares the last call only, so it passes at
 * once where that call was already the last one.
 */
const lastCall = (call: string) => expect.poll(() => core.calls.at(-1)).toBe(call);

/**
 * Scripts cannot fill a file field by path, so the list of files comes from a DataTransfer.
 * Setting it fires no event, which is why "change" is sent by hand.
 */
function choose(chooser: string, name: string, content: string): void {
  const transfer = new DataTransfer();
  transfer.items.add(new File([content], name));
  const input = byId(chooser) as HTMLInputElement;
  input.files = transfer.files;
  input.dispatchEvent(new Event('change'));
}

test('"Open" takes maps and all that can be imported, and says when it cannot take a file', async () => {
  choose('emOpenFile', 'Plan.ovmx', 'map');
  await lastCall('coreOpenAsMap Plan key {"base64":"bWFw","name":"Plan"}');
  choose('emOpenFile', 'Trip.opml', '<opml/>');
  await lastCall('coreImport opml key Trip <opml/>');
  const exported = '<!doctype html><html lang="en" data-mode="3">';
  choose('emOpenFile', 'Trip.html', exported);
  await lastCall(`coreImport page key Trip ${exported}`);
  // The \0 is a character that no text has, so kindOf finds no kind. The three calls counted below
  // are those of the earlier files, which shows that this one never reached the core.
  choose('emOpenFile', 'Trip.jpg', '\xff\xd8\0');
  await expect
    .poll(() => overlay('constraintFrame')?.textContent)
    .toContain('no map can be made of this file');
  expect(core.calls).toHaveLength(3);
});

test('the menu tells the format of an imported file', async () => {
  // Keeps the browser's file dialog from opening, which no test could close. The file is chosen
  // below instead.
  const opening = vi.spyOn(byId('emImportFile'), 'click').mockImplementation(() => {});
  await click('icon_hamburger');
  await click('hamb_import');
  await click('importTxt');
  expect(opening).toHaveBeenCalledOnce();
  choose('emImportFile', 'Plan.txt', 'Plan\n\tFirst');
  await lastCall('coreImport txt key Plan Plan\n\tFirst');
  // A host may have a button of its own, and sets these values before it opens the file field.
  Object.assign(ui, { importFileType: 'free', importFileReadAsText: false });
  // With importFileReadAsText set to false, the core gets the content as a data URL, not as text
  // as in the call above.
  choose('emImportFile', 'Plan.mm', '<map/>');
  await lastCall('coreImport free key Plan data:application/octet-stream;base64,PG1hcC8+');
});

test('unsaved changes are saved before a file takes their place, and a failed save keeps them', async () => {
  core.values.unsaved = 'yes';
  choose('emImportFile', 'Plan.opml', '<opml/>');
  await click('btnOK');
  await lastCall('webSaveMap false');
  ui.onProgressFinishing('saving', false);
  // Without isKept this warning means that the changes are not stored. Closing it must not go on
  // to the import, so the save remains the last call.
  ui.showConstraintWarning({ noconnection: true });
  await click('overlay-constraintFrame', '.close');
  expect(core.calls.at(-1)).toBe('webSaveMap false');

  // The service refuses the changes, and the core asks whether to keep them in a new map: nothing is saved yet.
  choose('emImportFile', 'Plan.opml', '<opml/>');
  await click('btnOK');
  ui.onProgressFinishing('saving', false);
  const isKept = ui.askYesOrNo('Keep it?');
  await click('overlay-questionFrame', '[name=no]');
  expect(await isKept).toBe(false);
  // After a successful save, the page goes on in a timer of its own. This wait lets such a timer
  // run first, so that an import started by mistake would show in the next line.
  await new Promise((resolve) => setTimeout(resolve));
  expect(core.calls.at(-1)).toBe('webSaveMap false');

  choose('emImportFile', 'Plan.opml', '<opml/>');
  await click('btnOK');
  // Only this event says that the map is stored. Its answer ends the save successfully, and the
  // file that was waiting is imported.
  ui.onBackendEvent('onStored', null);
  await lastCall('coreImport opml key Plan <opml/>');

  // Nothing can be discarded that others work on.
  Reflect.set(window, 'orvella', { global_CollaborationOngoing: true });
  choose('emImportFile', 'Plan.opml', '<opml/>');
  // Nobody clicks OK this time: the save starts without the question whether to discard the
  // changes.
  await lastCall('webSaveMap false');
  expect(overlay('closeFrame')).toBeNull();
});

test('only a native host can save its map: it is asked to, and the file does not take its place', async () => {
  ({ core } = openPage({ settings: { web: false } }));
  core.values.unsaved = 'yes';
  choose('emImportFile', 'Plan.opml', '<opml/>');
  await click('btnOK');
  await lastCall('externalDoSaveAndGoBack');
});

test('a save without a connection stops nobody whose changes are kept', async () => {
  // With isKept, the same lost connection gives news beside the map and no overlay that one has to
  // close.
  ui.showConstraintWarning({ noconnection: true, isKept: true });
  expect(overlay('constraintFrame')).toBeNull();
  expect(byId('map_news').textContent).toContain('All your changes are kept');
  // The next one may succeed.
  ui.onProgressStarting('saving', false);
  expect(byId('map_news').textContent).toBe('');
  ui.showConstraintWarning({ noconnection: true, isKept: true });
  // The news goes away in two ways: above as the next save starts, here as the map is stored, when
  // the answer to onStored removes it.
  ui.onBackendEvent('onStored', null);
  expect(byId('map_news').textContent).toBe('');
  ui.onProgressFinishing('saving', false);

  ui.showConstraintWarning({ noconnection: true });
  expect(overlay('constraintFrame')?.textContent).toContain('lose all your changes');
  await click('overlay-constraintFrame', '.close');
});

test('words that gave way to those of others can be read until one has closed them, and one types on', async () => {
  core.select({ topics: 1 });
  ui.triggerUserInputMenu(0, 0, '', 'Design', false);
  for (const words of ['Zoo', 'Bus']) ui.onBackendEvent('onMapNews', `You had written: ${words}`);
  // From here to onWorkingAlone, each event brings or clears messages of its own. None may replace
  // the two that the user has not closed, and working alone is told in another element.
  ui.showConstraintWarning({ noconnection: true, isKept: true });
  ui.onProgressStarting('saving', false);
  ui.onProgressFinishing('saving', false);
  ui.onBackendEvent('onWorkingAlone', true);
  const read = () => [...byId('map_news').querySelectorAll('p')].map((text) => text.textContent);
  expect(read()).toEqual(['You had written: Zoo', 'You had written: Bus']);
  expect(byId('working_alone').textContent).toContain('working alone');
  // The first click closes "Zoo". The second must not close "Bus" as well, which the user may not
  // have read yet.
  await userEvent.dblClick(byId('map_news').querySelector('button') ?? byId('map_news'));
  expect(read()).toEqual(['You had written: Bus']);
  // The keys go to the text box although a button was just clicked: "Design" and "er" make
  // "Designer".
  await userEvent.keyboard('er');
  expect((byId('userInput') as HTMLTextAreaElement).value).toBe('Designer');
});

/** The names of the files that are downloaded from now on. */
function watchDownloads(reply: object = { base64: 'bWFw' }): string[] {
  // All calls share this one Response, whose body can be read only once, so a test can have one
  // such answer read.
  vi.spyOn(window, 'fetch').mockResolvedValue(Response.json(reply));
  const names: string[] = [];
  // Nothing is really downloaded. It has to be a function with its own "this", which is the link
  // that was clicked and holds the file's name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download);
  });
  return names;
}

test('"Export To" gives a whole copy of the map, and hides what was said about an earlier one', async () => {
  ui.onBackendEvent('onStepNews', 'Left out of the copy: notes.');
  expect(byId('map_news').textContent).toContain('notes');
  const names = watchDownloads();
  document.title = 'Harvest';
  // The spy only listens, so the progress message still opens and must be closed again at the end.
  const starting = vi.spyOn(ui, 'onProgressStarting');
  await click('icon_hamburger');
  await click('hamb_export');
  await click('exportMap');
  await expect.poll(() => names).toEqual(['Harvest.ovmx']);
  expect(byId('map_news').textContent).toBe('');
  expect(starting).toHaveBeenCalledExactlyOnceWith('export', true);
  await expect.poll(() => overlay('loaderFrame')).toBeNull();
});

test('where a proxy refuses long messages, people hear of that, not of their connection', async () => {
  // The body is not JSON, so the message has to come from status 413, with which HTTP refuses
  // content that is too large.
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('<html>', { status: 413 }));
  await click('icon_hamburger');
  await click('hamb_export');
  await click('exportMap');
  await expect.poll(() => overlay('constraintFrame')?.textContent).toContain('refuses messages of this size');
});

test('a user without an account downloads the native file and stays', async () => {
  ({ core, ui } = openPage({ user: 'anonymous' }));
  const names = watchDownloads();
  // This title counts as unnamed, so the file is called what the core suggests, "Autumn launch".
  document.title = 'Tessaly';
  await click('icon_hamburger');
  await click('hamb_save_and_back');
  await expect.poll(() => names).toEqual(['Autumn launch.ovmx']);
  await lastCall('webSaveMap false');
  ui.onProgressFinishing('saving', false);
  await expect.poll(() => overlay('loaderFrame')).toBeNull();
});

// Each row has the end of the test's name, the service's reply, the number of downloads and the
// text that the message must then contain.
test.each([
  ['once it is there', { base64: 'bWFw' }, 1, /among your downloads/],
  ['not when the service gives no file', {}, 0, ALL_LOST],
])('who loses a map is told of a copy among the downloads, but %s', async (_, reply, files, told) => {
  core.values.unsaved = 'yes';
  const names = watchDownloads(reply);
  const message = document.createElement('div');
  message.innerHTML = `<p>${ALL_LOST}</p>`;
  // rescueMap changes the message that it is given. It starts with ALL_LOST, which must still be
  // there when the reply holds no file.
  await rescueMap(
    new PageActions(createSettings(), { isApple: false, isMobile: false, takesTouches: false }),
    message,
  );
  expect(names).toHaveLength(files);
  expect(message.textContent).toMatch(told);
});
