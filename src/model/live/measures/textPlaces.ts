import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { boxOf } from '../room/boxOf.ts';
import { TopicArea } from './topicArea.ts';

/** Where the visible texts of a map stand. It remembers that, so that only those are asked again that may have moved. */
export class TextPlaces {
  #topics: readonly PTopic[] = [];
  /** None for hidden topics. */
  #boxes: readonly (RectF | undefined)[] = [];
  #movesSeen = 0;

  get boxes(): readonly RectF[] {
    return this.#boxes.filter((box) => box !== undefined);
  }

  /** Answers the boxes, before and now, of all that have come, gone or moved since the last time. */
  update({ topics }: PMapDocument): RectF[] {
    const [before, seen] = [this.#boxes, this.#movesSeen];
    const changed: RectF[] = [];
    const note = (box: RectF | undefined) => {
      if (box) changed.push(box);
    };
    this.#movesSeen = TopicArea.moveCount;
    this.#boxes = topics.map((topic, i) => {
      const last = before[i];
      const isKnown = topic === this.#topics[i] && topic.isVisible === (last !== undefined);
      if (isKnown && !topic.box.hasMovedSince(seen)) return last;
      const box = topic.isVisible ? boxOf(topic) : undefined;
      if (last && box?.equals(last)) return last;
      note(last);
      note(box);
      return box;
    });
    for (const box of before.slice(topics.length)) note(box);
    this.#topics = [...topics];
    return changed;
  }
}
