import type { Topic } from '../../../model/live/items/topic.ts';
import { fillTie } from '../../../view2d/items/drawTie.ts';
import { fillTopic, markTopic } from '../../../view2d/items/drawTopic.ts';
import { runImageRunner } from '../../../view2d/items/drawTopicPictures.ts';
import { addText, type Lettering } from './addText.ts';
import { BACK, BAND, BEVEL, FRONT, LAYER, PICTURE, RELIEF, TOPIC } from './depths.ts';
import type { SceneParts } from './description.ts';
import { figureTaker, paintOf, ringAround } from './drawnFigures.ts';
import { surfaceOf } from './topicSurface.ts';

/** Ties that cross would flicker if their fronts lay in one plane. */
const SHEETS = 10;
const SHEET = 0.1;
/** How far a topic's sides swell, in widths of its line: from the front, they look like the line around it on the map. */
const SWELL = 1.25;

interface TopicPlace {
  /** How many topics lie on top of each other below this one. */
  readonly level: number;
  readonly lettering: Lettering;
}

/** A topic with all that it shows. */
export function addTopic(scene: SceneParts, topic: Topic, { level, lettering }: TopicPlace): void {
  const lift = level * LAYER;
  const band = { ...BAND, z: BAND.z + lift };
  const { lineThick, shape } = topic.box.outline;
  const fill = paintOf(topic.fillColor.getValue());
  const line = paintOf(topic.lineColor.getValue());
  const hasBody = fill.alpha > 0;
  const figure = figureTaker({
    figure(corners) {
      if (hasBody) {
        const side = line.alpha > 0 ? line : fill;
        const bevel = { size: lineThick * SWELL, depth: BEVEL };
        scene.solids.push({ corners, ...TOPIC, z: TOPIC.z + lift, bevel, front: fill, side });
      } else if (!shape.unlined) {
        scene.strands.push({ corners: ringAround(corners), ...band, width: 2 * lineThick, paint: line });
      }
    },
  });
  fillTopic(figure, topic, line.color);
  const kind = hasBody ? 'ofBody' : 'ofLines';
  const surfaces = [surfaceOf('front', lift + FRONT[kind]), surfaceOf('behind', lift + BACK[kind])];
  const bands = hasBody ? surfaces.map(({ z }) => ({ z, depth: RELIEF })) : [band];
  for (const place of bands) markTopic(bandTaker(scene, topic, place), topic, line.color);
  addText(scene, topic, surfaces, lettering);
  runImageRunner(topic, (picture, { x, y }, width, height) => {
    const card = { picture, x: x + width / 2, y: -y - height / 2, width, height, alpha: 1 };
    for (const { seenFrom, before } of surfaces) scene.cards.push({ ...card, seenFrom, z: before(PICTURE) });
  });
}

/** The band to the parent, if any; `index` counts the ties. */
export function addTie(scene: SceneParts, topic: Topic, index: number): void {
  const z = BAND.z + (index % SHEETS) * SHEET;
  if (topic.parent) fillTie(bandTaker(scene, topic, { ...BAND, z }), topic, '');
}

/** A target that gives depth to the figures and lines drawn on it, in the colour of the topic's lines. */
function bandTaker(scene: SceneParts, topic: Topic, { z, depth }: typeof BAND) {
  const paint = paintOf(topic.lineColor.getValue());
  return figureTaker({
    figure(corners) {
      scene.solids.push({ corners, z: z - depth / 2, depth, bevel: null, front: paint, side: paint });
    },
    line: (corners, width) => scene.strands.push({ corners, z, width, depth, paint }),
  });
}
