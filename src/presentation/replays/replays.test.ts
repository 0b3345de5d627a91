/*
 * Drives the ways of presenting a map through commands, keys and gestures: the replay of its
 * creation, the recorded views, the lens and the swaying topics. `present` sets up one map with
 * its machine, display and viewport, and joins them through a single `Replays`, which the
 * presenting states share. Tests let time pass by running frames, then read what a frame shows
 * from inside a drawing, because passing values are not kept in the map. What the page is told
 * goes to `told`, and a test can react to it through `answers`.
 */
import { expect, test, vi } from 'vitest';
import { Matrix } from '../../foundation/geometry/matrix.ts';
import { PolarPoint, Size } from '../../foundation/geometry/point.ts';
import { removeItem } from '../../history/removeItem.ts';
import { createHands } from '../../interaction/machine/testing/hands.ts';
import { ReaderMenuGate } from '../../interaction/states/readerMenuGate.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { recordSlide } from '../../model/live/items/presentations.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { createTopicFromData } from '../../model/live/storage/itemsFromData.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { newRecord } from '../../model/records/schema.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { topicSchema } from '../../model/records/topicRecord.ts';
// As other programs import it.
import { Replays } from '../../shell/toolkit.ts';
import { showsSelected } from '../../view2d/items/selectionMarks.ts';
import { MapDisplay } from '../../view2d/mapDisplay.ts';
import { offerReaderMenu } from '../../view2d/menus/readerMenu.ts';
import { presentingStates } from './presentingStates.ts';
import { matrixIn } from './slides.ts';

/** Opens a map to present. `told` collects what the page is told about replays that end by themselves. */
function present(outline: string, wantsLessMotion = false) {
  const told: string[] = [];
  const answers: Record<string, () => void> = {};
  // `replays` is declared further down. The arrow function reads it when it is called, so nothing
  // may ask for a stop before that declaration has run.
  const hands = createHands({ replays: { stop: () => replays.stop() } }, outline);
  const { map, machine, viewport } = hands;
  const display = new MapDisplay(map);
  // The notice is noted before it is answered, so an answer can count how many have come, itself
  // included.
  const tell = (name: string) => {
    told.push(name);
    answers[name]?.();
  };
  const view = { blurCanvas: false, displayOf: () => display, viewportOf: () => viewport };
  const replays: Replays = new Replays({
    view,
    ui: {
      onBackendEvent: () => true,
      onEndedCreation: () => tell('creation'),
      onEndedPresentation: () => tell('slides'),
    },
    wantsLessMotion: () => wantsLessMotion,
  });
  machine.add(presentingStates(replays));
  /** Calls `ask` while the map is as a frame shows it, and returns the answer. */
  const shown = <T>(ask: () => T): T => {
    const seen: T[] = [];
    // The drawing has to call back before it returns; otherwise the cast below would hide an
    // undefined answer.
    display.draw(() => seen.push(ask()));
    return seen[0] as T;
  };
  // Values under keys that contain "date" become 0, so two savings of an unchanged map are equal
  // although time has passed between them.
  const saved = () => JSON.stringify(mapRecord(map), (key, value) => (/date/i.test(key) ? 0 : value));
  return { ...hands, modes: machine.commands, replays, view, told, answers, shown, saved };
}

test('shows the map item by item, each after its parent, and changes nothing in the map itself', () => {
  const { map, topic, modes, frames, told, shown, saved } = present('C\n  A\n  B');
  const [a, b] = [topic('A'), topic('B')];
  createBoundary(map, [a]);
  const line = createRelationship(map, a, b);
  // The same direction as 2.28, to which the handle must turn the short way.
  line?.setControlOffset(1, new PolarPoint(2.28 - 2 * Math.PI, 100));
  const before = saved();
  // A layer without an opacity of its own is fully shown, hence the 1.
  const opacities = () => shown(() => map.allMapItems.map(({ opacities }) => opacities[0] ?? 1));
  const all = opacities().length;

  modes.creationEnter(map);
  // No frame has run yet. The map is in sight already, so there is no step for the view, and the
  // items are hidden before `creationEnter` returns. Otherwise the finished map would flash up
  // first.
  expect(opacities()).toEqual(Array(all).fill(0));
  // The central topic, the tie to A, and half of A.
  frames.run(500 + 500 + 280, 20);
  expect(shown(() => [a.opacities[0], a.opacities[1]])).toEqual([expect.closeTo(0.5, 1), null]);
  // B is still waiting, and for waiting items the tie is hidden along with the topic.
  expect(shown(() => b.opacities[1])).toBe(0);
  // Outside a drawing the topic has no opacity set, so the replay leaves no trace even while it
  // runs.
  expect([saved(), a.opacities[0] ?? null]).toEqual([before, null]);

  // A, its boundary, B with its tie: then half of the line.
  frames.run(250 + 500 + 1000 + 500, 20);
  const [reached, angle] = shown(() => {
    // The curve has to be worked out within the drawing to follow the passing end and handles, and
    // once more after it to get its own shape back for the comparison.
    line?.recalculate();
    return [line?.bezier.endPoint.y ?? 0, line?.bezier.getOffset(1).angle ?? 0];
  });
  line?.recalculate();
  expect(reached).not.toBeCloseTo(line?.bezier.endPoint.y ?? 0);
  // The stored angle is 2.28 − 2π, about −4. Halfway there from 0 would be about −2, the long way
  // round; turned to the nearest equal angle, it is 2.28 / 2 = 1.14.
  expect(angle).toBeCloseTo(2.28 / 2, 0);
  expect(told).toEqual([]);
  frames.run(1000, 20);
  expect([told, saved(), opacities()]).toEqual([['creation'], before, Array(all).fill(1)]);
});

test('other programs can replay the map while the user goes on working', () => {
  const { map, frames, told, replays } = present('C\n  A');
  replays.creation(map);
  // Called directly, the replay plays without the machine entering a presenting state, so the map
  // doesn't count as presented.
  expect([replays.isPlaying, map.overlays.isPresented]).toEqual([true, false]);
  frames.run(3000, 20);
  expect([told, replays.isPlaying]).toEqual([['creation'], false]);
});

test('what another user adds meanwhile appears after its parent', () => {
  const { map, topic, modes, frames, shown } = present('C\n  A');
  modes.creationEnter(map);
  const add = (name: string, parent?: string) =>
    createTopicFromData(
      map,
      newRecord(topicSchema, { guid: idOf(name), refId: parent ? idOf(parent) : undefined }),
    );
  map.journal.record(0, 'sync', () => {
    // The order matters: `on A` joins the waiting items because A is waiting, and only then does
    // `on that` find its own parent among them. `apart` depends on nothing that waits, so it shows
    // at once.
    add('on A', 'A');
    add('on that', 'on A');
    add('apart');
  });
  const opacities = () =>
    shown(() => ['A', 'on A', 'on that', 'apart'].map((name) => topic(name).opacities[0] ?? 1));
  expect(opacities()).toEqual([0, 0, 0, 1]);
  frames.run(1600, 20);
  // The central topic takes 500 ms, and A takes 500 for its tie and 500 for itself. After 1600 ms
  // A is complete and the tie to `on A` has begun to grow, while that topic is still invisible.
  expect(opacities()).toEqual([1, 0, 0, 1]);
  frames.run(2500, 20);
  expect(opacities()).toEqual([1, 1, 1, 1]);
});

test.each([false, true])(
  'a replay has the whole map in sight, and shows nothing as selected until it is over; less motion: %s',
  (wantsLessMotion) => {
    const { map, modes, frames, viewport, shown, topic } = present('C\n  A\n    B', wantsLessMotion);
    const a = topic('A');
    const isSeen = () => viewport.visibleArea.contains(a.box.center);
    // The frame, and the sign that folds the branch.
    const marks = () => [showsSelected(a), a.box.getFoldSignRect() !== null];
    selectOnly(map, a);
    // At scale 5 and shifted by 5000, the map lies outside the window, so the replay has to move
    // the view first.
    viewport.setMatrix(new Matrix(5, 0, 0, 5, 5000, 0));
    expect([isSeen(), ...marks()]).toEqual([false, true, true]);
    // The view is still on its way when the replay begins.
    viewport.zoomMapAnimate(1, a.box.center);
    modes.creationEnter(map);
    // With less motion the view jumps to the whole map, so one frame is enough. Otherwise its
    // glide takes 1000 ms, and the items are hidden after that.
    frames.run(wantsLessMotion ? 20 : 1020, 20);
    expect([isSeen(), ...marks(), shown(() => a.opacities[0])]).toEqual([true, false, false, 0]);
    modes.creationLeave(map);
    // The selection was kept during the replay and merely not drawn, so its marks return by
    // themselves.
    expect(marks()).toEqual([true, true]);
  },
);

test('the whole map comes into sight again when the device is turned during a replay', () => {
  const { map, modes, frames, viewport, topic } = present('C\n  A\n    B');
  modes.creationEnter(map);
  frames.run(100);
  const size = vi.spyOn(viewport, 'windowSize', 'get').mockReturnValue(new Size(300, 1000));
  viewport.keepMiddle();
  // The size of the window is compared between two items. The central topic therefore finishes its
  // 500 ms first, and then the view glides for 1000 ms; 2000 ms leave room for both.
  frames.run(2000, 20);
  expect(viewport.pageFromMap(topic('C').box.center).x).toBeGreaterThan(0);
  expect(viewport.pageFromMap(topic('B').box.center).x).toBeLessThan(300);
  size.mockRestore();
});

test('ends a replay that is in the way, and lets the page begin it anew', () => {
  const { modes, map, frames, told, answers, viewport, shown, topic } = present('C\n  A');
  answers.creation = () => {
    modes.creationLeave(map);
    // The replay is begun again after the first notice only. The second one, caused by the
    // rotation below, must leave the map to the user.
    if (told.length === 1) modes.creationEnter(map);
  };
  modes.creationEnter(map);
  frames.run(600);
  viewport.fitWholeMap();
  // Fitting the map needs the animation slot and so displaces the replay. The notice arrives
  // inside the call, and the answer has already begun the new replay when it returns.
  expect(told).toEqual(['creation']);
  expect(shown(() => topic('A').opacities[0])).toBe(0);

  const before = viewport.getCurrentMatrix();
  viewport.rotateMap(1);
  // The rotation has started by the time the page is told, so leaving the replay in the answer
  // must not stop it.
  expect([told.length, map.ports.frames.animation.isAnimating]).toEqual([2, true]);
  frames.run(500);
  expect([viewport.getCurrentMatrix().equals(before), shown(() => topic('A').opacities[0] ?? 1)]).toEqual([
    false,
    1,
  ]);
});

test.each<[string, (presented: ReturnType<typeof present>) => void]>([
  ['Escape', ({ key }) => key('kb_esc_down')],
  [
    'the button of readers on the map',
    ({ gesture }) => {
      // These are page pixels, and they hit the last button of the readers' menu.
      for (const name of ['touch', 'tap', 'release'] as const) gesture(name, 16, 176);
    },
  ],
])('%s ends a replay, and the page hears of it', (_, end) => {
  const presented = presentToReaders();
  const { machine, map, modes, frames, told, answers, replays } = presented;
  answers.creation = () => modes.creationLeave(map);
  modes.creationEnter(map);
  frames.run(200);
  end(presented);
  // The user has ended this replay, not the page, so the page gets its notice and leaves the mode
  // in its answer.
  expect([told, replays.isPlaying, machine.presentation === 'AnimateCreationState']).toEqual([
    ['creation'],
    false,
    false,
  ]);
});

test.each(['creationEnter', 'focusLensEnter', 'presentationPlay'] as const)(
  'a host that calls %s once more has the map presented anew',
  (enter) => {
    const { map, modes, frames, told } = present('C\n  A');
    // The presentation of recorded views needs at least one of them; the other two ways do
    // without.
    recordSlide(map);
    modes[enter](map);
    frames.run(200);
    modes[enter](map);
    // The page asked for the new beginning itself, so it must not be told that the earlier run has
    // ended: a page that answers by leaving would close the new one.
    expect([map.overlays.isPresented, told]).toEqual([true, []]);
  },
);

/**
 * Adds the menu that readers get, and the gate through which their gestures pass. The buttons lie
 * below one another at x = 16, from y = 48 to y = 176 in steps of 32.
 */
function presentToReaders() {
  const presented = present('C\n  A');
  presented.settings.pageMode = 1;
  offerReaderMenu(presented.map);
  presented.machine.setGate(new ReaderMenuGate(() => {}));
  return presented;
}

test('topics go on swaying while readers change the view by their toolbar', () => {
  const { modes, machine, gesture, viewport, frames } = presentToReaders();
  modes.sway();
  const scales = [48, 80, 112, 144].map((y) => {
    for (const name of ['touch', 'tap', 'release'] as const) gesture(name, 16, y);
    // Long enough for a gliding view to come to rest, so that the scale is read at its final
    // value.
    frames.run(1100, 20);
    return viewport.scale;
  });
  expect([new Set(scales).size > 1, machine.presentation]).toEqual([true, 'OscillateState']);
});

test('a double click on the button of readers begins a replay, and a further click ends it', () => {
  const { machine, gesture, replays } = presentToReaders();
  const click = (isSecondTap: boolean) => {
    for (const name of ['touch', isSecondTap ? 'doubletap' : 'tap', 'release'] as const)
      gesture(name, 16, 176, { isSecondTap });
    return [machine.presentation === 'AnimateCreationState', replays.isPlaying];
  };
  // The first click begins the replay. The second tap of a double click must not count as a click
  // of its own, or it would end the replay at once; a later single click does end it.
  expect([click(false), click(true), click(false)]).toEqual([
    [true, true],
    [true, true],
    [false, false],
  ]);
});

test.each([
  ['its own button', ({ map, modes }: ReturnType<typeof present>) => modes.creationLeave(map)],
  [
    'leaving all presentations, as before another map opens',
    ({ map, modes }) => modes.globalPresentationLeave(map),
  ],
  ['another way of presenting', ({ map, modes }) => modes.focusLensEnter(map)],
] as [string, (presented: ReturnType<typeof present>) => void][])(
  '%s stops a replay without a notice',
  (_, stop) => {
    const presented = present('C\n  A');
    const { map, modes, frames, shown, topic, told, replays } = presented;
    modes.creationEnter(map);
    frames.run(200);
    stop(presented);
    // The page has caused the end itself in these cases, so it gets no notice, and the hidden
    // topics are visible again.
    expect([told, replays.isPlaying, shown(() => topic('A').opacities[0] ?? 1)]).toEqual([[], false, 1]);
  },
);

test('a pan comes back to the replay, which goes on, and two fingers zoom', () => {
  const { map, modes, frames, gesture, viewport, replays, machine, told, answers } = present('C\n  A\n  B');
  modes.creationEnter(map);
  gesture('touch', 100, 100);
  gesture('drag', 120, 100);
  gesture('drag', 150, 130);
  // From (100, 100) to (150, 130) the map follows the finger by 50 and 30, even while the replay
  // is running.
  expect([viewport.matrix.offsetX, viewport.matrix.offsetY]).toEqual([50, 30]);
  gesture('dragend', 150, 130);
  machine.cancelPress();
  frames.run(200);
  gesture('touch', 100, 100);
  gesture('pinchout', 100, 100, { scale: 1.5 });
  expect([viewport.scale, machine.presentation === 'AnimateCreationState', replays.isPlaying]).toEqual([
    1.5,
    true,
    true,
  ]);

  // This time the replay ends while the finger is still dragging. The pan must go on until it is
  // let go, and must then not lead back to a presentation that is over.
  answers.creation = () => modes.creationLeave(map);
  gesture('drag', 120, 100);
  frames.run(3000);
  expect(told).toEqual(['creation']);
  gesture('drag', 130, 100);
  expect(machine.isInState('PanMapState')).toBe(true);
  gesture('dragend', 130, 100);
  expect([machine.isInState('PanMapState'), machine.presentation === 'AnimateCreationState']).toEqual([
    false,
    false,
  ]);
});

test('what blocks the map in the middle of a pan ends the presentation, and later drags do not lead back', () => {
  const { map, modes, machine, gesture } = present('C\n  A');
  modes.sway();
  gesture('touch', 100, 100);
  gesture('drag', 120, 100);
  // The block falls into a pan that was begun out of the swaying, so the way back to it has to be
  // given up as well.
  machine.block();
  machine.unblock();
  expect([machine.presentation === 'OscillateState', map.overlays.isPresented]).toEqual([false, false]);
});

test('flies through the recorded views and back, whatever is recorded meanwhile', () => {
  const { map, modes, frames, told, viewport } = present('C');
  const at = (x: number) => new Matrix(1, 0, 0, 1, x, 0);
  const x = () => viewport.matrix.offsetX;
  // Two views are recorded, at 100 and 200. The third place, 7, is where the user stands when the
  // presentation starts, and where it must come back to.
  for (const place of [100, 200, 7]) {
    viewport.setMatrix(at(place));
    if (place !== 7) recordSlide(map);
  }
  modes.presentationPlay(map);
  // Recorded after the start, this view must not lengthen the presentation that is already
  // playing.
  recordSlide(map);
  frames.run(1000, 20);
  // After 1000 ms the view is halfway between its start and the first recorded place: (7 + 100) /
  // 2 = 53.5.
  expect(x()).toBeCloseTo((7 + 100) / 2);
  frames.run(5100, 20);
  expect([x(), told]).toEqual([7, ['slides']]);

  modes.presentationPlay(map);
  frames.run(2500, 20);
  modes.presentationStop(map);
  frames.run(2500, 20);
  // At 2500 ms the view is past the first place, on its way to 200. Stopping puts it at that goal,
  // where it stays, and adds no second notice.
  expect([x(), told]).toEqual([200, ['slides']]);
});

test('a view that still glides is recorded and played from where it comes to rest', () => {
  const { map, modes, frames, viewport } = present('C');
  viewport.setMatrix(new Matrix(3, 0, 0, 3, 0, 0));
  viewport.resetMatrix();
  frames.run(200, 20);
  recordSlide(map);
  // The glide from scale 3 to 1 is still under way, yet the view is recorded at its goal and not
  // at a scale in between.
  expect(map.viewPresentations[0]?.matrices.at(-1)?.matrix.m11).toBe(1);
  viewport.setMatrix(new Matrix(3, 0, 0, 3, 0, 0));
  viewport.resetMatrix();
  frames.run(200, 20);
  modes.presentationPlay(map);
  frames.run(4100, 20);
  // The same holds for the view to return to: the presentation started in the middle of a glide,
  // and ends at the scale where that glide was heading.
  expect(viewport.scale).toBe(1);
});

test('a recorded view has the same middle in a window of any size', () => {
  const window = new Size(1000, 800);
  const matrix = new Matrix(2, 0, 0, 2, -300, -100);
  const beamer = matrixIn(new Size(500, 1000), { matrix, window });
  const middle = matrix.getCopy().invert().transform(window.toPoint().dividedBy(2));
  // The middle of the first window shows the map point ((500 + 300) / 2, (400 + 100) / 2) = (400,
  // 250). The new window is half as wide, so the scale goes from 2 to 1, and the same point has to
  // lie in its middle, at (250, 500).
  expect([beamer.m11, String(beamer.transform(middle))]).toEqual([1, '250,500']);
  // Without a recorded window there is nothing to convert, and the very same matrix comes back.
  expect(matrixIn(new Size(500, 1000), { matrix })).toBe(matrix);
});

test('the lens flies to what is tapped or lies on the way of an arrow, and on to what is chosen meanwhile', async () => {
  const { map, modes, frames, gesture, key, viewport, topic, replays } = present('C\n  A\nF');
  const { x, y } = topic('A').box.center;
  const isInMiddle = (name: string) =>
    viewport.pageFromMap(topic(name).box.center).equals(viewport.freeMiddle);
  modes.focusLensEnter(map);
  expect([map.overlays.focusLens, map.lastSelected]).toEqual([true, topic('C')]);
  gesture('tap', x, y);
  frames.run(200, 20);
  key('kb_left_down');
  frames.run(200, 20);
  // The arrow was pressed during the flight to A. That flight isn't broken off: after 400 ms it is
  // in its second half, A has been selected at the turning point, and the glass is still shown.
  expect([map.lastSelected, map.overlays.focusLensCenter === null]).toEqual([topic('A'), false]);
  // The rest of the first flight and the whole second one fit in here, as each takes 600 ms.
  frames.run(900, 20);
  expect([isInMiddle('C'), viewport.scale, map.overlays.focusLensCenter]).toEqual([true, 3, null]);
  expect(map.lastSelected).toBe(topic('C'));

  key('kb_right_down');
  frames.run(700, 20);
  expect([isInMiddle('A'), map.lastSelected]).toEqual([true, topic('A')]);
  key('kb_left_down');
  frames.run(100, 20);
  expect(replays.isPlaying).toBe(true);
  // Ending the animation from outside cuts the flight in its first half. The view, the selection
  // and the glass must jump to the goal together, although C would have been selected only at the
  // turning point.
  map.ports.frames.animation.end();
  expect([isInMiddle('C'), map.lastSelected, replays.isPlaying]).toEqual([true, topic('C'), false]);

  key('kb_right_down');
  frames.run(700, 20);
  removeItem(topic('A'));
  // The lens may leave the removed topic some time after `removeItem` has returned, so the test
  // has to wait for the flight before it runs frames.
  await expect.poll(() => replays.isPlaying).toBe(true);
  frames.run(700, 20);
  expect([isInMiddle('C'), map.lastSelected]).toEqual([true, topic('C')]);
  modes.focusLensLeave(map);
  frames.run(1100, 20);
  expect([viewport.scale, map.overlays.focusLens]).toEqual([1, false]);
});

test('topics sway around their places until the user ends it', () => {
  const { modes, frames, shown, topic, saved, machine, key, view } = present('C\n  A');
  const { box } = topic('A');
  const home = box.center;
  const before = saved();
  const place = () => shown(() => box.center);
  modes.sway();
  frames.run(100, 5);
  const distance = place().distanceTo(home);
  expect(distance).toBeGreaterThan(4.9);
  expect(saved()).toBe(before);
  // Coarser frames must not change how far the topic is from its place.
  frames.run(100, 50);
  expect(place().distanceTo(home)).toBeCloseTo(distance);
  key('kb_pageup_down');
  expect(view.blurCanvas).toBe(true);

  machine.quit();
  // Topics are back in their places at once, without another frame being run.
  expect([place().equals(home), machine.presentation === 'OscillateState']).toEqual([true, false]);
  expect(view.blurCanvas).toBe(false);
  for (const wayOut of ['kb_home_down', 'kb_esc_down'] as const) {
    modes.sway();
    frames.run(100, 5);
    expect(place().equals(home)).toBe(false);
    key(wayOut);
    expect(place().equals(home)).toBe(true);
  }
});

test('people who want less motion see the same steps without movement', () => {
  const { map, modes, frames, viewport, shown, topic, replays } = present('C\n  A', true);
  const { box, opacities } = topic('A');
  const home = box.center;
  modes.creationEnter(map);
  frames.run(400, 20);
  // After 400 ms the central topic would still be fading in. With less motion it is whole as soon
  // as its turn comes, but it keeps its 500 ms, so A is still hidden.
  expect(shown(() => [topic('C').opacities[0] ?? 1, opacities[0]])).toEqual([1, 0]);
  frames.run(200, 20);
  // No end is forced on the tie, which means that it appears whole instead of growing.
  expect(shown(() => [opacities[0] ?? 1, box.forcedTieEnd])).toEqual([1, null]);

  modes.sway();
  frames.run(50);
  expect(shown(() => box.center).equals(home)).toBe(true);

  viewport.setMatrix(new Matrix(1, 0, 0, 1, 100, 0));
  recordSlide(map);
  viewport.setMatrix(Matrix.identity);
  modes.presentationPlay(map);
  frames.run(20, 20);
  expect(viewport.matrix.offsetX).toBe(100);
  frames.run(1960, 20);
  // The recorded view is reached in the first frame and then held for the time that the flight
  // would have taken.
  expect(viewport.matrix.offsetX).toBe(100);
  modes.presentationStop(map);

  replays.lens(topic('C'), topic('A'), () => {});
  // The lens gets a chain without steps: the topic is selected and the view set before the call
  // returns, so nothing is left to play.
  expect([map.lastSelected, viewport.scale, replays.isPlaying]).toEqual([topic('A'), 3, false]);
});
