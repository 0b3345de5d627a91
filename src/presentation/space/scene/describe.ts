/** Describes the open map as it is now, from what the map view draws. */
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { MindMap } from '../../../model/live/map.ts';
import { boundariesFromInside, updateOutlines } from '../../../model/live/measures/boundaryOrder.ts';
import { opacityOfTransparency } from '../../../model/live/measures/penWidths.ts';
import type { Picture } from '../../../model/live/ports.ts';
import { updateRelationships } from '../../../model/live/relationships/relationshipGeometry.ts';
import { topicsFromBottom } from '../../../model/live/walks.ts';
import { addBoundary, addRelationship } from './addLines.ts';
import type { Lettering } from './addText.ts';
import { addTie, addTopic } from './addTopic.ts';
import { BACKGROUND, FOREGROUND, THICKNESS } from './depths.ts';
import type { SceneDescription, SceneParts } from './description.ts';
import { paintOf } from './drawnFigures.ts';
import { levelsOf } from './levels.ts';

/**
 * Topics, relationships, boundaries and pictures all add to one set of arrays. Depth comes from
 * the z of each part, not from its place in them.
 */
export function describeMap(map: MindMap, lettering: Lettering): SceneDescription {
  // Both updates come before anything is read from the map, as the boundary levels below are
  // worked out from the outlines.
  updateOutlines(map);
  updateRelationships(map);
  const scene: SceneParts = { solids: [], strands: [], letters: [], cards: [], labels: [] };
  const topics = topicsFromBottom(map);
  // One level for each topic, in the same order, so `topics` must not be sorted or filtered
  // between here and the loop.
  const levels = levelsOf(topics.map(({ box }) => box.rect));
  for (const [i, topic] of topics.entries()) {
    addTopic(scene, topic, { level: levels[i] ?? 0, lettering });
    // The index spreads ties over ten sheets 0.1 apart: topic 12 gets 5 + 2 * 0.1 = 5.2. Topics
    // without a parent use up an index too.
    addTie(scene, topic, i);
  }
  for (const relationship of map.relationships) {
    if (relationship.isVisible) addRelationship(scene, relationship);
  }
  addBoundaries(scene, map);
  addGround(scene, map.backgroundImage.picture, map.bgimageTransparency.getValue(), BACKGROUND);
  // Even the foreground picture lies behind the topics, at -100 against their 0.
  addGround(scene, map.foregroundImage.picture, map.fgimageTransparency.getValue(), FOREGROUND);
  return { background: paintOf(map.bgColor.getValue()).color, ...scene };
}

function addBoundaries(scene: SceneParts, map: MindMap): void {
  // Hidden boundaries go before the levels are counted, so that they push no others back.
  const boundaries = boundariesFromInside(map).filter(({ isVisible }) => isVisible);
  // Nesting is judged by the rectangle around each outline. A boundary of level 2 lies at -30 - 2
  // * 4 = -38.
  const levels = levelsOf(boundaries.map(({ outline }) => Rect.around(outline.center, ...outline.polygon)));
  for (const [i, boundary] of boundaries.entries()) addBoundary(scene, boundary, levels[i] ?? 0);
}

/** A picture of the map in its own size around the map's middle, to be seen from both sides. */
function addGround(scene: SceneParts, picture: Picture | undefined, transparency: number, z: number): void {
  if (!picture) return;
  const { naturalWidth: width, naturalHeight: height } = picture;
  const side = { picture, x: 0, y: 0, width, height, alpha: opacityOfTransparency(transparency) };
  // The two cards differ only in side and depth, as with -200 and -200.1, so they never share a
  // plane.
  scene.cards.push({ ...side, z, seenFrom: 'front' }, { ...side, z: z - THICKNESS, seenFrom: 'behind' });
}
