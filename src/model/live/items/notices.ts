import { later } from '../../../foundation/timers.ts';
import type { Topic } from './topic.ts';

/** How long the notice of another user's change stays. */
export const NOTICE_MS = 5000;

/** Redraws the map when notices have ended. A change may bring thousands of notices at once, which share one timer. */
export class TopicNotices {
  #latest: Topic[] = [];

  add(topic: Topic): void {
    if (this.#latest.length === 0) queueMicrotask(() => this.#endTogether());
    this.#latest.push(topic);
  }

  #endTogether(): void {
    const topics = this.#latest;
    this.#latest = [];
    later(NOTICE_MS, () => {
      for (const topic of topics) topic.changeNotes?.box(topic);
    });
  }
}
