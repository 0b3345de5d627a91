/** The part of the measurements that runs in the browser. All times are milliseconds. */

import { FrameLoop, pageFrames } from '../../src/animation/frameLoop.ts';
import { Point } from '../../src/foundation/geometry/point.ts';
import { Guid } from '../../src/foundation/guid.ts';
import { createSettings } from '../../src/foundation/settings.ts';
import { pageClock } from '../../src/foundation/timers.ts';
import { createHistory } from '../../src/history/history.ts';
import { edit } from '../../src/model/live/edit.ts';
import { topicAt } from '../../src/model/live/hitTests.ts';
import type { MindMap } from '../../src/model/live/map.ts';
import { GlobalLibrary } from '../../src/model/live/pictures/pictureLibrary.ts';
import type { MapPorts } from '../../src/model/live/ports.ts';
import { openMap } from '../../src/model/live/storage/loadMap.ts';
import { mapRecord } from '../../src/model/live/storage/saveMap.ts';
import { GlobalStyleLibrary } from '../../src/model/live/styles/styleLibrary.ts';
import { PropertyId } from '../../src/model/properties/edits.ts';
import { pictureLibraries } from '../../src/model/properties/library/libraries.ts';
import { styleLibrary } from '../../src/model/properties/styles/builtInStyles.ts';
import { mapSchema } from '../../src/model/records/mapDocument.ts';
import { fromJson, toJsonText } from '../../src/model/records/schema.ts';
import { CanvasPen } from '../../src/view2d/canvas/canvasPen.ts';
import { PictureStore } from '../../src/view2d/canvas/pictureStore.ts';
import { type Pane, Surface } from '../../src/view2d/canvas/surface.ts';
import { TextMeasurer } from '../../src/view2d/canvas/textMeasurer.ts';
import { drawMap, type FrameView, mapPictureOf } from '../../src/view2d/frame/painter.ts';
import { matrixToFit } from '../../src/view2d/frame/sight.ts';
import { renderPng } from '../../src/view2d/renderPng.ts';
import { Viewport } from '../../src/view2d/viewport.ts';
import { largeMap } from './largeMap.ts';
import { recordOn, replay } from './replay.ts';

const PANE: Pane = { width: 1440, height: 900, ratio: 1 };

/**
 * One canvas serves all the measurements that draw to the screen. It is put into the document so
 * that the browser has to show what is drawn on it.
 */
const surface = new Surface(document.createElement('canvas'));
surface.resize(PANE);
document.body.append(surface.canvas);

/**
 * Surroundings for a map without an editor around it: notifications go nowhere, and the frame loop
 * is given a `draw` that does nothing. A picture on the canvas thus comes from the explicit
 * `drawMap` calls below, and frames of the loop don't add drawing to the times.
 */
function createPorts(): MapPorts {
  const settings = createSettings();
  const ignore = () => {};
  return {
    settings,
    surroundings: { clock: pageClock, iOS: false, enrichmentIsOn: () => false },
    frames: new FrameLoop({ frames: pageFrames, clock: pageClock, draw: ignore, report: console.error }),
    measurer: new TextMeasurer(),
    ui: { onSelectionChanged: ignore, onPropertyChanged: ignore, onBackendEvent: ignore },
    pictures: new PictureStore({ settings, askHost: ignore, debug: ignore, needsRender: ignore }),
    library: new GlobalLibrary(pictureLibraries(), settings),
    styles: new GlobalStyleLibrary(styleLibrary(), settings),
    activeMapKey: () => '',
    user: () => ({ id: Guid.empty, name: '', color: '0x000000ff' }),
    // Called for a map, so each one gets a history and a viewport of its own, though the other
    // ports are shared.
    partsFor: (map) => ({
      stack: createHistory(map, console.error),
      viewport: new Viewport(map, () => PANE),
    }),
  };
}

/**
 * The median of several runs, each in a frame of its own, so that the browser paints in between. Works that are
 * to be compared take turns: whatever else keeps the computer busy then slows them all.
 */
async function timesOf(works: readonly ((run: number) => void)[], runs = 31): Promise<number[]> {
  const times = works.map((): number[] => []);
  for (let run = 0; run < runs; run++) {
    // With two works the order is first, second, first, second, each after waiting for a new
    // frame. A work must be synchronous, since the clock is read as soon as it returns; a promise
    // from it would not be awaited.
    for (const [i, work] of works.entries()) {
      await new Promise(requestAnimationFrame);
      const start = performance.now();
      work(run);
      times[i]?.push(performance.now() - start);
    }
  }
  // The middle of the sorted times: index 15 of 31, or index 2 of 5. A few slow runs therefore
  // don't move the result, as they would an average.
  return times.map((each) => each.sort((a, b) => a - b)[runs >> 1] ?? Number.NaN);
}

/**
 * Leaving out `runs` passes undefined on, which makes the default of `timesOf` apply.
 */
async function timeOf(work: (run: number) => void, runs?: number): Promise<number> {
  const [time = Number.NaN] = await timesOf([work], runs);
  return time;
}

/** `zoom` is relative to the whole map in view; `x` is how far the map has been dragged, in page pixels. */
function viewOf(map: MindMap, zoom: number, x = 0): FrameView {
  const matrix = matrixToFit(map, PANE).translate(x, 0);
  // Scaling around the middle of the pane keeps the same part of the map in the centre. A zoom of
  // √10, about 3.16, shrinks both sides of the visible part by that factor, and so leaves a tenth
  // of the area.
  return { matrix: matrix.scaleAt(zoom, zoom, PANE.width / 2, PANE.height / 2), pane: PANE };
}

/** A frame while the map is dragged, and the canvas calls of the same frame without the program around them. */
async function panningFrame(map: MindMap, zoom: number): Promise<{ frame: number; bare: number }> {
  const { pen } = surface;
  const picture = mapPictureOf(map);
  // Five places of a drag, 7 pixels apart, so that successive frames differ as they do under a
  // moving hand.
  const views = [0, 7, 14, 21, 28].map((x) => viewOf(map, zoom, x));
  // The second time shows how the picture is drawn from then on.
  for (const view of views) drawMap(pen, map, view, picture);
  // The recorder draws on the real context as well as noting the calls, so recording happens
  // before the timing and its cost stays out of it. The same `picture` is used as in the timed
  // frames.
  const recordings = views.map((view) => {
    const { context, calls } = recordOn(pen.context);
    drawMap(new CanvasPen(context), map, view, picture);
    return calls;
  });
  // Goes round the list: run 7 takes entry 2, the view dragged by 14 pixels. Both works get the
  // same run number, so a frame is compared with the calls of exactly that view.
  const at = <T>(list: readonly T[], run: number) => list[run % list.length] as T;
  const [frame = Number.NaN, bare = Number.NaN] = await timesOf([
    (run) => drawMap(pen, map, at(views, run), picture),
    (run) => replay(pen.context, at(recordings, run)),
  ]);
  return { frame, bare };
}

export async function measure(count: number): Promise<Record<string, number>> {
  const ports = createPorts();
  // Building the map and turning it into text happens once and isn't timed. What is timed as
  // opening starts from this text.
  const text = toJsonText(mapSchema, largeMap(count, ports.styles.startStyle()));
  let map = openMap(ports, fromJson(mapSchema, JSON.parse(text)));
  // Each run replaces `map`, and the one opened last is used by all the measurements that follow.
  // The opening before this one stays untimed.
  const opening = await timeOf(() => {
    map = openMap(ports, fromJson(mapSchema, JSON.parse(text)));
    drawMap(surface.pen, map, viewOf(map, 1));
  }, 5);
  const whole = await panningFrame(map, 1);
  const tenth = await panningFrame(map, Math.sqrt(10));

  // A topic from the middle of the list, number 500 of 1,000. The first topic stands in when there
  // is none at that index.
  const topic = map.topics[count >> 1] ?? map.topics[0];
  if (!topic) throw new Error('The map is empty');
  const { left, top } = topic.box.rect;
  // A row of points 3 units apart, just below the upper edge of the topic. It starts 100 units to
  // the left of it, so the first points lie outside the box and point 34 is the first inside.
  const points = Array.from({ length: 100 }, (_, i) => new Point(left - 100 + 3 * i, top + 3));
  const hitTests = await timeOf(() => {
    for (const point of points) topicAt(map, point);
  });
  const near = viewOf(map, Math.sqrt(10));
  // The text contains the run number, so each run sets another text than the one before. The undo
  // brings the old one back, which lets each run start from the same map. Animations are ended
  // before the second drawing.
  const editing = await timeOf((run) => {
    edit(map, PropertyId.property_Change_Topic_Text, () => topic.text.editValue(`text ${run}`));
    drawMap(surface.pen, map, near);
    map.stack.undo();
    ports.frames.animation.end();
    drawMap(surface.pen, map, near);
  });
  const saving = await timeOf(() => {
    // The thumbnail is handed over as a function and rendered within the timed work, so the figure
    // covers the picture, the record and the text.
    toJsonText(mapSchema, mapRecord(map, { thumbnail: () => renderPng(map, { width: 256, height: 256 }) }));
  }, 5);

  // The order here is the order of the columns. Keys must differ, hence the trailing space in
  // those for a tenth of the map. A ratio of 2 means that a frame takes twice as long as its bare
  // canvas calls.
  return {
    opening,
    'whole map': whole.frame,
    bare: whole.bare,
    ratio: whole.frame / whole.bare,
    'a tenth': tenth.frame,
    'bare ': tenth.bare,
    'ratio ': tenth.frame / tenth.bare,
    'hit test': hitTests / points.length,
    'edit, undo': editing,
    saving,
  };
}
