/** Replays how the map was created: shows one item after the other, and before each topic the tie that leads to it. */

import { fadingIn } from '../../animation/fades.ts';
import { interpolatedPoint, interpolatedPolar } from '../../animation/tweens.ts';
import { interpolated } from '../../animation/viewMatrix.ts';
import { quadEaseInOut } from '../../foundation/easing.ts';
import type { Matrix } from '../../foundation/geometry/matrix.ts';
import { PolarPoint } from '../../foundation/geometry/point.ts';
import { isRelationship, isTopic, type MapItem } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { allItems, dependenciesOf } from '../../model/live/walks.ts';
import { nearestTurn } from '../../view2d/motion/gliding.ts';
import type { DisplayLayer, PassingFrame } from '../../view2d/passing.ts';
import type { Viewport } from '../../view2d/viewport.ts';
import { type Chain, type ChainEnd, type ChainStep, runChain } from './chain.ts';

/** In milliseconds: for the view, for the tie to a topic, for the topic or a boundary, and for a relationship. */
const VIEW_MS = 1000;
const TIE_MS = 500;
const ITEM_MS = 500;
const LINE_MS = 1000;

interface Scene {
  readonly duration: number;
  /** What a frame shows of the item, some milliseconds after the scene has begun. */
  show(frame: PassingFrame, elapsed: number): void;
}

const growTie = (topic: Topic): Scene => ({
  duration: TIE_MS,
  show(frame, elapsed) {
    const { tie } = topic.box;
    frame.fade(topic, 0, null);
    if (tie) frame.reach(topic, interpolatedPoint(tie.from, tie.to, elapsed, TIE_MS));
  },
});

const fadeIn = (item: MapItem): Scene => ({
  duration: ITEM_MS,
  show(frame, elapsed) {
    const [rest, tie] = fadingIn(elapsed, ITEM_MS);
    frame.fade(item, rest, isTopic(item) ? null : tie);
  },
});

/** A relationship begins as a dot at its start, with handles that make it straight. */
const STRAIGHT = [new PolarPoint(0, 1), new PolarPoint(Math.PI, 1)] as const;

const growLine = (line: Relationship): Scene => ({
  duration: LINE_MS,
  show(frame, elapsed) {
    const { bezier } = line;
    const { startPoint, endPoint } = bezier;
    const handle = (cp: 1 | 2) => {
      const start = STRAIGHT[cp - 1] ?? STRAIGHT[0];
      return interpolatedPolar(start, nearestTurn(bezier.getOffset(cp), start), elapsed, LINE_MS);
    };
    frame.fade(line, null, null);
    frame.bend(line, handle(1), handle(2));
    frame.reach(line, interpolatedPoint(startPoint, endPoint, elapsed, LINE_MS));
  },
});

function scenesOf(item: MapItem): Scene[] {
  if (isRelationship(item)) return [growLine(item)];
  return isTopic(item) && item.parent ? [growTie(item), fadeIn(item)] : [fadeIn(item)];
}

type FilmViewport = Pick<Viewport, 'getCurrentMatrix' | 'matrixToAll' | 'setMatrix' | 'windowSize'>;

/** Moves the view until the whole map is visible, since items may appear anywhere. Stops if the user moves the map meanwhile. */
function* showAll(viewport: FilmViewport, wantsLessMotion: boolean): Generator<ChainStep> {
  const to = viewport.matrixToAll;
  if (!to) return;
  const from = viewport.getCurrentMatrix();
  let here = from;
  const show = (matrix: Matrix) => {
    if (!here.equals(viewport.getCurrentMatrix())) return;
    viewport.setMatrix(matrix);
    here = matrix;
  };
  if (wantsLessMotion) show(to);
  else {
    yield {
      duration: VIEW_MS,
      movesView: true,
      isForShow: true,
      frame: (elapsed) => show(interpolated(from, to, quadEaseInOut(elapsed, 0, 1, VIEW_MS))),
      end: () => show(to),
    };
  }
}

/**
 * What other users change meanwhile shows at once, and items that they delete are skipped; but a new item appears only after the
 * one that it is attached to. Hidden items take their time too.
 */
export function replayCreation(
  map: MindMap,
  display: DisplayLayer,
  viewport: FilmViewport,
  wantsLessMotion: boolean,
  onEnd: (how: ChainEnd) => void,
): Chain {
  const waiting = new Set(allItems(map));
  const stopListening = map.journal.onChange(({ created }) => {
    for (const item of created)
      if (dependenciesOf(item).some((dependency) => waiting.has(dependency))) waiting.add(item);
  });
  let now: ((frame: PassingFrame) => void) | undefined;

  function* steps(): Generator<ChainStep> {
    let size = String(viewport.windowSize);
    yield* showAll(viewport, wantsLessMotion);
    display.show((frame) => {
      for (const item of waiting) frame.fade(item, 0, 0);
      now?.(frame);
    });
    for (const item of waiting) {
      if (!map.getItem(item.id)) continue;
      // Somebody has turned the device.
      if (size !== String(viewport.windowSize)) yield* showAll(viewport, wantsLessMotion);
      size = String(viewport.windowSize);
      // For people who want less motion, the whole item appears at once when its turn comes.
      if (wantsLessMotion) waiting.delete(item);
      for (const { duration, show } of scenesOf(item)) {
        const showAt = (elapsed: number) => {
          const inScene = Math.min(elapsed, duration);
          if (!wantsLessMotion) now = (frame) => show(frame, inScene);
        };
        showAt(0);
        yield { duration, isForShow: true, frame: showAt };
      }
      waiting.delete(item);
      now = undefined;
    }
  }

  return runChain(map.ports.frames.animation, steps(), (how) => {
    stopListening();
    display.show(null);
    onEnd(how);
  });
}
