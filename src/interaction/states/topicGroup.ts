import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import type { Topic } from '../../model/live/items/topic.ts';

/** Moves several topics together: each keeps its offset from the pointer. */
export class TopicGroup {
  readonly #members: readonly { topic: Topic; from: MapPoint; offset: Point }[];
  /** Reused for all topics, since `moveTo` runs at each move of the pointer. */
  readonly #place = new Point();

  /** `pointer` is the place on the map where the pointer holds them. */
  constructor(pointer: MapPoint, topics: readonly Topic[]) {
    this.#members = topics.map((topic) => {
      const from = topic.box.center;
      return { topic, from, offset: from.minus(pointer) };
    });
  }

  /** Where each topic stood in the beginning. */
  get start(): readonly { topic: Topic; from: MapPoint }[] {
    return this.#members;
  }

  moveTo({ x, y }: MapPoint): void {
    for (const { topic, offset } of this.#members) {
      this.#place.x = x + offset.x;
      this.#place.y = y + offset.y;
      topic.box.setCenter(this.#place);
    }
  }
}
