/*
 * Compares what a view in a real browser window has drawn in parts with the same map drawn
 * completely anew on a second canvas. `openView` prepares both; a test then edits the map, drags
 * topics or moves the viewport, runs frames and calls `expectSound`. A frame may end with work
 * left, as `loop.isUnfinished` tells, so tests either run frames until it is false or check what
 * is shown in the meantime. The first test plays random turns, while the others replay particular
 * situations, such as a tie that changes because another subtopic was dragged.
 */
import { expect, test, vi } from 'vitest';
import { page as browserPage } from 'vitest/browser';
import { Point } from '../../foundation/geometry/point.ts';
import { SeededRandom } from '../../history/testing/draw.ts';
import { styledMap } from '../../history/testing/maps.ts';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { playRandomly, takeTurn } from '../../history/testing/randomGame.ts';
import { createBoundary } from '../../model/live/commands/createLines.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { toggleFolded } from '../../model/live/commands/fold.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { selectionAdd, selectionRemove } from '../../model/live/selection.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { TieShape } from '../../model/properties/enums.ts';
import { Surface } from '../canvas/surface.ts';
import { TextMeasurer } from '../canvas/textMeasurer.ts';
import { MindMapView } from '../mapView.ts';
import { wrongPixels } from '../testing/comparePictures.ts';
import { atWholePixels } from './itemsLayer.ts';
import { drawMap } from './painter.ts';

/** How many pixels of the window may differ: the browser draws the edges of figures a little differently at each place. */
const TOLERATED = 4;

/** Edits that change the look of more items than those that are edited. */
const WITH_FOLLOWERS = [
  ...['move', 'moveSeveral', 'tieShape', 'tieShape', 'fillColor', 'createRelation', 'createBoundary'],
  ...['createSharedBoundary', 'text', 'fold', 'createTopic', 'delete', 'moveControlPoint', 'reparent'],
];

async function somePicture(): Promise<HTMLImageElement> {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [60, 40];
  const context = canvas.getContext('2d');
  if (context) {
    context.fillStyle = 'teal';
    context.fillRect(0, 0, 60, 40);
    context.fillStyle = 'orange';
    // The square lies off the centre, so that a picture drawn shifted or mirrored differs in its
    // pixels.
    context.fillRect(10, 10, 20, 20);
  }
  const picture = new Image();
  picture.src = canvas.toDataURL();
  // An image that isn't decoded yet would leave its place empty in one drawing and perhaps not in
  // the other.
  await picture.decode();
  return picture;
}

/** Moves a topic as a drag does: there is no edit before it ends. */
function drag(topic: Topic | undefined, way: Point): void {
  if (!topic) return;
  const { overlays } = topic.map;
  // The set is kept while the same topic is dragged on, and replaced when another one is taken.
  // Nothing here empties it, so the topic still counts as dragged after the call.
  if (!overlays.draggedTopics.has(topic)) overlays.draggedTopics = new Set([topic]);
  // Going right makes the parent the drop target, any other way clears it, so a sequence of drags
  // passes through both states.
  overlays.dropTarget = way.x > 0 ? topic.parentTopic : null;
  topic.box.setCenter(topic.box.center.plus(way));
}

/** Each reading of the clock takes a millisecond, so that a frame has time for a few items only. */
function slowDown({ ports: { surroundings } }: MindMap): void {
  let time = 0;
  Object.assign(surroundings, { clock: { now: () => ++time } });
}

/** A view in the window, a complete new drawing of the same, and a function that compares them. */
async function openView(ratio: number) {
  await browserPage.viewport(900, 700);
  // Has to come before the view is created, which is told to use the device's ratio. Each test
  // sets its own value through this function.
  vi.stubGlobal('devicePixelRatio', ratio);
  const canvas = document.createElement('canvas');
  const ui = { resized: () => {} };
  const view = new MindMapView({ settings: { useDevicePixelRatio: true }, canvas, ui });
  const pane = { width: innerWidth, height: innerHeight, ratio };
  const whole = new Surface(document.createElement('canvas'));
  whole.resize(pane);
  const drawWhole = (map: MindMap) => {
    const matrix = atWholePixels(view.viewportOf(map).getCurrentMatrix(), ratio);
    // Drawn within the map's display, so that what an animation shows differently at this moment,
    // such as a half faded topic, is the same in both pictures.
    view.displayOf(map).draw(() => drawMap(whole.pen, map, { matrix, pane }));
    return whole.canvas;
  };
  // The tolerance grows with the number of canvas pixels per page pixel: 4 at ratio 1, 9 at ratio
  // 1.5, 16 at ratio 2.
  const expectSound = (map: MindMap) =>
    expect(wrongPixels(canvas, drawWhole(map))).toBeLessThanOrEqual(TOLERATED * ratio ** 2);
  return { view, drawWhole, expectSound };
}

// The seed also chooses the conditions. Seeds 0 and 4 run at ratio 1 without shadows and with the
// edits from `WITH_FOLLOWERS`; seed 5 runs at ratio 1.25 with shadows and doesn't restrict the
// edits. Seeds 4 and 5 have the slow clock, so their frames often end with work left.
test.each([0, 4, 5])(
  'what is drawn in parts looks as if it were drawn as a whole: seed %i',
  { timeout: 300_000 },
  async (seed) => {
    const picture = await somePicture();
    // With real widths, so that texts stay inside their topics.
    const measurer = new TextMeasurer();
    const { view, expectSound } = await openView([1, 1.25, 1.5, 2][seed % 4] ?? 1);
    await playRandomly({
      seed,
      turns: 80,
      ...(seed % 2 === 0 && { names: WITH_FOLLOWERS }),
      // Each call opens a new map, but all calls for a seed share the view, so the view also has
      // to cope with a change of maps.
      async play(turns) {
        const opened = openWithHistory(styledMap(seed % 28), undefined, () => view.draw());
        const { map, frames, loop } = opened;
        loop.skipShadow = seed % 2 === 0;
        if (seed > 3) slowDown(map);
        opened.pictures.picture = picture;
        Object.assign(map.ports, { measurer });
        view.activate(map);
        const viewport = view.viewportOf(map);
        viewport.zoomMap(-3, new Point(300, 200));
        for (const turn of turns) {
          // Seeded by the turn itself, so its drags and zooms don't depend on how many numbers
          // earlier turns have drawn.
          const draw = new SeededRandom(turn.seed);
          takeTurn(opened, turn, draw);
          // Lets tasks that the turn has queued run before the first frame.
          await new Promise((resolve) => setTimeout(resolve, 0));
          // Half of the time, the next turn interrupts the animations of this one.
          const time = draw.below(2) ? 400 : draw.below(300);
          // A time of 400 gives five steps, at 0, 80, 160, 240 and 320. A time of 0 gives none,
          // and then the next turn follows without any frame in between.
          for (let t = 0; t < time; t += 80) {
            if (draw.below(2)) viewport.panMap(new Point(draw.below(80) - 40, draw.below(60) - 30));
            if (draw.below(9) === 0) viewport.zoomMap(draw.below(5) - 2, viewport.visibleArea.getCenter());
            if (draw.below(2))
              drag(draw.oneOf(map.topics), new Point(draw.below(60) - 30, draw.below(60) - 30));
            frames.run(80, 80);
            // A zoomed view gets sharp in several frames, and the next turn may come in between.
            if (loop.isUnfinished && draw.below(2)) continue;
            // Only a finished picture can be compared: before that, the view may rightly show a
            // scaled or older one.
            while (loop.isUnfinished) frames.run(1);
            expectSound(map);
          }
        }
      },
    });
  },
);

test('nothing stays behind where a topic without ties has stood', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames } = openWithHistory('C\nA', undefined, () => view.draw());
  view.activate(map);
  // The ways add up, so the topic stands 0, 300 and -300 units from its first place. The first
  // frame draws it, and each later one has to clear the place that it has left.
  for (const way of [0, 300, -600]) {
    drag(topic('A'), new Point(way, 0));
    frames.run(16);
    expectSound(map);
  }
});

test('texts keep their uppermost row of pixels while a topic is dragged past them', async () => {
  const { view, drawWhole } = await openView(1);
  const { map, topic, frames } = openWithHistory('C\n  A\n  B\n  D\nF', undefined, () => view.draw());
  view.activate(map);
  const viewport = view.viewportOf(map);
  // At this scale, hinting makes capital letters taller, if they don't stand just between two pixels.
  viewport.zoomMap(-4, new Point());
  const passed = [topic('A'), topic('B'), topic('D')];
  // Moves the three down by 0, 0.5 and 1 units, so that they lie differently to the rows of
  // pixels.
  passed.forEach(({ box }, i) => void box.setCenter(box.center.plus(new Point(0, i / 2))));
  topic('F').box.setCenter(new Point(200, -50));
  frames.run(16);
  // Adds up all channels of 40 by 20 pixels from the topic's corner, so a lost row of a text
  // changes the sum. Page pixels can serve as canvas pixels here, since the ratio is 1.
  const inkOn = (canvas: HTMLCanvasElement, { box }: Topic) => {
    const { x, y } = viewport.pageFromMap(box.position);
    const { data = [] } = canvas.getContext('2d')?.getImageData(x, y, 40, 20) ?? {};
    return [...data].reduce((sum, value) => sum + value, 0);
  };
  const differences: number[] = [];
  for (let way = 0; way < 200; way++) {
    // In 200 steps of one unit, F goes from -50 to 150, and each step redraws another strip of
    // what lies behind it.
    drag(topic('F'), new Point(0, 1));
    frames.run(16);
    const whole = drawWhole(map);
    differences.push(...passed.map((each) => Math.abs(inkOn(view.canvas, each) - inkOn(whole, each))));
  }
  // Rounding alone makes up to 50, and the row of pixels more than 2000.
  expect(Math.max(...differences)).toBeLessThan(300);
});

test('straight ties leave elsewhere when one of the subtopics is dragged to the other side', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames } = openWithHistory(styledMap(0), undefined, () => view.draw());
  // Straight ties start at a place that depends on all subtopics of the parent, so dragging D also
  // has to renew the ties of the others, although these haven't moved.
  topic('C').tieShape.setValue(TieShape.straightTieShape);
  view.activate(map);
  // D stands at 0, -3, -6, -9, -409, -609 and -109 from its first place. The small steps come
  // first, so that several frames have been drawn before the jumps change where the ties leave.
  for (const way of [0, -3, -3, -3, -400, -200, 500]) {
    drag(topic('D'), new Point(way, 0));
    frames.run(16);
    expectSound(map);
  }
});

test('the elbow of a callout turns when a subtopic is dragged below their topic', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames } = openWithHistory(styledMap(0), undefined, () => view.draw());
  for (const name of ['A', 'A3']) topic(name).tieShape.setValue(TieShape.elbowTieShape);
  const { rect } = topic('A').box;
  // Puts A2 15 units to the right of A's right edge. The drags below add up to -23, so it ends 8
  // units to the left of that edge, and only the last step of -20 crosses it.
  topic('A2').box.setPosition(rect.bottomRight.plus(new Point(15, 80)));
  view.activate(map);
  for (const way of [0, -1, -1, -1, -20]) {
    drag(topic('A2'), new Point(way, 0));
    frames.run(16);
    expectSound(map);
  }
});

test('the sign of a folded topic changes sides when its parent passes by', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames } = openWithHistory(styledMap(0), undefined, () => view.draw());
  toggleFolded(topic('A'));
  view.activate(map);
  // C stands at 0, 9, 18, 718 and 18 from its first place, so the sign has to change over and back
  // again. A itself never moves: it has to be redrawn because its tie to C does.
  for (const way of [0, 9, 9, 700, -700]) {
    drag(topic('C'), new Point(way, 0));
    frames.run(16);
    expectSound(map);
  }
});

test('a boundary makes room for one that comes inside it, and takes it back', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames, stack } = openWithHistory(styledMap(0), undefined, () => view.draw());
  createBoundary(map, [topic('A')]);
  view.activate(map);
  // The first step changes nothing, so that the outer boundary is drawn alone before another one
  // comes inside it. The undo then removes only the inner one.
  const steps = [() => {}, () => createBoundary(map, topic('A').children.slice(0, 1)), () => stack.undo()];
  for (const step of steps) {
    step();
    // Four comparisons per step, 200 ms apart, so that the boundaries are also checked while they
    // may still be animated.
    for (let time = 0; time < 800; time += 200) {
      frames.run(200, 200);
      expectSound(map);
    }
  }
});

test('a topic that was dragged over another one is opaque again after the drop', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames } = openWithHistory(styledMap(0), undefined, () => view.draw());
  view.activate(map);
  const { overlays } = map;
  for (const [held, target] of [
    [[], null],
    [[topic('C')], topic('D')],
    [[], null],
  ] as const) {
    // No box moves in this test, so the change of look has to be noticed from the overlays alone.
    // The last round must undo what the second one has done to both topics.
    overlays.draggedTopics = new Set(held);
    overlays.dropTarget = target;
    frames.run(16);
    expectSound(map);
  }
});

test('marks leave no trace in a map that is shown small', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames } = openWithHistory(styledMap(0), undefined, () => view.draw());
  // Forces a tiny scale when the whole map is fitted: 20,000 units in a window 900 pixels wide
  // leave less than 0.05 pixels per unit.
  topic('D').box.setCenter(new Point(20_000, 0));
  view.activate(map);
  view.viewportOf(map).fitWholeMap();
  // Lets the movement of the view end first, so that the frames below differ only by the mark.
  frames.run(3000, 100);
  for (const mark of [selectionAdd, selectionRemove]) {
    mark(map, topic('F1'));
    frames.run(16);
    expectSound(map);
  }
});

test('a deleted topic fades in every frame', async () => {
  const { view, expectSound } = await openView(1);
  const { map, topic, frames } = openWithHistory('C\n  A\n  B', undefined, () => view.draw());
  view.activate(map);
  // Draws the topic once before it is deleted, so that there is an old look which could wrongly
  // stay behind.
  frames.run(16);
  selectionAdd(map, topic('A'));
  deleteSelected(map);
  // Compares eight moments of the fade. The complete drawing has the same opacity, since it goes
  // through the same display.
  for (let t = 0; t < 400; t += 50) {
    frames.run(50, 50);
    expectSound(map);
  }
});

test('a zoomed view shows the scaled picture at once, and the sharp one after some frames', async () => {
  const { view, expectSound } = await openView(1.25);
  const outline = ['C', ...Array.from({ length: 60 }, (_, i) => `T${i}`)].join('\n  ');
  const { map, topic, frames, loop } = openTestMap(outline, { draw: () => view.draw() });
  slowDown(map);
  const { box, fillColor } = topic('C');
  fillColor.setValue('0xff0000ff');
  view.activate(map);
  frames.run(16);
  const viewport = view.viewportOf(map);
  const colorInside = () => {
    // A point 6 units inside the corner of C, converted from map units to page pixels and then, by
    // the ratio of 1.25, to canvas pixels.
    const { x, y } = viewport.pageFromMap(box.position.plus(new Point(6, 6))).times(view.ratio);
    return [...(view.canvas.getContext('2d')?.getImageData(x, y, 1, 1).data ?? [])].join();
  };
  for (const steps of [4, 3, -5, -6]) {
    viewport.zoomMap(steps, new Point(100, 50));
    frames.run(16);
    // Both values matter: the frame must have ended with work left, or this wouldn't test the
    // scaled picture, and C must be red already, not blank.
    expect([loop.isUnfinished, colorInside()]).toEqual([true, '255,0,0,255']);
    viewport.panMap(new Point(30, 20));
    frames.run(16);
    expect([loop.isUnfinished, colorInside()]).toEqual([true, '255,0,0,255']);
    frames.run(3200);
    expect(loop.isUnfinished).toBe(false);
    expectSound(map);
  }
  viewport.zoomMap(3, new Point());
  frames.run(16);
  fillColor.setValue('0x00ff00ff');
  frames.run(16);
  // An edit ends the gradual sharpening: the very next frame shows the new colour and leaves
  // nothing unfinished, even with the slow clock.
  expect([loop.isUnfinished, colorInside()]).toEqual([false, '0,255,0,255']);
  expectSound(map);
});

test('a glide outwards shows what comes into sight before it ends', async () => {
  const { view, expectSound } = await openView(1);
  const outline = ['C', ...Array.from({ length: 60 }, (_, i) => `T${i}`)].join('\n  ');
  const { map, topic, frames, loop } = openTestMap(outline, { draw: () => view.draw() });
  slowDown(map);
  const { box, fillColor } = topic('T59');
  fillColor.setValue('0xff0000ff');
  view.activate(map);
  const viewport = view.viewportOf(map);
  viewport.zoomMap(9, topic('C').box.center);
  // Runs one frame before asking, since the zoom leaves nothing unfinished until a frame has begun
  // to draw it.
  do frames.run(16);
  while (loop.isUnfinished);
  viewport.fitWholeMap();
  // Stops while the glide is still under way; the frames after the check bring it to its end.
  frames.run(960, 16);
  const { x, y } = viewport.pageFromMap(box.center);
  const { data = [] } = view.canvas.getContext('2d')?.getImageData(x - 5, y - 5, 10, 10) ?? {};
  // Looks at the first of each four bytes, the red one, and at the green one after it. The limits
  // are loose, because the topic may be shown scaled, with blurred colours.
  const isRed = (_: unknown, i: number) => i % 4 === 0 && Number(data[i]) > 200 && Number(data[i + 1]) < 80;
  expect([...data].some(isRed)).toBe(true);
  frames.run(200, 16);
  while (loop.isUnfinished) frames.run(1);
  expectSound(map);
});

test('a large map keeps its last frame until all of its new look is there', async () => {
  const { view, expectSound } = await openView(1);
  const outline = ['C', ...Array.from({ length: 120 }, (_, i) => `T${i}`)].join('\n  ');
  const { map, topic, frames, loop } = openTestMap(outline, { draw: () => view.draw() });
  slowDown(map);
  view.activate(map);
  frames.run(16);
  const look = () => view.canvas.toDataURL();
  // Changes every topic at once, too much for one frame with the slow clock, and then runs just
  // one frame.
  const paint = (color: string) => {
    for (const { fillColor } of map.topics) fillColor.setValue(color);
    frames.run(16);
  };
  // The second new look follows right after the first one.
  for (const color of ['0x00ff00ff', '0xffff00ff']) {
    const before = look();
    paint(color);
    // The canvas must be exactly as before, since a half painted map would show topics in two
    // colours.
    expect([loop.isUnfinished, look() === before]).toEqual([true, true]);
    while (loop.isUnfinished) frames.run(1);
    expect(look()).not.toBe(before);
    expectSound(map);
  }
  // Single items may be changed, hidden or shown before the new look is ready.
  paint('0x0000ffff');
  for (const change of [
    () => topic('T3').fillColor.setValue('0xff0000ff'),
    () => topic('T5').visible.setValue(false),
    () => topic('T5').visible.setValue(true),
  ]) {
    const before = look();
    change();
    frames.run(16);
    expect([loop.isUnfinished, look() === before]).toEqual([true, true]);
  }
  while (loop.isUnfinished) frames.run(1);
  expectSound(map);
  // So may an item that is already drawn in an unfinished picture: ties are drawn first.
  paint('0x00ffffff');
  // Gives the new picture just enough time to be begun. T0's tie then changes after it may have
  // been drawn there, so the finished picture must not contain its old colour.
  frames.run(5, 1);
  topic('T0').lineColor.setValue('0xff0000ff');
  frames.run(1);
  expect(loop.isUnfinished).toBe(true);
  while (loop.isUnfinished) frames.run(1);
  expectSound(map);
  // Until the new look is ready, the old one moves and zooms with the view, and the old background colour stays.
  const viewport = view.viewportOf(map);
  const colorAt = (point: Point) => {
    const { x, y } = viewport.pageFromMap(point).times(view.ratio);
    return [...(view.canvas.getContext('2d')?.getImageData(x, y, 1, 1).data ?? [])].slice(0, 3).join();
  };
  // One point on the fill of C, and one on the bare background above it.
  const [inside, outside] = [topic('C').box.position.plus(new Point(6, 6)), new Point(0, -150)];
  map.bgColor.setValue('0x00ff00ff');
  do frames.run(16);
  while (loop.isUnfinished);
  map.bgColor.setValue('0xff0000ff');
  paint('0xffff00ff');
  for (const move of [
    () => viewport.panMap(new Point(30, 20)),
    () => viewport.zoomMap(2, new Point(50, 50)),
  ]) {
    move();
    frames.run(16);
    // The points are given in map units, so they find the old colours only if the old picture has
    // followed the view. Cyan is from the last finished painting, green is the old background.
    expect([loop.isUnfinished, colorAt(inside), colorAt(outside)]).toEqual([true, '0,255,255', '0,255,0']);
  }
  while (loop.isUnfinished) frames.run(1);
  // Topics and background change together: yellow and red both appear once the new picture is
  // complete.
  expect([colorAt(inside), colorAt(outside)]).toEqual(['255,255,0', '255,0,0']);
  expectSound(map);
  // A map that keeps changing isn't delayed for ever, and dragged topics aren't delayed at all.
  const waits = ['0x00ffffff', '0xff00ffff', '0x00ffffff', '0xff00ffff', '0x0000ffff'].map((color) => {
    paint(color);
    return loop.isUnfinished;
  });
  // Four new looks in a row may be put off, but the fifth is drawn within its frame, so the
  // comparison that follows needs no further frames.
  expect(waits).toEqual([true, true, true, true, false]);
  expectSound(map);
  map.overlays.draggedTopics = new Set([topic('C')]);
  paint('0xff00ffff');
  expect(loop.isUnfinished).toBe(false);
  expectSound(map);
});

test('what waits out of sight while the map is built again is there when its turn comes', async () => {
  const { view, expectSound } = await openView(1);
  const { map, frames } = openWithHistory(styledMap(0), undefined, () => view.draw());
  view.activate(map);
  // Topics come first, so relationships and boundaries are still hidden when the topics that they
  // belong to already show.
  const items = [...map.topics, ...map.relationships, ...map.boundaries];
  const waiting = new Set<MapItem>(items);
  const display = view.displayOf(map);
  display.show((frame) => {
    for (const item of waiting) frame.fade(item, 0, 0);
  });
  for (const item of items) {
    frames.run(16);
    expectSound(map);
    waiting.delete(item);
    // Taking an item out of the set is no change of the map, so the next frame has to be asked
    // for.
    map.needsRender();
  }
  // The last item left the set after the last comparison, so this final frame is the first to show
  // it.
  display.show(null);
  frames.run(16);
  expectSound(map);
});
