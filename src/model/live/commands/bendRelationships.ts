import type { MapPoint } from '../../../foundation/geometry/point.ts';
import { EditKind } from '../../properties/edits.ts';
import { ValueType } from '../../properties/fieldKinds.ts';
import { edit } from '../edit.ts';
import type { Relationship } from '../items/relationship.ts';
import type { MindMap } from '../map.ts';
import type { OpenStep } from '../ports.ts';

export interface RelationshipHandle {
  relationship: Relationship;
  /** 1 belongs to the start, 2 to the end. */
  controlPoint: 1 | 2;
}

type ControlPoint = RelationshipHandle['controlPoint'];

/** The kind of edit that moves each control point. */
export const BEND_KINDS: Readonly<Record<ControlPoint, EditKind>> = {
  1: EditKind.property_Change_Relation_ControlPoint1,
  2: EditKind.property_Change_Relation_ControlPoint2,
};

const BOTH: readonly ControlPoint[] = [1, 2];

export interface Bend {
  /** The control point relative to its end, as it is stored. */
  readonly value: string;
  readonly isAuto: boolean;
}

export function readBend({ relationship, controlPoint }: RelationshipHandle): Bend {
  const cell = controlPoint === 1 ? relationship.control1polar : relationship.control2polar;
  return { value: String(relationship.bezier.getOffset(controlPoint)), isAuto: cell.isAutomatic() };
}

/**
 * The control points that are fixed when the user drags this one. A line that is led around texts would change its course if its
 * other control point stayed automatic, so that one is fixed where it is.
 */
export const handlesFixedWith = ({ relationship, controlPoint }: RelationshipHandle): RelationshipHandle[] =>
  (relationship.route ? BOTH : [controlPoint]).map((each) => ({ relationship, controlPoint: each }));

/** Records in the step that a control point has moved. */
export function recordBend(step: OpenStep, handle: RelationshipHandle, before: Bend): void {
  step.addProperty(handle.relationship, {
    kind: BEND_KINDS[handle.controlPoint],
    propertyType: ValueType.complex,
    oldIsAuto: before.isAuto,
    oldValue: before.value,
    ...readBend(handle),
  });
}

/** Moves control points of the selected relationships by keyboard: both together bend a line to a bow, one alone to an S. */
export function bendSelected(map: MindMap, offset: MapPoint, which: readonly ControlPoint[]): void {
  const handles = map.selectedRelationships.flatMap((relationship) => {
    // The line may be out of date, since several keys may be pressed between two frames.
    relationship.recalculate();
    // All places are read first, since moving one control point also moves the other.
    const taken = relationship.route ? BOTH : which;
    return taken.map((controlPoint) => {
      const place = relationship.bezier.getControlPoint(controlPoint);
      return { relationship, controlPoint, place: which.includes(controlPoint) ? place.plus(offset) : place };
    });
  });
  const [first] = handles;
  if (!first) return;
  edit(map, BEND_KINDS[first.controlPoint], (step) => {
    for (const { place, ...handle } of handles) {
      const before = readBend(handle);
      handle.relationship.setControlPoint(handle.controlPoint, place);
      handle.relationship.setControlPointAutomatic(handle.controlPoint, false);
      recordBend(step, handle, before);
    }
  });
}
