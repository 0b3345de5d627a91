import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';

let { core, ui }: OpenedPage = {} as OpenedPage;
const show = (text: string, selectAll = true) => {
  ui.triggerUserInputMenu(0, 0, 'matrix(1,0,0,1,0,0)', text, selectAll);
  core.calls.length = 0;
};
const area = () => byId('userInput') as HTMLTextAreaElement;

beforeEach(() => {
  ({ core, ui } = openPage());
  core.select({ topics: 1 });
});

test('typing replaces the selected text; Shift+Enter breaks the line, Enter submits the text', async () => {
  show('Design');
  await userEvent.keyboard('One{Shift>}{Enter}{/Shift}Two{Enter}');
  expect(core.calls).toEqual(['submitText One\nTwo']);
  expect(isOpen('userInputHolder')).toBe(false);
});

test('a text goes on at its end after the search of the browser, which takes the focus away', async () => {
  show('Design', false);
  area().blur();
  await userEvent.keyboard(' now{Enter}');
  expect(core.calls).toEqual(['submitText Design now']);
});

test.each([
  ['the button', () => byId('new_line').click()],
  ['Shift+Enter', () => userEvent.keyboard('{Shift>}{Enter}{/Shift}')],
])('%s adds a line to a text that is all selected', async (_, breakLine) => {
  show('Design');
  await breakLine();
  await userEvent.keyboard('Two');
  expect(area().value).toBe('Design\nTwo');
});

test('Ctrl+Insert is left to the browser, which copies, and leaves the box open', () => {
  show('Design');
  // Not by real keys: tests in other pages use the clipboard at the same time.
  const key = { key: 'Insert', code: 'Insert', ctrlKey: true, bubbles: true, cancelable: true };
  expect(area().dispatchEvent(new KeyboardEvent('keydown', key))).toBe(true);
  expect(core.calls).toEqual([]);
});

test.each([
  ['{Insert}', 'addTopic'],
  ['{Tab}', 'addTopic'],
  ['{Shift>}{Tab}{/Shift}', 'addCallout'],
])(
  'a text that was begun by a letter goes on after it; %s submits it and does the same as on the map',
  async (key, call) => {
    show('d', false);
    await userEvent.keyboard(`ay${key}`);
    expect(core.calls).toEqual(['submitText day', call]);
  },
);

test.each([
  ['typing goes on behind a cell that was pasted from a spreadsheet', '12.50\r\n', '12.50'],
  ['two lines of a slide stay apart when they are pasted', 'once\vor', 'once\nor'],
])('%s', async (_, copied, pasted) => {
  show('Fee: ', false);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', copied);
  area().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await userEvent.keyboard(' a month{Enter}');
  expect(core.calls).toEqual([`submitText Fee: ${pasted} a month`]);
});

test('the open box shows what somebody else writes, unless that would change or hide what the user does', async () => {
  show('Design');
  expect(ui.takeText('Design', 'Design 2')).toBe(false);
  show('Design', false);
  expect(ui.takeText('Design', 'Design and plan')).toBe(true);
  await userEvent.keyboard(' by May');
  expect(ui.takeText('Design and plan', 'Plan')).toBe(false);
  expect(area().value).toBe('Design and plan by May');
  show('Buy the bike', false);
  await userEvent.keyboard('{Home}{ArrowRight}{ArrowRight}{ArrowRight}');
  ui.takeText('Buy the bike', 'Buy the red bike');
  await userEvent.keyboard('!');
  expect(area().value).toBe('Buy! the red bike');
});

test('Escape keeps the old text', async () => {
  show('Design');
  await userEvent.keyboard('Oops{Escape}');
  // The interaction on the map ends first, so the core ignores the text that follows.
  expect(core.calls).toEqual(['machinaQuit', 'submitText Oops']);
});

test('undo leaves no half of a word, whatever goes from the page meanwhile', async () => {
  show('Design', false);
  await userEvent.keyboard(' by th');
  for (const letters of ['ur', 'sday']) {
    // When an element is removed, browsers begin another undo step.
    document.body.appendChild(document.createElement('p')).remove();
    await userEvent.keyboard(letters);
  }
  const texts = [];
  for (const key of 'zzyy') {
    await userEvent.keyboard(`{Control>}${key}{/Control}`);
    texts.push(area().value);
  }
  expect(texts).toEqual(['Design', 'Design', 'Design by thursday', 'Design by thursday']);
});

test('a press of the wheel on a tool pastes nothing into the text', async () => {
  show('Design');
  await userEvent.keyboard('Old{Shift>}{Home}{/Shift}Plan');
  await userEvent.click(byId('icon_font'), { button: 'middle' });
  await userEvent.keyboard('s');
  expect(area().value).toBe('Plans');
});

test('a key that is held since before, or belongs to an input method, closes nothing', async () => {
  show('Design');
  const send = (type: string, init: KeyboardEventInit) =>
    area().dispatchEvent(new KeyboardEvent(type, { bubbles: true, cancelable: true, ...init }));
  send('keydown', { key: 'Insert', repeat: true });
  send('keydown', { key: 'Enter', keyCode: 229, isComposing: true });
  // Safari sends the key that ends a word only after the composition has ended.
  send('keydown', { key: 'Enter', keyCode: 229 });
  send('keyup', { key: 'Enter' });
  // On a Mac the key that cancels a word arrives as "Escape".
  send('keydown', { key: 'Escape', keyCode: 229, isComposing: true });
  expect(document.activeElement).toBe(area());
  expect(core.calls).toEqual([]);
  expect(isOpen('userInputHolder')).toBe(true);
});

test('Ctrl+S in a word that an input method is composing does not save the web page', () => {
  show('Design');
  const key = { key: 's', code: 'KeyS', ctrlKey: true, isComposing: true, bubbles: true, cancelable: true };
  expect(area().dispatchEvent(new KeyboardEvent('keydown', key))).toBe(false);
  expect(core.calls).toEqual([]);
});

test.each([
  ['Ctrl+Shift+R does not reload the page', {}, false],
  ["Ctrl+Shift+A does not open the browser's search for tabs", { key: 'A', code: 'KeyA' }, false],
  ['Ctrl+Plus does not enlarge the page', { key: '+', code: 'BracketRight' }, false],
  ['Ctrl+Shift+Z is left to the text', { key: 'Z', code: 'KeyZ' }, true],
  ['AltGr, which some systems report as Ctrl, gives a letter', { modifierAltGraph: true }, true],
])('while a text is typed, %s', (_, more, isLeftToText) => {
  show('Design');
  const key = { key: 'R', code: 'KeyR', ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true };
  expect(area().dispatchEvent(new KeyboardEvent('keydown', { ...key, ...more }))).toBe(isLeftToText);
  expect(core.calls).toEqual([]);
});

test('what an input method has begun in the closed box is the new text', async () => {
  area().dispatchEvent(new CompositionEvent('compositionstart'));
  area().value = 'に';
  show('Design');
  expect(area().value).toBe('に');
  area().dispatchEvent(new CompositionEvent('compositionend'));
  await userEvent.keyboard('{Enter}');
  expect(core.calls).toEqual(['submitText に']);
});

test('with Ctrl, the wheel does not enlarge the page over the box', () => {
  show('Design');
  const turn = new WheelEvent('wheel', { ctrlKey: true, bubbles: true, cancelable: true });
  area().dispatchEvent(turn);
  expect(turn.defaultPrevented).toBe(true);
});

test('on a phone the keyboard of the screen goes with the box', async () => {
  ({ core, ui } = openPage({ device: { isMobile: true } }));
  show('Design');
  expect(document.activeElement).toBe(area());
  ui.touchDown(true);
  expect(document.activeElement).not.toBe(area());
});

test('at the right edge of the window, the box has the room on its left as well', async () => {
  ui.triggerUserInputMenu(innerWidth, 200, 'matrix(1,0,0,1,0,0)', 'C');
  const { offsetHeight } = area();
  await userEvent.keyboard('Camping by the');
  expect(area().offsetHeight).toBe(offsetHeight);
});

test('every other way of closing the box submits the text first, and only once', async () => {
  // Loads the panels, which come late on a busy machine: the first press of a tool would then count twice below.
  await click('icon_font');
  for (const [leave, then] of [
    [() => click('undo'), ['undo']],
    [() => click('zoom_plus'), ['viewZoom 1']],
    [() => click('icon_font'), ['machinaQuit']],
    [() => ui.touchDown(false), []],
    [() => core.select({}), []],
  ] as const) {
    core.select({ topics: 1 });
    show('Design');
    await leave();
    expect(core.calls).toEqual(['submitText Design', ...then]);
  }
});

test('a resize leaves the box open', () => {
  show('Design');
  ui.closeAllPanelsColorpickers(false);
  expect(isOpen('userInputHolder')).toBe(true);
});

/** Types, and waits for the two suggestions. `atFirst` is called when they appear. Returns how often the service was asked. */
async function typeAndWait(keys: string, atFirst = () => {}): Promise<number> {
  const fetching = vi.spyOn(window, 'fetch').mockResolvedValue(Response.json(['design system', 'designer']));
  // On a busy machine, the pause between two letters could be long enough for a request.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  await userEvent.keyboard(keys);
  vi.runAllTimers();
  await expect.poll(() => document.querySelectorAll('.ui-menu-item')).toHaveLength(2);
  atFirst();
  vi.runAllTimers();
  vi.useRealTimers();
  const { length } = fetching.mock.calls;
  fetching.mockRestore();
  return length;
}

test('what is typed on the map, in the closed box, asks for no suggestions', () => {
  const fetching = vi.spyOn(window, 'fetch').mockResolvedValue(Response.json([]));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  area().value = 'des';
  area().dispatchEvent(new InputEvent('input', { bubbles: true }));
  vi.runAllTimers();
  vi.useRealTimers();
  expect(fetching).not.toHaveBeenCalled();
  fetching.mockRestore();
});

test('suggestions are offered and taken by keyboard, without closing the box', async () => {
  show('');
  expect(await typeAndWait('des')).toBe(1);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  expect(area().value).toBe('designer');
  expect(core.calls).toEqual([]);
  await userEvent.keyboard('{Enter}');
  expect(core.calls).toEqual(['submitText designer']);
});

test('a press where suggestions have only just appeared is meant for what they cover', async () => {
  show('');
  const pressed = () => {
    const { x = 0, y = 0 } = document.querySelector('.ui-menu-item')?.getBoundingClientRect() ?? {};
    return document.elementFromPoint(x + 5, y + 5)?.closest('.ui-menu-item')?.textContent;
  };
  await typeAndWait('des', () => expect(pressed()).toBeUndefined());
  expect(pressed()).toBe('design system');
  // It was there already before this letter.
  await typeAndWait('i', () => expect(pressed()).toBe('design system'));
});

test.each([
  ['broken by hand', 'des{Shift>}{Enter}{/Shift}ign', 'des\nign'],
  [
    'broken by the box',
    'a design for the new garden behind the house',
    'a design for the new garden behind the house',
  ],
])(
  'in a text of several lines, arrows go from line to line, not to suggestions: %s',
  async (_, keys, text) => {
    show('');
    await typeAndWait(keys);
    await userEvent.keyboard('{ArrowUp}{ArrowDown}{Enter}');
    expect(core.calls).toEqual([`submitText ${text}`]);
  },
);

test('a page of a host opens the box by its object, and learns where the cursor stands', async () => {
  ui.inputMenuWorker?.show(0, 0, '', 'Design');
  await userEvent.keyboard('{Home}{ArrowRight}{ArrowRight}');
  expect(ui.inputMenuWorker?.getCaret(area())).toBe(2);
  // Other fields than those for text have no cursor.
  expect(ui.inputMenuWorker?.getCaret({ selectionStart: null })).toBe(0);
});
