/** Animates relationships that are led another way because something near them has changed. */

import { interpolatedPolar } from '../../animation/tweens.ts';
import type { PolarPoint } from '../../foundation/geometry/point.ts';
import { isAlive, isMapItem, isRelationship, type MapItem, MapObject } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { offsetsOn } from '../../model/live/relationships/relationshipRoute.ts';
import { nearestTurn } from './gliding.ts';
import type { Transition } from './makingRoom.ts';

export function moveReroutedLines({ notes, created }: MapChange): Transition | undefined {
  // New lines have no earlier route to start from, and deleted ones are no longer drawn.
  const lines = [...notes.changedObjects]
    .filter(isLine)
    .filter((line) => !created.has(line) && isAlive(line));
  // Keeps the order of `lines`, so that the index below pairs each old route with its line.
  const before = notes.asBefore(() => lines.map(({ route: way }) => way));
  // Routes are compared by identity, and a line without one both before and now drops out.
  const turns = lines
    .map((line, i) => ({ line, from: before[i] ?? null, to: line.route }))
    .filter(({ from, to }) => from !== to);
  if (turns.length === 0) return undefined;
  return (values, part) => {
    for (const { line, from, to } of turns) {
      // Worked out anew in each frame, not once in advance: the offsets depend on the line, whose
      // ends may have been moved earlier in the same frame.
      const shape = line.relationshipShape.getValue();
      const [start1, start2] = offsetsOn(from, line, shape);
      const [end1, end2] = offsetsOn(to, line, shape);
      const handle = (cp: 1 | 2, start: PolarPoint, end: PolarPoint) => {
        // A control point that isn't automatic keeps its offset. It is still handed over, because
        // `bend` sets both points.
        if (!line[`control${cp}polar`].isAutomatic()) return line.bezier.getOffset(cp);
        return interpolatedPolar(nearestTurn(start, end), end, part, 1);
      };
      values.bend(line, handle(1, start1, end1), handle(2, start2, end2));
    }
  };
}

/**
 * The order matters: `isRelationship` expects a map item, while the changed objects can be of
 * other kinds.
 */
const isLine = (owner: object): owner is Relationship =>
  owner instanceof MapObject && isMapItem(owner) && isRelationship(owner as MapItem);
