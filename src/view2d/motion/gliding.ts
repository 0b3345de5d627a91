/** The animations for changed places, colours and numbers, which reach their new value gradually. */

import { interpolatedColor } from '../../animation/colorTween.ts';
import { CHANGE_MS, interpolatedNumber, interpolatedPolar, pointBy } from '../../animation/tweens.ts';
import { HSLColor } from '../../foundation/colors/colors.ts';
import { quadEaseInOut } from '../../foundation/easing.ts';
import { Bezier } from '../../foundation/geometry/bezier.ts';
import { type MapPoint, PolarPoint } from '../../foundation/geometry/point.ts';
import { isRelationship } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import type { Cell } from '../../model/properties/cell.ts';
import { changedItems } from './changedItems.ts';
import type { Motion, MotionStage } from './motion.ts';
import { isStillAt } from './overtaken.ts';

const duration = CHANGE_MS;

/** Sets one intermediate value. */
type ShowValues = MotionStage['show'];

const allTogether = (steps: readonly ShowValues[], inAll = duration): readonly MotionStage[] =>
  steps.length === 0
    ? []
    : [
        {
          duration: inAll,
          show(values, elapsed) {
            for (const step of steps) step(values, elapsed);
          },
        },
      ];

/** Moves topics and control points to their new places. After a swipe, `flight` says how. */
export const glide: Motion = (changes, map) => {
  const path = changes.flight ?? { ease: quadEaseInOut, duration };
  const between: Between = (from, to, elapsed) => pointBy(path.ease)(from, to, elapsed, path.duration);
  const steps = [...topicSteps(changes, between), ...handleSteps(changes, between)];
  return allTogether([...steps, ...transparencySteps(changes, map)], path.duration);
};

type Between = (from: MapPoint, to: MapPoint, elapsed: number) => MapPoint;

function topicSteps({ boxes, hidden }: MapChange, between: Between): ShowValues[] {
  const steps = Array.from(boxes, ([topic, before]): ShowValues => {
    const [from, to] = [before.getCenter(), topic.box.center];
    return (values, elapsed) => {
      // The user may have started to drag it meanwhile.
      if (isStillAt(topic, to)) values.place(topic, between(from, to, elapsed));
    };
  });
  // Topics that are hidden at their new place stay visible on the way there.
  const shown = Array.from(
    hidden,
    (item): ShowValues =>
      (values) =>
        values.value(item.visible, true),
  );
  return [...steps, ...shown];
}

function handleSteps(changes: MapChange, between: Between): ShowValues[] {
  return [...changedItems(changes)].filter(isRelationship).flatMap((line) => {
    return ([1, 2] as const).flatMap((cp): ShowValues[] => {
      const cell = cp === 1 ? line.control1polar : line.control2polar;
      const before = changes.cells.get(cell);
      // The value may be the same, and only no longer automatic.
      if (!before || before.value === cell.getValue()) return [];
      const from = before.isAutomatic ? null : PolarPoint.parseOptional(String(before.value));
      const way = line.getControlPointPath(cp, from ?? null, line.bezier.getOffset(cp));
      const end = cell.getValue();
      return [
        (_, elapsed) => cell.getValue() === end && line.setControlPoint(cp, between(way.p1, way.p2, elapsed)),
      ];
    });
  });
}

function transparencySteps({ cells }: MapChange, map: MindMap): ShowValues[] {
  return [map.bgimageTransparency, map.fgimageTransparency].flatMap((cell): ShowValues[] => {
    const before = Number(cells.get(cell as Cell<unknown>)?.value);
    if (Number.isNaN(before)) return [];
    const show: ShowValues = (values, elapsed) =>
      values.value(cell, Math.trunc(interpolatedNumber(before, cell.getValue(), elapsed, duration)));
    return [show];
  });
}

const COLORS: ReadonlySet<string> = new Set(['fillColor', 'lineColor', 'fontColor', 'bgColor']);

/** Blends changed colours, also of items that follow the colour of another one. */
export const blend: Motion = ({ cells }) => {
  /** Cells by their old and new colour, since most change from the same colour to the same other one. */
  const paths = new Map<string, { from: HSLColor; to: HSLColor; cells: Cell<unknown>[] }>();
  for (const [cell, { value }] of cells) {
    if (!COLORS.has(cell.name)) continue;
    const [from, to] = [String(value), String(cell.getValue())];
    const way = paths.get(`${from} ${to}`) ?? {
      from: HSLColor.fromHex(from),
      to: HSLColor.fromHex(to),
      cells: [],
    };
    paths.set(`${from} ${to}`, way);
    way.cells.push(cell);
  }
  return allTogether(
    Array.from(
      paths.values(),
      ({ from, to, cells: colored }): ShowValues =>
        (values, elapsed) => {
          const color = interpolatedColor(from, to, elapsed, duration).toHex();
          for (const cell of colored) values.value(cell, color);
        },
    ),
  );
};

/** New relationships begin as a flat curve, which bends to their control points. */
export const grow: Motion = ({ created }) =>
  allTogether(
    [...created].filter(isRelationship).map((line): ShowValues => {
      const [start1, start2] = [Bezier.previewOffset(), Bezier.previewOffset()];
      // A relationship from an item to itself is an open loop from the beginning.
      if (line.isLoop) start2.turnBy(-Math.PI / 2);
      const end1 = nearestTurn(line.bezier.getOffset(1), start1);
      const end2 = nearestTurn(line.bezier.getOffset(2), start2);
      return (values, elapsed) =>
        values.bend(
          line,
          interpolatedPolar(start1, end1, elapsed, duration),
          interpolatedPolar(start2, end2, elapsed, duration),
        );
    }),
  );

const ROUND = 2 * Math.PI;

/** The same offset, with its angle changed by full turns until it is nearest to that of `from`. */
export const nearestTurn = ({ angle, distance }: PolarPoint, from: PolarPoint): PolarPoint =>
  new PolarPoint(angle - ROUND * Math.round((angle - from.angle) / ROUND), distance);
