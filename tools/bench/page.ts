/** The part of the measurements that runs in the browser. */
import { Point } from '../../src/foundation/point.ts';
import { RectF } from '../../src/foundation/rect.ts';
import { createSettings } from '../../src/foundation/settings.ts';
import { pageClock } from '../../src/foundation/timers.ts';
import { getIntersectedPTopic } from '../../src/model/live/hitTests.ts';
import { GlobalLibrary } from '../../src/model/live/library.ts';
import { openMap } from '../../src/model/live/loadMap.ts';
import type { PMapDocument } from '../../src/model/live/map.ts';
import type { MapPorts } from '../../src/model/live/ports.ts';
import { GlobalStyleLibrary } from '../../src/model/live/styleLibrary.ts';
import { RecordingStack } from '../../src/model/live/testing/fakePorts.ts';
import { pictureLibraries } from '../../src/model/properties/library/libraries.ts';
import { styleLibrary } from '../../src/model/properties/styles/library.ts';
import { fromJson, toJson } from '../../src/model/records/kit.ts';
import { mapSchema } from '../../src/model/records/mapDocument.ts';
import { FrameLoop, pageFrames } from '../../src/presentation/liveliness/frameLoop.ts';
import { CanvasPen } from '../../src/view2d/canvasPen.ts';
import { drawMap, pictureOf } from '../../src/view2d/painter.ts';
import { PictureStore } from '../../src/view2d/pictureStore.ts';
import { type Pane, Surface } from '../../src/view2d/surface.ts';
import { TextMeasurer } from '../../src/view2d/textMeasurer.ts';
import { matrixToFit, Viewport } from '../../src/view2d/viewport.ts';
import { largeMap } from './largeMap.ts';
import { recordOn, replay } from './replay.ts';

const PANE: Pane = { width: 1440, height: 900, ratio: 1 };

export function createPorts(): MapPorts {
  const settings = createSettings();
  const frames = new FrameLoop({
    frames: pageFrames,
    clock: pageClock,
    draw: () => {},
    report: (error) => {
      throw error;
    },
  });
  return {
    settings,
    surroundings: { clock: pageClock, iOS: false, enrichmentIsOn: () => false },
    frames,
    measurer: new TextMeasurer(),
    page: { onSelectionChanged: () => {}, onPropertyChanged: () => {}, onBackendEvent: () => {} },
    pictures: new PictureStore({ settings, askHost: () => {}, needsRender: () => {} }),
    library: new GlobalLibrary(pictureLibraries(), settings),
    styles: new GlobalStyleLibrary(styleLibrary(), settings),
    activeMapKey: () => 'bench',
    user: () => ({ id: '' as never, name: 'Bench', color: '0x000000ff' }),
    partsFor: (map) => ({ stack: new RecordingStack(), screen: new Viewport(map, () => PANE) }),
  };
}

/** The middle of several runs, in milliseconds, each in a frame of its own so that the browser paints in between. */
async function timeOf(work: (run: number) => void, runs = 31): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs; run++) {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    work(run);
    times.push(performance.now() - start);
  }
  return times.sort((a, b) => a - b)[runs >> 1] ?? Number.NaN;
}

export interface FrameTimes {
  frame: number;
  bare: number;
}

/** Places of the view while it is dragged; both measurements go through the same ones. */
const DRAG = Array.from({ length: 8 }, (_, i) => 7 * i);

/** `zoom` is relative to the whole map in view. */
async function panningFrame(map: PMapDocument, zoom: number): Promise<FrameTimes> {
  const { pen } = surface;
  const { context } = pen;
  const viewAt = (x: number) => ({
    matrix: matrixToFit(map, PANE)
      .translate(x, 0)
      .scaleAt(zoom, zoom, PANE.width / 2, PANE.height / 2),
    pane: PANE,
  });
  const views = DRAG.map(viewAt);
  const picture = pictureOf(map);
  const recordings = views.map((view) => {
    const recorder = recordOn(context);
    drawMap(new CanvasPen(recorder.context), map, view, picture);
    return recorder.calls;
  });
  const at = <T>(list: readonly T[], run: number) => list[run % list.length] as T;
  const frame = await timeOf((run) => drawMap(pen, map, at(views, run), picture));
  const bare = await timeOf((run) => replay(context, at(recordings, run)));
  return { frame, bare };
}

const surface = new Surface(document.createElement('canvas'));

export async function measure(count: number) {
  surface.resize(PANE);
  document.body.replaceChildren(surface.canvas);
  const ports = createPorts();
  const text = JSON.stringify(toJson(mapSchema, largeMap(count, ports.styles.startStyle())));
  let map!: PMapDocument;
  const opening = await timeOf(() => {
    map = openMap(ports, fromJson(mapSchema, JSON.parse(text)));
    drawMap(surface.pen, map, { matrix: matrixToFit(map, PANE), pane: PANE });
  }, 3);
  const whole = await panningFrame(map, 1);
  const tenth = await panningFrame(map, Math.sqrt(10));
  const rect = map.topics[count >> 1]?.box.rect ?? RectF.empty;
  const hit = await timeOf((run) => {
    for (let i = 0; i < 20; i++) getIntersectedPTopic(map, new Point(rect.left + run * 20 + i, rect.top + 3));
  });
  return { opening, whole, tenth, hit: hit / 20 };
}
