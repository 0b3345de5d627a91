import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';

const [A, B] = ['https://a.example\tAbout', 'http://b.example'];

let { core, ui }: OpenedPage = {} as OpenedPage;
beforeEach(async () => {
  ({ core, ui } = openPage());
  core.values.links = `${A};${B};`;
  core.select({ topics: 2 });
  await click('icon_link');
  core.calls.length = 0;
});

const fields = () => [...byId('links_container').querySelectorAll('input')];
const shown = () => fields().map(({ value }) => value);
const press = (row: number, button: string) =>
  userEvent.click(byId('links_container').querySelectorAll(`[aria-label="${button}"]`)[row] as Element);

test('a link is added by typing it, for all topics that the panel was opened for', async () => {
  expect(shown()).toEqual(['a.example', 'b.example', '']);
  await userEvent.keyboard('c.example{Enter}');
  expect(core.calls).toEqual([`changeLinks ${A};${B};http://c.example; topic0,topic1`]);
  expect(shown()).toEqual(['a.example', 'b.example', 'c.example', '']);
  expect(document.activeElement).toBe(fields()[3]);
});

test('the field is as wide as the panel until there is a link, which has its buttons beside it', () => {
  const isWhole = () => fields()[0]?.offsetWidth === byId('links_container').offsetWidth;
  expect(isWhole()).toBe(false);
  core.values.links = '';
  ui.onBackendEvent('onChangedHistory', { canUndo: false, canRedo: false });
  expect(isWhole()).toBe(true);
});

test('several addresses that are typed into one field become a link each, and one goes on below them', async () => {
  await userEvent.keyboard('c.example, d@e.example b.example;{Enter}f.example');
  await userEvent.fill(fields()[0] as Element, 'g.example h.example');
  // Removes b.example, which was the second row when the button was pressed: h.example comes in above it.
  await press(1, 'Remove');
  const written = [
    ...['https://g.example\tAbout', 'http://h.example'],
    ...['http://c.example', 'mailto:d@e.example', 'http://f.example'],
  ];
  expect(core.values.links).toBe(written.map((link) => `${link};`).join(''));
});

test('undo and redo in a field leave the links as they are that were written before', async () => {
  await userEvent.keyboard('https://c.example{Enter}d.example{Control>}zzzyyy{/Control}');
  expect(shown()).toEqual(['a.example', 'b.example', 'c.example', 'd.example']);
});

test('undo goes to the map from a field in which nothing was typed yet, as after a link was removed', async () => {
  ui.onBackendEvent('onChangedHistory', { canUndo: true, canRedo: false });
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(core.calls.splice(0)).toEqual(['undo']);
  await userEvent.keyboard('c{Control>}z{/Control}');
  expect(core.calls).toEqual([]);
});

test('a press on a button counts together with what was just typed in a field', async () => {
  await userEvent.fill(fields()[0] as Element, 'z.example');
  await press(1, 'Remove');
  expect(core.calls).toEqual(['changeLinks https://z.example\tAbout; topic0,topic1']);
  core.values.links = `${A};${B};`;
  ui.onBackendEvent('onChangedHistory', { canUndo: false, canRedo: true });
  await press(1, 'Move up');
  expect(core.values.links).toBe(`${B};${A};`);
});

test('an address that is there already is refused, and the former one comes back', async () => {
  await userEvent.fill(fields()[1] as Element, 'a.example');
  await userEvent.tab();
  expect(shown()).toEqual(['a.example', 'b.example', '']);
  expect(byId('link_err_msg').textContent).toBe('This url link already exist');
  expect(core.calls).toEqual([]);
});

test.each([
  { others: 'add one', list: `${A};${B};https://n.example;`, rows: 'a.example b.example n.example half' },
  { others: 'remove one', list: `${B};`, rows: 'b.example half' },
  { others: 'add one', list: `https://n.example;${A};${B};`, rows: 'n.example a.example half ', typedIn: 1 },
  { others: 'remove the same one', list: `${A};`, rows: 'a.example half', typedIn: 1 },
])(
  'a half-typed link stays in its field while others $others: $rows',
  async ({ list, rows, typedIn = 2 }) => {
    const field = fields()[typedIn] as HTMLInputElement;
    await userEvent.fill(field, 'half');
    core.values.links = list;
    ui.onBackendEvent('doRefresh', null);
    expect(shown().join(' ')).toBe(rows);
    expect([document.activeElement, field.value]).toEqual([field, 'half']);
  },
);

test('what others add before the next picture is not written over', async () => {
  await userEvent.keyboard('c.example');
  core.values.links = `${A};${B};https://n.example;`;
  await userEvent.keyboard('{Enter}');
  expect(core.values.links).toBe(`${A};${B};https://n.example;http://c.example;`);
});

test('what stands in a field is written when the panel closes, and the map is free again', async () => {
  await userEvent.keyboard('c.example');
  ui.touchDown(true);
  expect(isOpen('link_panel')).toBe(false);
  expect(core.calls).toEqual([`changeLinks ${A};${B};http://c.example; topic0,topic1`, 'leaveBlockedState']);
});

test.each([
  ['below the others', 2, `${A};${B};http://c.example;https://d.example/?x%3by;`],
  ['in the place of one that is selected', 0, `http://c.example;https://d.example/?x%3by;${B};`],
])('several addresses that are pasted at once become a link each, %s', (_, row, written) => {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'c.example\nhttp://b.example\nhttps://d.example/?x;y\n');
  fields()[row]?.select();
  fields()[row]?.dispatchEvent(
    new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
  );
  expect(core.calls).toEqual([`changeLinks ${written} topic0,topic1`]);
});

test('readers get a list of the links that they can open, and change none', async () => {
  ({ core, ui } = openPage({ settings: { pageMode: 1 } }));
  core.values.links = `file:///notes.txt;${A};${B};`;
  core.select({ topics: 1 });
  ui.onBackendEvent('doStartLinks', null);
  await expect.poll(() => isOpen('link_panel')).toBe(true);
  const links = [...byId('links_container').querySelectorAll('a')];
  expect(links.map(({ text, href }) => [text, href])).toEqual([
    ['About', 'https://a.example/'],
    ['b.example', 'http://b.example/'],
  ]);
  expect(fields()).toEqual([]);
});
