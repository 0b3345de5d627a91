import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';
import { toStored } from './noteText.ts';
// Imported here, so that the test server has it ready when a panel asks for it.
import './richText.ts';

const NOTE = '<html><body><p>One</p></body></html>';

let { core, ui }: OpenedPage = {} as OpenedPage;
beforeEach(() => {
  ({ core, ui } = openPage());
  core.values.notes = NOTE;
  core.select({ topics: 1 });
});

const text = () => document.querySelector<HTMLElement>('.jodit-wysiwyg');

async function openNote(): Promise<void> {
  await click('icon_notes');
  await expect.poll(() => text()).not.toBeNull();
  core.calls.length = 0;
}

/** Types while no time passes. On a busy machine, it may take so long that the note would be stored meanwhile. */
async function typeAtOnce(keys: string): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await userEvent.keyboard(keys);
  vi.useRealTimers();
}

test('a note is written once, when its panel closes, for the topic that it was opened for', async () => {
  await openNote();
  await typeAtOnce(' two{Enter}three');
  expect(core.calls).toEqual([]);
  ui.touchDown(false);
  const written = '<html><body><p>One two</p><p>three</p></body></html>';
  expect(core.calls).toEqual([`submitNotes ${written} topic`, 'leaveBlockedState']);
});

test('a note with thousands of elements that show nothing can be written on at once', async () => {
  core.values.notes = `<p>${'<b> </b>'.repeat(3000)}One</p>`;
  await openNote();
  await userEvent.keyboard(' two');
  expect(text()?.textContent?.trim()).toBe('One two');
});

test('a note that takes long is written on the way, and stays open', async () => {
  await openNote();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await userEvent.keyboard(' two');
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  expect(core.calls).toEqual(['submitNotes <html><body><p>One two</p></body></html> topic']);
  expect(isOpen('notes_panel')).toBe(true);
});

test('what an extension writes into a note that nobody has touched is kept', async () => {
  await openNote();
  document.execCommand('insertText', false, ' two');
  await click('notes_close');
  expect(core.calls[0]).toBe('submitNotes <html><body><p>One two</p></body></html> topic');
});

test('browsers translate a note only for those who cannot write in it', async () => {
  await openNote();
  expect(text()?.translate).toBe(false);
  expect(document.querySelector<HTMLElement>('.jodit-toolbar__box')?.translate).toBe(true);
  ({ core, ui } = openPage({ settings: { pageMode: 1 } }));
  core.values.notes = NOTE;
  core.select({ topics: 1 });
  ui.triggerStartNotes();
  await expect.poll(() => document.querySelector<HTMLElement>('.note_text')?.translate).toBe(true);
});

test('a save leaves the cursor in the note where it is', async () => {
  await openNote();
  await userEvent.keyboard(' two');
  ui.onProgressStarting('saving', false);
  ui.onProgressFinishing('saving', false);
  await userEvent.keyboard(' three');
  expect(text()?.textContent?.trim()).toBe('One two three');
});

test('reading a note writes nothing, also when the panel closes before the editor is there', async () => {
  await openNote();
  await userEvent.click(text() as Element);
  await click('notes_close');
  // Both at once: by the next event, the editor would be there.
  byId('icon_notes').click();
  expect(isOpen('notes_panel')).toBe(true);
  ui.touchDown(false);
  // The panel has asked for the editor before, so it gets it before.
  await import('./richText.ts');
  expect(text()).toBeNull();
  expect(core.calls.filter((call) => !/machinaQuit/.test(call))).toEqual([
    'leaveBlockedState',
    'enterBlockedState',
    'leaveBlockedState',
  ]);
});

test('undo in the field of a search takes back nothing in the note', async () => {
  await openNote();
  await userEvent.keyboard(' two{Control>}f{/Control}One{Control>}zzzz{/Control}');
  expect(document.activeElement?.ariaLabel).toBe('Find');
  expect(toStored(text()?.innerHTML ?? '')).toBe('<html><body><p>One two</p></body></html>');
});

test('a press beside the form of a link closes the form, and only the next one the note', async () => {
  await openNote();
  await userEvent.click(document.querySelector('.jodit-toolbar-button_link button') as Element);
  const form = () => document.querySelector('.jodit-popup .jodit-ui-form');
  await expect.poll(form).not.toBeNull();
  const press = () => {
    ui.touchDown(false);
    window.dispatchEvent(new MouseEvent('mousedown'));
  };
  press();
  expect([form(), isOpen('notes_panel')]).toEqual([null, true]);
  press();
  expect(isOpen('notes_panel')).toBe(false);
});

test('whoever uploads a broken picture into a note is told that it stays without it', async () => {
  await openNote();
  await userEvent.click(document.querySelector('.jodit-toolbar-button_image button') as Element);
  const upload = document.querySelector('.jodit-popup input[type="file"]') as HTMLInputElement;
  vi.spyOn(console, 'error').mockReturnValueOnce();
  await userEvent.upload(upload, new File(['no picture'], 'broken.png', { type: 'image/png' }));
  await expect.poll(() => document.body.textContent).toContain('the picture could not be stored');
});

test('the lines of a plain text stay together', async () => {
  core.values.notes = '<html><body>One<br><br>two <b>three</b></body></html>';
  await openNote();
  await expect.poll(() => text()?.innerHTML).toBe('<p>One<br><br>two <b>three</b></p>');
});

test('Tab leads to the next cell of a table, not out of the note', async () => {
  core.values.notes =
    '<html><body><table><tbody><tr><td>Week</td><td>x</td></tr></tbody></table></body></html>';
  await openNote();
  await userEvent.click(document.querySelector('.jodit-wysiwyg td') as Element);
  await userEvent.keyboard('{Tab}Cost');
  expect([...document.querySelectorAll('.jodit-wysiwyg td')].map((cell) => cell.textContent)).toEqual([
    'Week',
    'Cost',
  ]);
});

test('the tools for undo and redo take back and bring back what was written last in an open note, and not the map', async () => {
  await openNote();
  const look = () => [
    text()?.textContent?.trim(),
    ...['undo', 'redo'].map((tool) => byId(tool).ariaDisabled === 'false'),
  ];
  ui.onBackendEvent('onChangedHistory', { canUndo: true, canRedo: false });
  expect(look()).toEqual(['One', false, false]);
  // The focus would open a phone's keyboard.
  text()?.blur();
  byId('undo').click();
  expect(document.activeElement).toBe(document.body);
  text()?.focus();
  await userEvent.keyboard(' two');
  await expect.poll(look).toEqual(['One two', true, false]);
  await userEvent.keyboard('{ArrowLeft}{ArrowRight} three');
  await click('undo');
  expect(look()).toEqual(['One two', true, true]);
  await click('redo');
  await click('undo');
  await userEvent.keyboard('!');
  await expect.poll(look).toEqual(['One two!', true, false]);
  expect(core.calls).not.toContain('undo');
  await click('notes_close');
  // On a busy machine, the note was also stored before.
  expect(core.calls).toContain('submitNotes <html><body><p>One two!</p></body></html> topic');
  expect(look().slice(1)).toEqual([true, false]);
  await click('undo');
  expect(core.calls.at(-1)).toBe('undo');
});

test("what others write into an open note is kept beside one's own words, and moves nothing there", async () => {
  await openNote();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await userEvent.keyboard(' tw');
  core.values.notes = '<html><body><p>Theirs</p></body></html>';
  ui.onBackendEvent('doRefresh', null);
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  const both = (mine: string) => `submitNotes <html><body><p>${mine}</p><p>Theirs</p></body></html> topic`;
  expect(core.calls).toEqual([both('One tw')]);
  await userEvent.keyboard('o');
  expect(text()?.textContent?.trim()).toBe('One two');
  core.values.notes = '<html><body><p>One tw</p><p>Theirs</p></body></html>';
  ui.onBackendEvent('doRefresh', null);
  // The message stays, although this key would close it, too.
  await userEvent.keyboard('{Escape}');
  expect(core.calls[1]).toBe(both('One two'));
  expect(document.querySelector('dialog')?.textContent).toContain('what both of you wrote');
});

test('whoever has put the cursor somewhere in a note goes on there, whatever others write meanwhile', async () => {
  core.values.notes = '<p>One</p><p>Two</p><p>Three</p>';
  await openNote();
  const receive = (note: string) => {
    core.values.notes = note;
    ui.onBackendEvent('doRefresh', null);
  };
  await userEvent.keyboard('{ArrowUp}{Home}');
  receive('<p>Zero</p><p>One</p><p>Two</p><p>Three</p>');
  receive('<p>Zero</p><p>One</p><p>Two</p><p>Three and four</p>');
  await userEvent.keyboard('and ');
  const lines = [...(text()?.children ?? [])].map((line) => line.textContent);
  expect(lines).toEqual(['Zero', 'One', 'and Two', 'Three and four']);
});

test('what others have taken out of an open note stays away, and nobody needs to be told', async () => {
  core.values.notes = '<html><body><p>Old</p><p>Plan</p><p>One</p></body></html>';
  await openNote();
  await typeAtOnce(' two');
  core.values.notes = '<html><body><p>Plan B</p><p>One</p></body></html>';
  ui.onBackendEvent('doRefresh', null);
  ui.touchDown(false);
  expect(core.calls[0]).toBe('submitNotes <html><body><p>Plan B</p><p>One two</p></body></html> topic');
  expect(document.querySelector('dialog')).toBeNull();
});

test('a map that is only read shows its notes without anything that can act', async () => {
  ({ core, ui } = openPage({ settings: { pageMode: 1 } }));
  core.values.notes = '<p>Read<img src="x:" onerror="hit()"></p>';
  core.select({ topics: 1 });
  ui.triggerStartNotes();
  await expect.poll(() => byId('notes_holder').textContent).toBe('Read');
  expect(byId('notes_holder').offsetHeight).toBeGreaterThan(20);
  expect(byId('notes_holder').innerHTML).not.toContain('hit');
  expect(text()).toBeNull();
});

test('an exported page shows links for pictures of other websites, and stores the pictures, without anything that can act', async () => {
  ({ core } = openPage({ settings: { standsAlone: true } }));
  const picture = '<img src="https://a.example/b.png" alt=""';
  const linked =
    '<a href="https://b.example/" target="_blank" rel="noopener noreferrer"><img src="https://c.example/"></a>';
  const hostile = `<a data-picture='${picture} onerror="hit()">'>Picture</a>`;
  core.values.notes = `<p>${picture.replace('""', '" "')}> ${linked} ${hostile} One</p>`;
  core.select({ topics: 1 });
  await openNote();
  expect([text()?.textContent, text()?.querySelector('img')]).toEqual(['Picture Picture Picture One', null]);
  await typeAtOnce(' two');
  await click('notes_close');
  const stored = `<p>${picture}> ${linked} ${picture}> One two</p>`;
  expect(core.calls[0]).toBe(`submitNotes <html><body>${stored}</body></html> topic`);
});

test.each([
  ['<p>a</p>\r\n<p>b\nc</p>', '<p>a</p><p>b c</p>'],
  ['<b>a</b>\n<i>b</i>', '<b>a</b> <i>b</i>'],
  ['<pre>a\n  b</pre>', '<pre>a<br>  b</pre>'],
  ['<p>a<br></p><p>b<br><br></p>', '<p>a</p><p>b<br><br></p>'],
  ['<a href="a.example:80">a</a>', '<a href="http://a.example:80">a</a>'],
  ['<a href="a@b.example">a</a>', '<a href="mailto:a@b.example">a</a>'],
])('%j is stored on one line', (html, stored) => {
  expect(toStored(html)).toBe(`<html><body>${stored}</body></html>`);
});

test('a picture whose address a browser has completed, as it was dragged, keeps none of the service that runs', () => {
  const picture = '<img src="/Editor/DownloadImage?imageid=1">';
  const dragged = picture.replace('/', `${location.origin}/`);
  expect(toStored(dragged)).toBe(`<html><body>${picture}</body></html>`);
});

test.each(['', '<p><br></p>', '<p>&nbsp;</p>'])('%j is no note', (html) => {
  expect(toStored(html)).toBe('');
});
