import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Point } from '../src/foundation/geometry/point.ts';
import type { MapRecord } from '../src/model/records/mapDocument.ts';
import { call, topicTexts, waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

const OUTLINE = `Trip
	Pack
		Shoes
		Tent
			Pegs
			A hammer that is not too heavy
		Maps
	Travel
		Train
		Bus
			Times
			Tickets for all of us
	Food
		Bread
		Cheese
			Old
			Young
	People
		Ana, who has been there before
		Milan
		Two more
	Money
		Fixed
		Reserve
			Cash
	Risks
		Rain
		Snow
			Deep
			None at all`;
const TOPICS = OUTLINE.split('\n').map((line) => ({ depth: line.lastIndexOf('\t') + 1, text: line.trim() }));

const saved = (page: Page) => call<MapRecord>(page, 'coreSaveMapJSON');

async function topic(page: Page, text: string) {
  const found = (await saved(page)).topics.find((each) => each.text === text);
  if (!found) throw new Error(`The map has no topic "${text}"`);
  return found;
}

/** A place on the topic, after the view has returned to where it began. */
async function placeOf(page: Page, text: string): Promise<Point> {
  await call(page, 'viewCenter');
  await call(page, 'render');
  const { width, height } = page.viewportSize() ?? { width: 0, height: 0 };
  return Point.parse((await topic(page, text)).posReal ?? '').plus(
    new Point(width / 2 + 12, height / 2 + 10),
  );
}

async function click(page: Page, text: string): Promise<void> {
  const { x, y } = await placeOf(page, text);
  await page.mouse.click(x, y);
}

const press = (page: Page, name: string, role: 'button' | 'radio' = 'button') =>
  page.getByRole(role, { name, exact: true }).click();

test('a new user builds a map of thirty topics, dresses it up, takes half of it back, and finds it again', async () => {
  const { page } = product;
  const { keyboard } = page;
  await page.goto('/');
  await page.getByLabel('Name of the new map').fill('Trip');
  await press(page, 'New map');
  await waitUntilReady(page);
  const last: string[] = [];
  for (const { depth, text } of TOPICS) {
    const sibling = last[depth];
    if (sibling && last.length > depth + 1) await click(page, sibling);
    if (depth > 0) await keyboard.press(sibling ? 'Enter' : 'Tab');
    await keyboard.type(text);
    await keyboard.press('Enter');
    last.splice(depth, last.length, text);
  }
  const outline = await call<string>(page, 'coreExport', 'txt', 0, 0);
  expect(outline.trim().replaceAll('\r', '')).toBe(OUTLINE);

  await click(page, 'Food');
  await press(page, 'Topic style');
  await press(page, 'Hexagon', 'radio');
  await press(page, 'Fill Color');
  await page.getByRole('button', { name: '#ffe599' }).click();
  await page.locator('#topic_ln_width').click();
  await press(page, '6.00', 'radio');
  await press(page, 'Tie style');
  await press(page, 'Elbow', 'radio');
  await press(page, 'Text format');
  await page.getByLabel('Size').selectOption('24');
  await press(page, 'Italic');
  const food = { shape: 6, fillColor: '0xffe599ff', lineWidth: 6, tieShape: 1 };
  expect(await topic(page, 'Food')).toMatchObject({ ...food, font: { size: 24, italic: true } });

  const end = await placeOf(page, 'Risks');
  await press(page, 'Insert');
  await press(page, 'Relationship (Ctrl+Shift+R)');
  // The menu would cover topics that may be the other end.
  expect(await page.locator('#topic_panel').isVisible()).toBe(false);
  await page.mouse.click(end.x, end.y);
  await click(page, 'People');
  await press(page, 'Insert');
  await press(page, 'Boundary (Ctrl+Shift+B)');
  const { relationships, boundaries } = await saved(page);
  expect([relationships, boundaries]).toEqual([[expect.anything()], [expect.anything()]]);

  const { x, y } = (await placeOf(page, 'Trip')).plus(new Point(0, -250));
  await page.mouse.click(x, y);
  await press(page, 'Themes');
  await press(page, 'Calm Sea', 'radio');
  await press(page, 'Undo');
  await expect.poll(() => page.getByRole('button', { name: 'Redo' }).isEnabled()).toBe(true);

  while ((await topicTexts(page)).length > 15) await press(page, 'Undo');
  const half = await topicTexts(page);
  await press(page, 'Menu');
  await press(page, 'Save and Close');
  await page.getByRole('link', { name: 'Trip' }).click();
  await waitUntilReady(page);
  expect(await topicTexts(page)).toEqual(half);
  expect((await saved(page)).relationships ?? []).toEqual([]);
});
