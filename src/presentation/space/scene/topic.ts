import type { PTopic } from '../../../model/live/items/topic.ts';
import { fillTie } from '../../../view2d/items/tie.ts';
import { fillTopic, markTopic } from '../../../view2d/items/topic.ts';
import { runImageRunner } from '../../../view2d/items/topicPictures.ts';
import { BAND, BEVEL, MARK, PICTURE, TOPIC } from './depths.ts';
import type { SceneParts } from './description.ts';
import { figureTaker, paintOf } from './figures.ts';

/** Like the line around a topic on the map, seen from the front. */
const SWELL = 1.25;

/** The body of a topic, its marks and its pictures. */
export function addTopic(scene: SceneParts, topic: PTopic): void {
  const { outline } = topic.box;
  const fill = paintOf(topic.fillColor.getValue());
  const line = paintOf(topic.lineColor.getValue());
  // A text without outline and fill stands for itself.
  const hasBody = fill.alpha > 0 || !outline.shape.unlined;
  if (hasBody) {
    const bevel = { size: outline.lineThick * SWELL, depth: BEVEL };
    const front = fill.alpha > 0 ? fill : null;
    const side = line.alpha > 0 ? line : fill;
    const figure = figureTaker({
      figure: (corners) => scene.solids.push({ corners, ...TOPIC, bevel, front, side }),
    });
    fillTopic(figure, topic, line.color);
  }
  const place = hasBody ? MARK : BAND;
  markTopic(bandTaker(scene, topic, place), topic, line.color);
  runImageRunner(topic, (picture, { x, y }, width, height) => {
    scene.cards.push({
      picture,
      x: x + width / 2,
      y: -y - height / 2,
      z: PICTURE,
      width,
      height,
      alpha: 1,
    });
  });
}

/** The band to the parent, if any. */
export function addTie(scene: SceneParts, topic: PTopic): void {
  if (topic.parent) fillTie(bandTaker(scene, topic, BAND), topic, '');
}

/** Figures and lines of one depth, in the colour of the topic's lines. */
function bandTaker(scene: SceneParts, topic: PTopic, { z, depth }: typeof BAND) {
  const paint = paintOf(topic.lineColor.getValue());
  return figureTaker({
    figure(corners) {
      scene.solids.push({ corners, z: z - depth / 2, depth, bevel: null, front: paint, side: paint });
    },
    line: (corners, width) => scene.strands.push({ corners, z, width, depth, paint }),
  });
}
