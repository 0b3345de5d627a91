import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { RealKeys } from '../../interaction/input/testing/realHands.ts';
import { make } from '../dom.ts';
import '../styles/notes.css';
import { toStored } from './noteText.ts';
import { RichText } from './richText.ts';

let editor: RichText;
beforeEach(() => {
  const area = make('textarea');
  area.id = 'editor1';
  document.body.replaceChildren(area);
  editor = new RichText({ area, popups: document.body, storePicture: async () => undefined });
  write('<p>One</p>');
});
afterEach(() => editor.destroy());

function write(html: string): void {
  editor.html = html;
  editor.focusEnd();
}

const text = () => /<body>(.*)<\/body>/.exec(toStored(editor.html))?.[1];
const press = (tool: string) =>
  userEvent.click(document.querySelector(`.jodit-toolbar-button_${tool} button`) as Element);

function paste(html: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/html', html);
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
}

test('undo takes back one thing at a time, ends at the note as it was opened, and all of it comes back', async () => {
  // On a busy machine, typing would take longer than a step may.
  vi.useFakeTimers({ toFake: ['performance'] });
  await userEvent.keyboard(' two three{Control>}{Shift>}{ArrowLeft}{/Shift}x{/Control}');
  vi.useRealTimers();
  const undo = () => userEvent.keyboard('{Control>}z{/Control}');
  const left = [text()];
  for (let step = 0; step < 3; step++) {
    await undo();
    left.push(text());
  }
  expect(left).toEqual(['<p>One two&nbsp;</p>', '<p>One two three</p>', '<p>One</p>', '<p>One</p>']);
  await userEvent.keyboard('{Control>}yy{/Control}');
  expect(text()).toBe('<p>One two&nbsp;</p>');
});

test('undo leaves no half of a word, however long somebody looked for the rest of it', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  await userEvent.keyboard(' and corre');
  // Jodit reports a change a moment later. On a busy machine, the new time would already count for it.
  await expect.poll(() => document.querySelector('.jodit-toolbar-button_undo [disabled]')).toBeNull();
  vi.advanceTimersByTime(9999);
  await userEvent.keyboard('ct it');
  vi.useRealTimers();
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(text()).toBe('<p>One and correct</p>');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(text()).toBe('<p>One</p>');
});

test('what was typed right before Enter replaces a selection is undone as well', async () => {
  await userEvent.keyboard(
    ' two{Control>}{Shift>}{ArrowLeft}{/Shift}{/Control}{Enter}{Control>}zz{/Control}',
  );
  expect(text()).toBe('<p>One</p>');
});

test('a table is a step of its own, between what is typed right before and after it', async () => {
  await userEvent.keyboard(' two');
  await press('table');
  await userEvent.click(document.querySelector('.jodit-form__table-creator-box span') as Element);
  await userEvent.keyboard('x');
  const left = [];
  for (let step = 0; step < 3; step++) {
    await userEvent.keyboard('{Control>}z{/Control}');
    left.push(text()?.replace(/<table.*table>/, '#'));
  }
  expect(left).toEqual(['<p>One two</p>#<p><br></p>', '<p>One two</p>', '<p>One</p>']);
});

test('Enter right after a table was pasted is undone without it', async () => {
  paste(ROW);
  await userEvent.keyboard('{Enter}x{Control>}z{/Control}');
  expect(text()).toBe(`<p>One</p>${ROW}<p><br></p>`);
});

test('a table in struck out words comes back as it was: none of them is around it', async () => {
  write('<ul><li><s>One</s></li></ul>');
  await userEvent.keyboard('{ArrowLeft}');
  await press('table');
  await userEvent.click(document.querySelector('.jodit-form__table-creator-box span') as Element);
  await userEvent.keyboard('{Control>}zy{/Control}');
  expect(text()?.replace(/<table.*table>/, '#')).toBe('<ul><li><s>On</s>#<s>e</s></li></ul>');
});

test('who presses Undo once too often goes on writing', async () => {
  await userEvent.click(document.querySelector('.jodit-toolbar-button_undo') as Element);
  await userEvent.keyboard(' two');
  expect(text()).toBe('<p>One two</p>');
});

test.each([
  ['code', '<pre>One</pre>'],
  ['a table', '<table><tbody><tr><td>1</td></tr></tbody></table>'],
])('undo leaves no empty line in an item that begins with %s', async (_, block) => {
  write(`<ul><li>${block}</li></ul>`);
  await userEvent.keyboard(`${TOP}x{Control>}z{/Control}`);
  expect(text()).toBe(`<ul><li>${block}</li></ul>`);
});

test('a ruler stands at once where it does when the note is opened again', async () => {
  await press('hr');
  const top = () => document.querySelector('hr')?.getBoundingClientRect().top;
  const before = top();
  write(editor.html);
  expect(before).toBe(top());
});

test('undo shows what it changes', async () => {
  write('<p>One</p>'.repeat(99));
  const note = document.querySelector('.jodit-wysiwyg') as HTMLElement;
  note.style.cssText = 'height: 99px; overflow: auto';
  await userEvent.keyboard(' two');
  note.scrollTop = 0;
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(note.scrollTop).toBeGreaterThan(999);
});

test('undo leaves an older note as it was, with pictures that the service would refuse', async () => {
  write(`<p>See <a href="http://a.example">it</a>: ${PICTURE}.</p>`);
  const before = text();
  await userEvent.keyboard('x{Control>}z{/Control}');
  expect(text()).toBe(before);
});

const BACK = '{Shift>}{Tab}{/Shift}';
const TOP = '{Control>}{Home}{/Control}';
const PICTURE = '<img src="data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7">';
const ROW = '<table><tbody><tr><td>1</td><td>2</td></tr></tbody></table>';
const RIGHT_ROW = '<tr><td>x</td><td style="text-align: right;">y</td></tr>';
const RIGHT = `<table><tbody>${RIGHT_ROW}</tbody></table>`;
const LINES = '<table><tbody><tr><td>1</td></tr><tr><td width="60">Long words</td></tr></tbody></table>';

test.each([
  ['a paragraph', '<p>One</p>', '{Tab}x', '<p style="margin-left: 40px;">Onex</p>'],
  ['a paragraph and back', '<p>One</p>', `{Tab}${BACK}x`, '<p>Onex</p>'],
  ['the first item of a list', '<ul><li>One</li></ul>', '{Tab}x', '<ul><li>Onex</li></ul>'],
  ['code', '<pre>One</pre>', '{Tab}x', '<pre>One\tx</pre>'],
  ['code that is selected', '<pre>One</pre>', '{Shift>}{ArrowLeft}{/Shift}{Tab}x', '<pre>Onx</pre>'],
  ['code in a list', '<ul><li><pre>One</pre></li></ul>', '{Backspace}x', '<ul><li><pre>Onx</pre></li></ul>'],
  [
    'an empty item alone in a quotation',
    '<p>One</p><blockquote><ul><li></li></ul></blockquote>',
    '{Backspace}x',
    '<p>One</p><blockquote><p>x</p></blockquote>',
  ],
  [
    'the second of two empty lines in a quotation',
    '<p>One</p><blockquote><p><br></p><p><br><br></p></blockquote>',
    '{Backspace}x',
    '<p>One</p><blockquote><p><br></p><p>x</p></blockquote>',
  ],
  [
    'the first line of code, taken away',
    '<pre>One\ntwo</pre>',
    `${TOP}{Shift>}{End}{/Shift}{Delete}x`,
    '<pre>x<br>two</pre>',
  ],
  [
    'a paragraph that becomes a list',
    '<p>One</p>',
    '{Control>}{Shift>}*{/Shift}{/Control}x',
    '<ul><li>Onex</li></ul>',
  ],
  ['a line that joins a heading', '<h1>One</h1><p>two</p>', `${TOP}{End}{Delete}x`, '<h1>Onextwo</h1>'],
  [
    'a text over the end of a heading',
    '<h1>One</h1><p>two</p>',
    '{ArrowLeft}{Shift>}{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}{/Shift}x',
    '<h1>Onxo</h1>',
  ],
  [
    'a heading that joins code',
    '<h1>One</h1><pre>a<br>b</pre>',
    `${TOP}{End}{Delete}x`,
    '<h1>Onexa</h1><pre>b</pre>',
  ],
  [
    'code that joins a heading',
    '<h1>One</h1><pre>a<br>b</pre>',
    '{ArrowUp}{Home}{Backspace}x',
    '<h1>Onexa</h1><pre>b</pre>',
  ],
  [
    'an inner item that joins the one around it',
    '<ul><li>a<ul><li>b</li></ul></li></ul>',
    '{Home}{Backspace}{Backspace}x',
    '<ul><li>axb</li></ul>',
  ],
  [
    'a new item above an inner list',
    '<ul><li>a<ul><li>b</li></ul></li></ul>',
    `${TOP}{End}{Enter}x`,
    '<ul><li>a</li><li>x<br><ul><li>b</li></ul></li></ul>',
  ],
  [
    'other words above an inner list',
    '<ul><li>a<ul><li>b</li></ul></li></ul>',
    `${TOP}{Shift>}{End}{/Shift}{Delete}x`,
    '<ul><li>x<br><ul><li>b</li></ul></li></ul>',
  ],
  [
    'an inner item that the next outer one joins',
    '<ul><li>a<ul><li>bc</li></ul></li><li>de</li></ul>',
    '{ArrowLeft}{Shift>}{ArrowLeft}{ArrowLeft}{ArrowLeft}{/Shift}{Delete}x',
    '<ul><li>a<ul><li>bxe</li></ul></li></ul>',
  ],
  [
    'a list below a heading that goes',
    '<h1>One</h1><ul><li>a</li></ul>',
    `${TOP}{Shift>}{ArrowDown}{/Shift}{Delete}x`,
    '<ul><li>xa</li></ul>',
  ],
  [
    'the text below a ruler, when it is selected from below',
    '<hr><p>One</p><p>two</p>',
    '{Home}{Shift>}{ArrowUp}{ArrowUp}{/Shift}x',
    '<hr><p>xtwo</p>',
  ],
  [
    'the end of a list above a table',
    `<ul><li>a</li><li>b</li></ul>${ROW}`,
    `${TOP}{ArrowDown}{End}{Delete}x`,
    `<ul><li>a</li><li>bx</li></ul>${ROW}`,
  ],
  [
    'the end of a quotation above a ruler, which goes',
    '<blockquote><p>a</p><p>b</p></blockquote><hr><p>c</p>',
    `${TOP}{ArrowDown}{End}{Delete}x`,
    '<blockquote><p>a</p><p>bx</p></blockquote><p>c</p>',
  ],
  [
    'a line in a table that stands in a list',
    `<ul><li>a</li><li>b${ROW}</li></ul>`,
    `{ArrowLeft}{Enter}x${BACK}y`,
    `<ul><li>a</li><li>b${ROW.replace('1', 'y').replace('2', '2<br>x')}</li></ul>`,
  ],
  ['the way back into what was just typed', '', 'ab{Home}{ArrowRight}x', '<p>axb</p>'],
  ['a text that is cut and pasted', '<p><br></p>', 'One{Control>}axvv{/Control}!', '<p>OneOne!</p>'],
  ['a note that ends with a table', ROW, 'x', `${ROW}<p>x</p>`],
  ['a note that ends with a ruler', '<hr>', 'x', '<hr><p>x</p>'],
  ['a new row, aligned as the one above it', RIGHT, '{Tab}x{Tab}y', RIGHT.replace('</tr>', `$&${RIGHT_ROW}`)],
  [
    'a text over the gap above a table',
    `<ul><li><h1>One</h1>${ROW}</li></ul>`,
    `${TOP}{End}{Shift>}{ArrowRight}{/Shift}x`,
    `<ul><li><h1>Onex</h1>${ROW}</li></ul>`,
  ],
  ['the way out of a table', `<p><br></p>${ROW}`, '{ArrowUp}x', `<p>x</p>${ROW}`],
  [
    'the way out of code',
    '<pre>One<br>two</pre>',
    '{ArrowUp}{ArrowDown}{ArrowDown}x',
    '<pre>One<br>two</pre><p>x</p>',
  ],
  [
    'a blank, when the last word after it is taken away',
    '<p>One two</p>',
    '{Shift>}{ArrowLeft}{ArrowLeft}{ArrowLeft}{/Shift}{Delete}x',
    '<p>One x</p>',
  ],
  ['the lines of a cell', LINES, '{ArrowLeft}{ArrowUp}{Home}x', LINES.replace('L', 'xL')],
  [
    'a selection across cells',
    ROW,
    '{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}{Delete}',
    ROW.replace('2', '<br>'),
  ],
  [
    'redo, which goes on where it was',
    '<p>One two</p>',
    '{ArrowLeft}{Shift>}{ArrowLeft}{/Shift}{Delete}{Control>}zy{/Control}x',
    '<p>One txo</p>',
  ],
  [
    'undo, which leaves no letter of a new word below a ruler',
    '<p>One</p><hr>',
    `${TOP}{Shift>}{End}{/Shift}{Control>}b{End}{/Control}two{Control>}z{/Control}`,
    '<p><strong>One</strong></p><hr>',
  ],
])('keys of a text processor work: %s', async (_, html, keys, after) => {
  write(html);
  await userEvent.keyboard(keys);
  // Jodit puts the first text of a note into a paragraph a moment later.
  await expect.poll(text).toBe(after);
});

// As in Firefox, which has no place for the cursor between a table and the edge of the note.
test.each([
  [
    'the arrow down',
    () => new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }),
    `${ROW}<p><br></p>`,
  ],
  [
    'the arrow up',
    () => new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }),
    `<p><br></p>${ROW}`,
  ],
  [
    'a click below',
    () => new MouseEvent('click', { clientY: innerHeight, bubbles: true }),
    `${ROW}<p><br></p>`,
  ],
])('%s adds a line beside a table where the browser leaves the cursor in a cell', async (_, event, after) => {
  write(ROW);
  const note = document.querySelector('.jodit-wysiwyg') as HTMLElement;
  getSelection()?.collapse(note.querySelector('td'));
  note.dispatchEvent(event());
  await expect.poll(text).toBe(after);
});

test('words typed after a click below a table at the end of a note stand there', async () => {
  const before = `<p>One</p>${ROW}`;
  write(before);
  const note = document.querySelector('.jodit-wysiwyg') as HTMLElement;
  await userEvent.click(note, { position: { x: 20, y: note.clientHeight - 5 } });
  await userEvent.keyboard('x');
  await expect.poll(text).toBe(`${before}<p>x</p>`);
});

test('a long text breaks no words in the column beside it, and a long address wraps', () => {
  const [long, address] = ['Long text '.repeat(99), 'http://a.example/'.repeat(20)];
  write(
    `<table><tbody><tr><td>1735</td><td>${long}</td></tr><tr><td>H4</td><td>${address}</td></tr></tbody></table>`,
  );
  const lines = [...document.querySelectorAll('td')].map((cell) => {
    const words = document.createRange();
    words.selectNodeContents(cell);
    return words.getClientRects().length;
  });
  expect([lines[0], lines[2]]).toEqual([1, 1]);
  expect(lines[3]).toBeGreaterThan(1);
});

test.each([
  ['at the beginning of a note', '', ROW],
  ['at the end of a note', ROW, ''],
  ['between two tables', ROW, ROW],
  ['below a list', '<ul><li>One</li></ul>', ROW],
  ['above a picture', ROW, `<p>${PICTURE}</p>`],
])(
  'an empty line beside a table goes by either key, and undo brings it back: %s',
  async (_, above, below) => {
    const before = `${above}<p><br></p>${below}`;
    for (const key of ['Backspace', 'Delete']) {
      write(before);
      await userEvent.click(document.querySelector('.jodit-wysiwyg > p:has(> br)') as Element);
      await userEvent.keyboard(`{${key}}`);
      expect(text()).toBe(above + below);
      await userEvent.keyboard('{Control>}z{/Control}');
      expect(text()).toBe(before);
    }
  },
);

test.each([
  ['eraser', '<p><strong>One</strong> <span style="color: red;">two</span></p>', '<p>One two</p>'],
  ['ul', '<p>One<br>two</p>', '<ul><li>One</li><li>two</li></ul>'],
])('%s works on all that is selected', async (tool, html, after) => {
  write(html);
  await userEvent.keyboard('{Control>}a{/Control}');
  await press(tool);
  expect(text()).toBe(after);
});

test('text goes from right to left where one writes, also on the next lines, and back', async () => {
  write('<p>One</p><p>two</p>');
  await press('direction');
  await userEvent.keyboard('{Enter}x{Tab}');
  const after = '<p>One</p><p dir="rtl">two</p><p dir="rtl" style="margin-right: 40px;">x</p>';
  expect(text()).toBe(after);
  write(after);
  await press('selectall');
  await press('direction');
  expect(text()).toBe(after.replace('<p>', '<p dir="rtl">'));
  await press('direction');
  expect(text()).toBe(after.replaceAll(' dir="rtl"', ''));
});

test('a list that begins in a text from right to left goes on so, and so does what follows it', async () => {
  write('<p dir="rtl">One</p>');
  await press('ul');
  await userEvent.keyboard('{Enter}{Enter}two');
  const after = '<ul dir="rtl"><li>One</li></ul><p dir="rtl">two</p>';
  expect(text()).toBe(after);
  await press('undo');
  await press('redo');
  expect(text()).toBe(after);
});

/** Backspace as phone keyboards send it, without the name of a key. */
async function deleteSoftly(): Promise<void> {
  const keys = new RealKeys();
  await keys.down('Unidentified', '', { windowsVirtualKeyCode: 229, commands: ['DeleteBackward'] });
  await keys.up('Unidentified');
}

test('the keyboard of a phone joins two lines, and takes a letter right after a tool', async () => {
  write('<h1>One</h1><p>two</p>');
  await userEvent.keyboard('{Home}');
  await deleteSoftly();
  expect(text()).toBe('<h1>Onetwo</h1>');
  await userEvent.keyboard('{End}');
  await press('ul');
  await deleteSoftly();
  expect(text()).toBe('<ul><li>Onetw</li></ul>');
});

test('the keyboard of a phone takes away what is selected, and no sign of an item with it', async () => {
  write('<h1>One</h1><ul><li>a</li></ul>');
  await userEvent.keyboard(`${TOP}{Shift>}{ArrowDown}{/Shift}`);
  await deleteSoftly();
  expect(text()).toBe('<ul><li>a</li></ul>');
});

test.each([
  ['ul', '{End}', '<ul><li>a<ul><li>b</li></ul></li></ul>'],
  ['ol', '{ArrowUp}', '<ul><li>a<ol><li>b</li><li>c</li><li>d</li></ol></li></ul>'],
])('an inner item loses its sign by %s, and has it back with the next press', async (tool, way, html) => {
  write(html);
  await userEvent.keyboard(way);
  await press(tool);
  expect(text()).not.toBe(html);
  await press(tool);
  expect(text()).toBe(html);
});

test.each([
  ['a paragraph', '<p>One</p>', '<p>a</p><p>b</p>', '<p>Ona</p><p>b!e</p>'],
  ['a list', '<ul><li>One</li></ul>', '<p>a</p><p>b</p>', '<ul><li>Ona</li><li>b!e</li></ul>'],
  ['a cell', ROW, ROW, '<table><tbody><tr><td>1</td><td>2<br>1!</td><td>2</td></tr></tbody></table>'],
  [
    'a cell that holds a picture',
    `<table><tbody><tr><td>${PICTURE}</td></tr></tbody></table>`,
    ROW,
    `<table><tbody><tr><td>${PICTURE}<br>1!</td><td>2</td></tr></tbody></table>`,
  ],
  [
    'a cell, with a line below',
    '<table><tbody><tr><td>1</td></tr></tbody></table>',
    `${ROW}<p>a</p>`,
    `<table><tbody><tr><td>1${ROW}<p>a!</p></td></tr></tbody></table>`,
  ],
  ['a text, as a heading', '<p>One</p>', '<h1>a</h1>', '<p>Ona!e</p>'],
  ['a text, as a table', '<p>One</p>', ROW, `<p>On</p>${ROW}<p>!e</p>`],
  ['a text, with a line below', '<p>One</p>', '<p>a</p><hr>', '<p>Ona</p><hr><p>!e</p>'],
  ['an empty note, as a table', '<p><br></p>', ROW, `${ROW}<p>!</p>`],
])('what is pasted becomes a part of %s, and one writes on behind it', async (_, html, pasted, after) => {
  write(html);
  await userEvent.keyboard('{ArrowLeft}');
  paste(pasted);
  await userEvent.keyboard('!');
  expect(text()).toBe(after);
});

test.each([
  ['bold', 1, '$1', '<strong>$1</strong>'],
  ['eraser', 1, '<em>$1</em>', '$1'],
  ['ul', 1, '$1', '<ul><li>$1</li></ul>'],
  ['paragraph h1 italic', 2, '$1', '<h1><em>$1</em></h1>'],
])('%s: all selected cells change, in %d steps of undo', async (tools, steps, before, after) => {
  const rowOf = (cell: string) => `<p>One</p>${ROW.replace(/(\d)/g, cell)}`;
  write(rowOf(before));
  const [first, second] = document.querySelectorAll('td');
  await userEvent.dragAndDrop(first as Element, second as Element);
  for (const tool of tools.split(' ')) await press(tool);
  expect(text()).toBe(rowOf(after));
  for (let step = 0; step < steps; step++) await userEvent.keyboard('{Control>}z{/Control}');
  expect(text()).toBe(rowOf(before));
});

test.each([
  ['in the middle of its movement', 'td:last-child', 'tr'],
  ['beside the table', 'p', '.jodit-wysiwyg'],
])('cells stay selected when the mouse button is released %s', async (_, end, common) => {
  write(`<p>One</p>${ROW}`);
  const [first, second] = document.querySelectorAll('td');
  const send = (target: Element | null | undefined, ...types: string[]) => {
    const { x, y } = (target as Element).getBoundingClientRect();
    for (const type of types) {
      const Kind = type.startsWith('pointer') ? PointerEvent : MouseEvent;
      target?.dispatchEvent(
        new Kind(type, { clientX: x + 5, clientY: y + 5, bubbles: true, cancelable: true }),
      );
    }
  };
  // Not with real events: a test sends them more slowly than a hand does.
  send(first, 'pointerdown', 'mousedown');
  send(second, 'pointermove', 'mousemove');
  send(document.querySelector(end), 'pointerup', 'mouseup');
  send(document.querySelector(common), 'click');
  await new Promise((resolve) => setTimeout(resolve, 50));
  await userEvent.keyboard('{Control>}b{/Control}');
  await userEvent.click(document.querySelector('p') as Element);
  await userEvent.keyboard('{End}!');
  expect(text()).toBe(`<p>One!</p>${ROW.replace(/(\d)/g, '<strong>$1</strong>')}`);
});

test.each([
  ['over several lines', '<h1>One</h1><p>two</p>', '{Control>}a{/Control}', '<p>x</p>'],
  ['after a ruler', '<p>One</p><hr>', '{ArrowRight}', '<p>One</p><hr><p>x</p>'],
])(
  'a letter that is typed %s is inserted by the page, since some browsers lose it',
  async (_, note, keys, after) => {
    write(note);
    await userEvent.keyboard(keys);
    // Without a real key, the browser inserts nothing.
    const letter = { inputType: 'insertText', data: 'x', bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new InputEvent('beforeinput', letter));
    expect(text()).toBe(after);
  },
);

test('what is typed over selected cells goes into the first of them, not to the beginning of the note', async () => {
  write(`<p>One</p>${ROW}`);
  const [first, second] = document.querySelectorAll('td');
  await userEvent.dragAndDrop(first as Element, second as Element);
  await userEvent.keyboard('x');
  expect(text()).toBe(`<p>One</p>${ROW.replace('1', '1x')}`);
});

test('a search keeps the keyboard until Escape, and replaces what it shows', async () => {
  write('<p>red, b<em>lue</em>, Blue, blue</p>');
  await userEvent.keyboard(`{Control>}{Home}f{/Control}green{Tab}sky-blue${BACK}blue{Enter}{Enter}{Tab}`);
  expect([text(), document.querySelector('output')?.value]).toEqual([
    '<p>red, b<em>lue</em>, Blue, blue</p>',
    '3 of 3',
  ]);
  await userEvent.keyboard('{Enter}');
  await userEvent.click(document.querySelector('.jodit-wysiwyg') as Element);
  await userEvent.keyboard('{Escape}');
  expect(text()).toBe('<p>red, b<em>lue</em>, Blue, sky-blue</p>');
  expect([document.activeElement?.ariaLabel, document.querySelector('.find_bar')]).toEqual(['Note', null]);
});

test.each([
  ['Enter is held', 'One', 'Ones', '{Enter>3/}', 'Ones'],
  ['Enter is pressed twice', 'One', 'Two', '{Enter}{Enter}', 'Two'],
  [
    'Enter is pressed for each',
    'One one one one',
    'Ones',
    '{Enter}{Enter}{Enter}{Enter}',
    'Ones Ones Ones Ones',
  ],
])('a word is replaced once when %s', async (_, before, replacement, keys, after) => {
  write(`<p>${before}</p>`);
  await userEvent.keyboard(`{Control>}f{/Control}One{Tab}${replacement}${keys}`);
  expect(text()).toBe(`<p>${after}</p>`);
});

test('words are found and replaced only where they follow each other: in one line or cell, without a picture between', async () => {
  const before = `<ul><li>Call 1</li><li>2 is<ul><li>1</li></ul>2</li></ul>${ROW}<p>1${PICTURE}2</p><pre>1<br>2</pre>`;
  write(`${before}<p><em>1</em> 2</p>`);
  await userEvent.keyboard('{Control>}f{/Control}1 2{Tab}3');
  await userEvent.click(page.getByRole('button', { name: 'All', exact: true }));
  expect(text()).toBe(`${before}<p><em>3</em></p>`);
});

test('Escape leaves the form of a link, and one goes on writing where one was', async () => {
  await userEvent.keyboard('{ArrowLeft}{Control>}k{/Control}');
  await expect.poll(() => document.activeElement?.matches('.jodit-ui-form input')).toBe(true);
  expect(editor.isDialogOpen).toBe(true);
  await userEvent.keyboard('{Escape}!');
  expect([text(), editor.isDialogOpen]).toEqual(['<p>On!e</p>', false]);
});

test('keys that an input method has taken on a Mac change neither the note nor what is open over it', async () => {
  const keys = new RealKeys();
  const take = async (key: string) => {
    await keys.down(key, '', { windowsVirtualKeyCode: 229 });
    await keys.up(key);
  };
  write('<ul><li>One</li><li>two</li></ul>');
  for (const key of ['Tab', 'Enter', 'F6']) await take(key);
  await userEvent.keyboard('!');
  expect(text()).toBe('<ul><li>One</li><li>two!</li></ul>');
  await userEvent.keyboard('{Control>}k{/Control}');
  await expect.poll(() => document.activeElement?.matches('.jodit-ui-form input')).toBe(true);
  await take('Escape');
  expect(editor.isDialogOpen).toBe(true);
});

test.each([
  ['table', '{ArrowRight}{Enter}x', /^<p>One<\/p><table.*<td[^>]*>x<\/td><td/s],
  ['image', `${BACK}{Enter}a.example{Enter}`, /^<p>One<img src="https:\/\/a.example"/],
  ['paragraph', '{ArrowDown}{Enter}x', /^<h1>Onex/],
  ['brush', '{Tab}{Tab}{ArrowRight}{Enter}x', /^<p>One<span style="color: rgb\(67, 67, 67\);">x/],
  ['table', '{Escape}x', /^<p>Onex<\/p>$/],
])('the tool %s and what it opens need no mouse: %s', async (tool, keys, after) => {
  const [button, trigger] = document.querySelectorAll<HTMLElement>(
    `.jodit-toolbar-button_${tool} :is(button, .jodit-toolbar-button__trigger)`,
  );
  (trigger ?? button)?.focus();
  await userEvent.keyboard(`{Enter}${keys}`);
  await expect.poll(text).toMatch(after);
});

test('a press between two squares chooses a size for a new table, too', async () => {
  await press('table');
  const { x, y } = (document.querySelector('[data-index="12"]') as Element).getBoundingClientRect();
  const sizes = [
    [x - 1, y + 5],
    [x + 5, y - 1],
  ].map(([x = 0, y = 0]) => document.elementFromPoint(x, y)?.ariaLabel);
  expect(sizes).toEqual(['2 by 3', '1 by 3']);
});

test('a row that is added leaves what stands beside a merged cell in its columns', async () => {
  const rows = '<tr><td rowspan="2">1</td><td>2</td></tr><tr><td>3</td></tr>';
  write(`<table><tbody>${rows}</tbody></table>`);
  await userEvent.click(document.querySelector('tr:last-child td') as Element);
  await press('addrow');
  await userEvent.click(page.getByText('Insert row above'));
  const [first, second] = rows.replace('"2"', '"3"').split(/(?<=<\/tr>)/);
  expect(text()).toBe(`<table><tbody>${first}<tr><td><br></td></tr>${second}</tbody></table>`);
});

test('who writes on beside an open list writes into the note, and an address goes into its field', async () => {
  await press('paragraph');
  await userEvent.keyboard(' cup');
  await press('image');
  await userEvent.click(document.querySelector('[role="tab"]:last-child') as Element);
  await userEvent.keyboard('a.example');
  expect(text()).toBe('<p>One cup</p>');
  expect(document.querySelector<HTMLInputElement>('[name="url"]')?.value).toBe('a.example');
});

test('a link can be opened as it was typed, and takes the place of others in its words', async () => {
  write('<table><tbody>\n<tr><td>1</td></tr></tbody></table><p>See <a href="http://b.example">this</a></p>');
  await userEvent.keyboard('{Control>}ak{/Control}');
  await expect.poll(() => document.activeElement?.matches('.jodit-ui-form input')).toBe(true);
  await userEvent.keyboard('a.example{Enter}');
  const links = [...document.querySelectorAll('.jodit-wysiwyg a')].map(({ outerHTML }) => outerHTML);
  expect(links).toEqual(['<a href="http://a.example">1</a>', '<a href="http://a.example">See this</a>']);
});

test('a screen reader names the fields of a link', async () => {
  await userEvent.keyboard('{Control>}k{/Control}');
  await userEvent.type(page.getByRole('textbox', { name: 'Text' }), 'Map');
  await userEvent.type(page.getByRole('textbox', { name: 'URL' }), 'a.example{Enter}');
  expect(text()).toContain('<a href="http://a.example">Map</a>');
});

test('one goes on writing behind a link that was made of a selected word', async () => {
  write('<p>See this</p>');
  await userEvent.keyboard('{Control>}{Shift>}{ArrowLeft}{/Shift}k{/Control}');
  await expect.poll(() => document.activeElement?.matches('.jodit-ui-form input')).toBe(true);
  await userEvent.keyboard('a.example{Enter}!');
  expect(text()).toBe('<p>See <a href="http://a.example">this</a>!</p>');
});
