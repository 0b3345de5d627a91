/*
 * Moves topics, relationships and an image by mouse, keys and finger on a real page. Each test
 * opens its own map from an outline, takes places from the saved map, drags from there, and
 * compares what is saved or shown afterwards. Since every map is new, a test knows exactly how
 * many undos lead back to where it began. Distances are compared with some tolerance where a topic
 * may come to rest slightly off.
 */
import { expect, test } from 'vitest';
import { Point } from '../../src/foundation/geometry/point.ts';
import { call } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { Finger } from './finger.ts';
import { MapOnPage } from './mapOnPage.ts';

const product = useProduct();
/**
 * C is the central topic with the branches A and B, while F stands free and so has no parent until
 * a test gives it one.
 */
const OUTLINE = `
C
  A
    A1
  B
F`;
const FREE = new Point(300, 200);

/**
 * The selected item's left top corner and size, in the same page pixels that the mouse uses.
 */
const boxOfSelected = () =>
  call<Record<'x' | 'y' | 'w' | 'h', number>>(product.page, 'function', 'getSelectedItemGeometry', '');

test('a dragged topic takes its branch along, and goes back on undo', async () => {
  const map = await MapOnPage.open(product.page, OUTLINE);
  const [a, a1] = [await map.placeOf('A'), await map.placeOf('A1')];
  // Not across its parent, where the branch would change sides.
  await map.drag(a, a.plus(new Point(60, 200)));
  // The way is measured, not taken from the drag, since the topic need not stop exactly under the
  // pointer. The subtopic has to have gone the same way.
  const way = (await map.placeOf('A')).minus(a);
  expect(way.length).toBeGreaterThan(100);
  expect((await map.placeOf('A1')).minus(a1).distanceTo(way)).toBeLessThan(2);
  await map.undo();
  expect((await map.placeOf('A')).distanceTo(a)).toBeLessThan(2);
});

test('subtopics are read in the order in which hands and keys have put them', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\n  A\n  B\n  D');
  const read = () => page.getByRole('treeitem', { level: 2 }).allTextContents();
  const d = await map.placeOf('D');
  // Up by 90 pixels, which takes D past B but not past A.
  await map.drag(d, d.plus(new Point(10, -90)));
  await expect.poll(read).toEqual(['A', 'D', 'B']);
  // Waits for the message from now on, since it is soon removed.
  const isTold = page.getByText('D, under C, 1 of 3').waitFor({ state: 'attached' });
  await page.keyboard.press('Control+Shift+ArrowUp');
  await isTold;
  await expect.poll(read).toEqual(['D', 'A', 'B']);
  // One undo is for the keys and one for the drag, so each of them has to be a step of its own.
  await map.undo();
  await map.undo();
  await expect.poll(read).toEqual(['A', 'B', 'D']);
  expect((await map.placeOf('D')).distanceTo(d)).toBeLessThan(2);
});

test('a topic that is dropped on another one hangs there after a tap on the ring', async () => {
  const map = await MapOnPage.open(product.page, OUTLINE);
  const target = await map.placeOf('B');
  await map.drag(await map.placeOf('F'), target);
  // Dropping alone changes no parent. Only the click 30 pixels to the right of the drop, on the
  // ring, ties F to B.
  expect(await map.parentOf('F')).toBeUndefined();
  await product.page.mouse.click(target.x + 30, target.y);
  expect(await map.parentOf('F')).toBe('B');
  await map.undo();
  expect(await map.parentOf('F')).toBeUndefined();
});

test('what tells of the rings does not cover them near the upper edge', async () => {
  const map = await MapOnPage.open(product.page, OUTLINE);
  const { width = 0 } = product.page.viewportSize() ?? {};
  const target = new Point(width / 2, 130);
  await map.drag(await map.placeOf('B'), target);
  await map.drag(await map.placeOf('F'), target);
  const note = await product.page.locator('#next_step').boundingBox();
  // The drop is at a height of 130, so the message has to begin below 190 to leave the ring free.
  expect(note?.y).toBeGreaterThan(target.y + 60);
});

test('what tells of the other end of a relationship does not cover the topic that arrow keys lead to', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\nF');
  const { width = 0 } = page.viewportSize() ?? {};
  const above = new Point(width / 2, 130);
  await map.drag(await map.placeOf('F'), above);
  const { x, y } = await map.placeOf('C');
  await page.mouse.click(x, y);
  await page.keyboard.press('Control+Shift+R');
  const top = async () => (await page.locator('#next_step').boundingBox())?.y;
  // At first the message stands above F. Once the arrow key leads to F, it has to make room and go
  // below 190.
  expect(await top()).toBeLessThan(above.y);
  await page.keyboard.press('ArrowUp');
  await expect.poll(top).toBeGreaterThan(above.y + 60);
});

test('a drag that is broken off stays where it got to, and the next press finds an idle editor', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, OUTLINE);
  const [b, f] = [await map.placeOf('B'), await map.placeOf('F')];
  await map.take(f, FREE);
  // The window loses the focus while the button is still down, which ends the drag without a
  // release.
  await page.evaluate(() => window.dispatchEvent(new Event('blur')));
  const left = await map.placeOf('F');
  const elsewhere = new Point(500, 100);
  // The rest of the broken drag arrives late, and must not move F any further.
  await map.moveTo(elsewhere);
  await map.releaseMouse(elsewhere);
  expect(await map.placeOf('F')).toEqual(left);
  await map.drag(b, new Point(900, 100));
  expect((await map.placeOf('B')).distanceTo(b)).toBeGreaterThan(100);
  // The first undo takes back the drag of B and the second the broken one of F, which therefore
  // counts as a step too.
  await map.undo();
  await map.undo();
  expect((await map.placeOf('B')).distanceTo(b)).toBeLessThan(2);
  expect((await map.placeOf('F')).distanceTo(f)).toBeLessThan(2);
});

test('topics and relationships are drawn out of the menu at a corner, and curves are bent', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\nF\nG');
  const g = new Point(520, 420);
  await map.drag(await map.placeOf('G'), g);
  await map.drag(await map.placeOf('F'), new Point(200, 420));
  // The dragged topic is selected.
  const { x, y, w, h } = await boxOfSelected();
  // Half the size leads from the left top corner to the middle of F, and from there to its right
  // top corner, where the menu shows.
  const half = new Point(w / 2, h / 2);
  const f = new Point(x, y).plus(half);
  const corner = f.plus(new Point(half.x, -half.y));

  // The menu appears only under a resting pointer, so the mouse goes there before it presses.
  await page.mouse.move(corner.x, corner.y - 5);
  await map.drag(corner.plus(new Point(10, 3)), new Point(400, 550));
  // A new topic is the last one in the saved list.
  const [made] = (await map.saved()).topics.slice(-1);
  expect(made?.refId).toBe((await map.topic('F')).guid);

  await page.mouse.move(corner.x, corner.y - 5);
  // Another place in the same menu draws a relationship instead of a topic. It is let go on G,
  // which becomes the second end.
  await map.drag(corner.plus(new Point(-4, -10)), g);
  const relationship = async () => (await map.saved()).relationships?.[0];
  const { guid, ref1Id, ref2Id } = (await relationship()) ?? {};
  expect([ref1Id, ref2Id]).toEqual([(await map.topic('F')).guid, (await map.topic('G')).guid]);

  await call(page, 'function', 'selectItemByID', guid);
  // The handle of the line's curve: from the outline at an angle of 0.7, for 0.4 of the way to the other topic.
  const reach = 0.4 * (g.x - f.x - 2 * half.x);
  // Page heights grow downwards, hence the minus. The tangent of 0.7 is about 0.84, so for a topic
  // 60 pixels wide, the line leaves the right edge some 25 pixels above the middle.
  const start = f.plus(new Point(half.x, -half.x * Math.tan(0.7)));
  const handle = start.plus(new Point(reach * Math.cos(0.7), -reach * Math.sin(0.7)));
  await map.drag(handle, handle.plus(new Point(60, 60)));
  expect((await relationship())?.control1polar).toBeTruthy();
  // Takes back the curve, the relationship and the new topic, in this order. The two drags at the
  // start remain, as do the three topics of the outline.
  for (let i = 0; i < 3; i++) await map.undo();
  expect(await relationship()).toBeUndefined();
  expect((await map.saved()).topics).toHaveLength(3);
});

test('a finger selects with a rubber band, and moves what is selected', async () => {
  const map = await MapOnPage.open(product.page, OUTLINE);
  const finger = await Finger.on(product.page);
  const [a, b, f] = [await map.placeOf('A'), await map.placeOf('B'), await map.placeOf('F')];
  // Holding on a free place starts the band. Drawn from above A to B, it takes in both but not F.
  await finger.hold(new Point(1100, a.y - 60));
  await finger.moveTo(b);
  await finger.lift();
  // Only A is held, but B is selected as well and has to come along.
  await finger.hold(a);
  await finger.moveTo(a.plus(new Point(0, -150)));
  await finger.lift();
  expect((await map.placeOf('B')).y - b.y).toBeLessThan(-100);
  expect(await map.placeOf('F')).toEqual(f);
  await map.undo();
  expect((await map.placeOf('B')).distanceTo(b)).toBeLessThan(2);
});

test('a click on a tie shows its dot, and a click on the dot takes the topic off', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, OUTLINE);
  const [c, a] = [await map.placeOf('C'), await map.placeOf('A')];
  // Halfway between the two topics, where nothing but their tie can be hit.
  const tie = new Point((c.x + a.x) / 2, (c.y + a.y) / 2);
  // The first click only shows the dot, so A still has its parent.
  await page.mouse.click(tie.x, tie.y);
  expect(await map.parentOf('A')).toBe('C');
  // Waits, so that the next click makes no double click.
  await page.waitForTimeout(600);
  await page.mouse.click(tie.x, tie.y);
  expect(await map.parentOf('A')).toBeUndefined();
  await map.undo();
  expect(await map.parentOf('A')).toBe('C');
});

test('an image takes the size to which its frame is dragged', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, OUTLINE);
  const f = await map.placeOf('F');
  await page.mouse.click(f.x, f.y);
  const [group] = await call<{ items: { value: string }[] }[]>(page, 'getGroupedImages');
  await call(page, 'changeTopicImage', group?.items[0]?.value);
  // The topic grows when the picture has loaded, which then fades in at a size that suits it.
  await expect.poll(async () => (await boxOfSelected()).h).toBeGreaterThan(100);
  expect((await map.topic('F')).imageSize).toBe('100,100');
  await call(page, 'render');
  await page.mouse.dblclick(f.x + 40, f.y + 40);
  // The image glides to the middle of the window.
  await call(page, 'render');
  // Takes the frame by its corner. The pull is 50 pixels to the right and 10 down, but the image
  // keeps its proportions and follows the larger one: 100 becomes 150 both ways.
  await map.drag(new Point(690, 410), new Point(740, 420));
  expect((await map.topic('F')).imageSize).toBe('150,150');
  await map.undo();
  expect((await map.topic('F')).imageSize).toBe('100,100');
});
