/** Draws the map: first everything is brought up to date, then drawn layer by layer. */
import type { MatrixF } from '../foundation/matrix.ts';
import { Size } from '../foundation/point.ts';
import { calcBoundaries, stableOrderAllBoundariesByLevel } from '../model/live/boundaryOrder.ts';
import type { MapItem } from '../model/live/item.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { calcRelationships } from '../model/live/relationshipGeometry.ts';
import type { PTopic } from '../model/live/topic.ts';
import { visibleTopics } from '../model/live/walks.ts';
import { drawBackground } from './background.ts';
import { drawBoundary } from './items/boundary.ts';
import { drawRelationship } from './items/relationship.ts';
import { drawTie } from './items/tie.ts';
import { drawTopic } from './items/topic.ts';
import type { Pane, Surface } from './surface.ts';
import { visibleArea } from './viewport.ts';

/** Draws the map as a matrix shows it. */
export function drawMap(surface: Surface, map: PMapDocument, matrix: MatrixF, pane: Pane): void {
  const { frames } = map.ports;
  if (!frames.skipCalc) calcBoundaries(map);
  calcRelationships(map);

  const { pen } = surface;
  pen.begin({ matrix, ratio: pane.ratio });
  drawBackground(pen, map, pane);
  for (const boundary of stableOrderAllBoundariesByLevel(map).reverse()) drawBoundary(pen, boundary);
  const topics = topicsInOrder(map);
  for (const topic of topics) drawTie(pen, topic);
  drawRelationships(surface, map, false);
  const seen = visibleArea(matrix, new Size(pane.width, pane.height));
  for (const topic of topics) if (topic.box.rect.isIntersecting(seen)) drawTopic(pen, topic);
  drawRelationships(surface, map, true);
}

/** All visible topics from the bottom up. */
function topicsInOrder(map: PMapDocument): PTopic[] {
  const passed = new Set<MapItem>();
  const roots = map.central ? [map.central, ...map.floats] : map.floats;
  return roots.flatMap((root) => visibleTopics(root, passed));
}

function drawRelationships({ pen }: Surface, map: PMapDocument, isSelected: boolean): void {
  for (const relationship of map.relationships) {
    if (relationship.isVisible && relationship.isSelected === isSelected) drawRelationship(pen, relationship);
  }
}
