/*
 * Checks that intermediate values of an animation stay inside the callback of display.draw, while
 * the map holds its final values outside it. Each test creates its MapDisplay before it changes
 * the map, because the constructor is what subscribes to the journal: earlier changes would not be
 * animated. After a change, frames.run moves the animation on, and draw then shows the map at that
 * moment. Expectations inside the callback see the passing state, those outside see the real one.
 */
import { expect, test, vi } from 'vitest';
import * as EasingEquations from '../foundation/easing.ts';
import { Point } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { defined } from '../foundation/testing/defined.ts';
import { COMMANDS } from '../history/testing/commands.ts';
import { SeededRandom } from '../history/testing/draw.ts';
import { differences, stateOf } from '../history/testing/mapState.ts';
import { styledMap } from '../history/testing/maps.ts';
import { openShared, openWithHistory } from '../history/testing/openWithHistory.ts';
import { playRandomly, takeTurn } from '../history/testing/randomGame.ts';
import { createRelationship } from '../model/live/commands/createLines.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { detachSelectedTopics } from '../model/live/commands/reparent.ts';
import { recordThrow } from '../model/live/edit.ts';
import { setParent } from '../model/live/items/topicTree.ts';
import { selectVisible } from '../model/live/selection.ts';
import { mapRecord } from '../model/live/storage/saveMap.ts';
import { select } from '../model/live/testing/commands.ts';
import { NOT_BY_USER } from '../sharing/values.ts';
import type { CanvasPen } from './canvas/canvasPen.ts';
import { mapPictureOf } from './frame/painter.ts';
import { MapDisplay } from './mapDisplay.ts';

/** A pen that draws nothing. */
const noPen = new Proxy({}, { get: () => () => {} }) as CanvasPen;
// The page's own pictures are missing.
vi.stubGlobal('document', { getElementById: () => null });
vi.stubGlobal('HTMLImageElement', class {});
/**
 * Reaches from -1e6 to 1e6 on both axes, so that items are not skipped for lying outside the area
 * to draw.
 */
const EVERYWHERE = new Rect(-1e6, -1e6, 2e6, 2e6);

test.each([0, 1, 2])(
  'the map has the same values before, during and after every frame, whatever is animated: seed %i',
  (seed) =>
    playRandomly({
      seed,
      turns: 40,
      async play(turns) {
        const opened = openWithHistory(styledMap(seed % 28));
        const { map, frames } = opened;
        const display = new MapDisplay(map);
        for (const turn of turns) {
          // Each turn has its own seed, so its random choices don't depend on how many numbers
          // earlier turns have drawn.
          const draw = new SeededRandom(turn.seed);
          takeTurn(opened, turn, draw);
          // Lets pictures load.
          await new Promise((resolve) => setTimeout(resolve, 0));
          // Taken after the turn but before its first frame: what every following frame has to
          // give back.
          const [state, saved] = [stateOf(map), mapRecord(map)];
          // Half of the time, the next turn interrupts the animations of this one.
          const time = draw.below(2) ? 1000 : draw.below(300);
          // With 1000 this makes 25 steps of 40 ms. A time of 0 is possible too: then the next
          // turn follows without any frame between.
          for (let t = 0; t < time; t += 40) {
            frames.run(40, 40);
            display.draw(() => mapPictureOf(map).draw(noPen, EVERYWHERE));
            // The state may differ by rounding, as lines and outlines are recalculated after a
            // frame; the record to be saved must be equal exactly.
            expect(differences(state, stateOf(map), 0.001)).toEqual([]);
            expect(mapRecord(map)).toEqual(saved);
          }
          if (time === 1000) expect(display.isAnimating).toBe(false);
        }
      },
    }),
);

test('a value that is first read while a frame is drawn stays the same', () => {
  const { map, stack } = openWithHistory(styledMap(0));
  const display = new MapDisplay(map);
  selectVisible(map, map.topics);
  deleteSelected(map);
  stack.undo();
  const saved = mapRecord(map);
  // No frame has run since the undo, so an animation started by it is still at 0 ms when these
  // values are read.
  display.draw(() => map.topics.map(({ font, note }) => [font.size.getValue(), note.html.getValue()]));
  expect(mapRecord(map)).toEqual(saved);
});

test.each(['createTopic', 'move', 'moveSeveral', 'reparent'])(
  'own steps, undo and redo are also animated in a shared map: %s',
  (name) => {
    const { mine } = openShared(styledMap(0));
    const { map, frames, stack, comeToRest } = mine;
    const display = new MapDisplay(map);
    const look = () => map.topics.map(({ box, opacities }) => `${box.center} ${opacities}`);
    for (const step of [
      () => COMMANDS[name]?.(mine, new SeededRandom(0)),
      () => stack.undo(),
      () => stack.redo(),
    ]) {
      step();
      // Read outside draw, so this is already the final look, although the animation has just
      // begun.
      const end = look();
      frames.run(100, 50);
      // Also fails if a step does nothing, for instance because its command isn't found: the frame
      // then looks like the end.
      display.draw(() => expect(look()).not.toEqual(end));
      comeToRest();
    }
  },
);

test('no frame shows topics on each other in a circle when somebody else hangs the former parent on a topic that is just detached', () => {
  const { map, frames, topic } = openWithHistory('C\n  A\n    B\n      D');
  const display = new MapDisplay(map);
  select(map, 'B');
  detachSelectedTopics(map);
  frames.run(40, 40);
  // B was a child of A until now. If a frame still gave B its former parent, B would hang on A, A
  // on D and D on B.
  map.journal.record(NOT_BY_USER, 'sync', () => setParent(topic('A'), topic('D')));
  display.draw(() => expect(topic('B').parent).toBe(null));
});

test('a thrown item is shown on its way, while the map has its final place', () => {
  const { map, frames, topic } = openWithHistory('C\n  A\n  B');
  const display = new MapDisplay(map);
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  const placeOfA = () => topic('A').box.center.x;
  const placeOfHandle = () => {
    // The curve is derived from the control points, so it has to be recalculated both inside and
    // outside a frame before it is read.
    line.recalculate();
    return line.bezier.getControlPoint(1).x;
  };
  const moveA = (x: number) => topic('A').box.setCenter(new Point(x, 0));
  const moveHandle = (x: number) => {
    line.setControlPoint(1, new Point(x, 500));
    line.setControlPointAutomatic(1, false);
  };
  for (const [moveTo, place] of [
    [moveA, placeOfA],
    [moveHandle, placeOfHandle],
  ] as const) {
    moveTo(1000);
    recordThrow(map, { duration: 100, ease: EasingEquations.linear }, () => moveTo(2000));
    const seen: number[] = [];
    for (let t = 0; t < 4; t++) {
      expect(Math.round(place())).toBe(2000);
      display.draw(() => seen.push(Math.round(place() / 100)));
      // Four runs make 120 ms, longer than the throw of 100 ms, so the throw of A is over before
      // the handle is moved.
      frames.run(30, 30);
    }
    // In hundreds: at 0, 30, 60 and 90 ms, the linear way from 1000 to 2000 has reached 1000,
    // 1300, 1600 and 1900.
    expect(seen).toEqual([10, 13, 16, 19]);
  }
});
