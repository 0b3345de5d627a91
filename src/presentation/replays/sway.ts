import { PolarPoint } from '../../foundation/geometry/point.ts';
import { random } from '../../foundation/random.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { DisplayLayer } from '../../view2d/passing.ts';

/** Radians that a topic of medium speed turns in each frame of a usual display. */
const TURN = 0.31;
const FRAME_MS = 1000 / 60;

const between = (least: number, most: number) => least + random.next() * (most - least);

/** Lets every topic circle around its own place, each in its own way, until the returned function is called. */
export function sway(map: MindMap, display: DisplayLayer): () => void {
  const { frames, surroundings } = map.ports;
  const circles = new Map(
    map.topics.map((topic) => [
      topic,
      { radius: between(5, 15) + between(0, Math.PI), speed: between(0.5, 1.5) * (TURN / FRAME_MS) },
    ]),
  );
  const start = surroundings.clock.now();
  display.show((frame) => {
    const elapsed = surroundings.clock.now() - start;
    for (const topic of map.topics) {
      const circle = circles.get(topic);
      if (!circle) continue;
      const offset = new PolarPoint(circle.speed * elapsed, circle.radius).toPoint();
      frame.place(topic, topic.box.center.plus(offset));
    }
  });
  frames.registerUpdateCallback(() => {});
  return () => {
    frames.clearUpdateCallback();
    display.show(null);
  };
}
