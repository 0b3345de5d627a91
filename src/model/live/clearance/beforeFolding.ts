import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';

/** How the topics stood together before the user folded branches. While they stand so, unfolded branches need no room. */
export class BeforeFolding {
  #places: ReadonlyMap<Topic, string> = new Map();

  constructor(private readonly map: MindMap) {}

  /** Called before a branch is folded. Several that are folded one after the other can be unfolded in any order. */
  note(): void {
    if (!this.isBack()) this.#places = new Map(this.#visible.map((topic) => [topic, placeOf(topic)]));
  }

  /** Whether everything that is visible stands where it stood. */
  isBack(): boolean {
    return this.#visible.every((topic) => this.#places.get(topic) === placeOf(topic));
  }

  get #visible(): Topic[] {
    return this.map.topics.filter(({ isVisible }) => isVisible);
  }
}

/** With all that says how much room the topic takes, and where its line runs. */
function placeOf(topic: Topic): string {
  const { x, y, width, height } = boxWithImage(topic);
  const boundaries = topic.boundaries.map(({ id, boundaryShape }) => [id, boundaryShape.getValue()]);
  return [x, y, width, height, topic.parent?.id, boundaries].join();
}
