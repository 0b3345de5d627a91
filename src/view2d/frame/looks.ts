/** For each kind of item: the area that it covers in the map's picture, and the function that draws it. */
import { isPointInPolygon } from '../../foundation/geometry/hull.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { lineWidth } from '../../model/live/measures/penWidths.ts';
import { cornersOf } from '../../model/live/relationships/relationshipLine.ts';
import type { BoundaryOutline } from '../../shapes/boundaryOutlines.ts';
import { drawBoundary, drawInside } from '../items/drawBoundary.ts';
import { drawRelationship } from '../items/drawRelationship.ts';
import { drawTie, type TieDrawing, tieDrawing } from '../items/drawTie.ts';
import { drawTopic } from '../items/drawTopic.ts';
import { markTarget } from '../items/selectionMarks.ts';
import type { Look } from './drawables.ts';

/** How far marks, signs, ends of lines and the width of ties reach beyond an item's own area, in map units. */
const MARGIN = 50;

/** How far the waves and brackets of some boundaries reach beyond their `outer` outline. */
const BEND_MARGIN = 20;

/** How far canvases draw a sharp corner of a line beyond its point, in halves of the line's width. */
const LINE_END_MARGIN = 10;

/** Room below a topic for the name of the user who has changed it. */
const NOTICE_MARGIN = 200;

/** How many small areas along a changed tie are redrawn, since the box around all of it may fill the window. */
const AREAS_ALONG_TIE = 12;

export const boundaryLook: Look<Boundary, BoundaryOutline> = {
  area(boundary) {
    const { center, outer } = boundary.outline;
    return Rect.around(center, ...outer).grownBy(MARGIN + BEND_MARGIN + LINE_END_MARGIN * boundary.lineThick);
  },
  draw: drawBoundary,
  drawInside(pen, boundary, seen) {
    const { inner } = boundary.outline;
    const area = seen.grownBy(MARGIN);
    const isInside = area.corners.every((corner) => isPointInPolygon(inner, corner));
    if (isInside) drawInside(pen, boundary, area);
    return isInside;
  },
  madeFrom: (boundary) => boundary.outline,
};

export const areasAlong = (drawing: TieDrawing | null): Rect[] =>
  drawing?.path?.boxesAlong(AREAS_ALONG_TIE).map((box) => box.grownBy(MARGIN)) ?? [];

/** The area includes both items, since a tie may begin and end at any side of them. */
export const tieLook: Look<Topic, TieDrawing | null> = {
  area(topic) {
    const area = topic.box.rect.grownBy(MARGIN);
    if (topic.parent) area.include(topic.parent.getAnchorRect());
    return area;
  },
  areas: (topic, drawn) => areasAlong(drawn ?? tieDrawing(topic)),
  draw: drawTie,
  madeFrom: tieDrawing,
};

export const topicLook: Look<Topic> = {
  area(topic) {
    const { rect } = topic.box;
    const area = rect.grownBy(topic.showsNotice ? NOTICE_MARGIN : MARGIN);
    if (topic.rotation.getValue() !== 0) {
      const { x, y } = rect.getCenter();
      const reach = Math.hypot(rect.width, rect.height) / 2 + MARGIN;
      area.include(new Rect(x - reach, y - reach, 2 * reach, 2 * reach));
    }
    return area;
  },
  draw: drawTopic,
};

export const targetLook: Look<Topic> = {
  area: ({ box }) => box.rect.grownBy(MARGIN),
  draw: markTarget,
};

export const relationshipLook: Look<Relationship> = {
  area(relationship) {
    const { bezier, ref1, ref2, relationshipShape } = relationship;
    const { startPoint, controlPoint1, controlPoint2, endPoint } = bezier;
    const area = Rect.around(startPoint, controlPoint1, controlPoint2, endPoint);
    const corners = cornersOf(
      relationshipShape.getValue(),
      bezier,
      ref1.getHeightRatio(),
      ref2.getHeightRatio(),
    );
    for (const corner of corners ?? []) area.include(corner);
    if (relationship.hasText) for (const corner of relationship.label.area()) area.include(corner);
    return area.grownBy(MARGIN + (LINE_END_MARGIN / 2) * lineWidth(relationship.lineWidth.getValue()));
  },
  draw: drawRelationship,
};
