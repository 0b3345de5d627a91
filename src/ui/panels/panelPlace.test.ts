import { expect, test } from 'vitest';
import { placeBeside } from './panelPlace.ts';

const rail = { left: 12, top: 12, width: 52, height: 500 };
const tool = (top: number) => ({ left: 16, top, width: 44, height: 44 });
const window = { width: 1000, height: 700 };

test('a list opens clear of the menu that it belongs to', () => {
  const menu = { left: 70, top: 16, width: 214, height: 220 };
  const row = { left: 78, top: 98, width: 198, height: 43 };
  const place = placeBeside(menu, row, { width: 190, height: 184 }, { width: 360, height: 740 }, menu);
  expect(place).toEqual({ left: 162, top: 244 });
});

test.each([
  ['level with its opener', tool(100), { width: 250, height: 300 }, window, { left: 72, top: 100 }],
  [
    'up to a common bottom in a low window',
    tool(500),
    { width: 250, height: 300 },
    window,
    { left: 72, top: 244 },
  ],
  ['never above the window', tool(300), { width: 250, height: 680 }, window, { left: 72, top: 12 }],
  [
    'below the opener without room beside it',
    tool(100),
    { width: 330, height: 300 },
    { width: 360, height: 640 },
    { left: 22, top: 152 },
  ],
  [
    'else above it',
    tool(400),
    { width: 330, height: 300 },
    { width: 360, height: 640 },
    { left: 22, top: 92 },
  ],
])('a panel opens %s', (_, opener, panel, view, place) => {
  expect(placeBeside(rail, opener, panel, view)).toEqual(place);
});
