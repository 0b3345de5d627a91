/** Writes the values of this page: adds page and time, and sends those that belong together at once. */
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import { TEXTS } from '../conflicts/words.ts';
import { timesOfWork } from '../conflicts/workOnItems.ts';
import { isDeletion, type ValueDraft } from '../readStep.ts';
import type { Writer } from '../sharingPorts.ts';
import {
  ASPECT,
  type SharedValue,
  type SharedValues,
  textOfKey,
  textOfValue,
  type ValueKey,
} from '../values.ts';
import { type Replaced, readReplaced } from './replaced.ts';

export class Outgoing {
  #batch: { values: Map<string, string>; replaced: Map<string, Replaced> } | undefined;

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly writer: Writer,
  ) {}

  /** Sends all that `work` writes at once. If others got one half first, they would make room for that. */
  asOne(work: () => void): void {
    if (this.#batch) {
      work();
      return;
    }
    const batch = { values: new Map<string, string>(), replaced: new Map<string, Replaced>() };
    this.#batch = batch;
    try {
      work();
    } finally {
      this.#batch = undefined;
      if (batch.values.size > 0) this.writer.send(batch.values, batch.replaced);
    }
  }

  write(drafts: Iterable<ValueDraft>, kind: number, changes: readonly MapChange[] = []): void {
    this.asOne(() => this.#add(drafts, kind, changes));
  }

  #add(drafts: Iterable<ValueDraft>, kind: number, changes: readonly MapChange[]): void {
    const valueKeys: ValueKey[] = [];
    const replacedTexts = new Map<string, Replaced>();
    const now = this.writer.now();
    // Topics come first: a deletion tells what hung on the item, by the time when that was made.
    const isTopicRecord = ({ aspect, content }: ValueDraft) =>
      aspect === ASPECT.record && content.text !== undefined && content.itemType === ItemType.topic;
    const topicsFirst = [...drafts].sort((a, b) => Number(isTopicRecord(b)) - Number(isTopicRecord(a)));
    for (const draft of topicsFirst) {
      const before = this.values.get(draft);
      if (before && isSame(before, draft) && !COUNTS_BY_TIME.has(draft.aspect)) continue;
      const value = this.#sign(draft, draft.kind ?? kind, now);
      this.values.put(draft, value);
      this.#batch?.values.set(textOfKey(draft), textOfValue(value));
      valueKeys.push(draft);
      // A text that is sent again, since another one had replaced it, changes nothing on this map.
      if (before && TEXTS.has(draft.aspect))
        replacedTexts.set(textOfKey(draft), before.isAuto ? null : (before.text ?? ''));
    }
    for (const [key, text] of new Map([...replacedTexts, ...readReplaced(this.map, changes, valueKeys)]))
      if (!this.#batch?.replaced.has(key)) this.#batch?.replaced.set(key, text);
  }

  #sign(draft: ValueDraft, kind: number, now: number): SharedValue {
    const time = this.values.nextTime(now);
    const made = HAS_AGE.has(draft.aspect) ? (this.values.get(draft)?.made ?? time) : undefined;
    const known = isDeletion(draft)
      ? { knownWords: timesOfWork(this.values, draft.id), isCareful: draft.content.isBack }
      : {};
    return { time, page: this.writer.page, kind, made, ...known, ...draft.content };
  }
}

/**
 * Written again even if unchanged: `formerPlace` counts only when later than the topic's deletion, and of two orders the later
 * one.
 */
const COUNTS_BY_TIME: ReadonlySet<string> = new Set([
  ASPECT.formerPlace,
  ASPECT.siblingsAbove,
  ASPECT.subtopics,
]);

/** Items, pictures and recorded views stand in the order in which they were made. */
const HAS_AGE: ReadonlySet<string> = new Set([ASPECT.record, ASPECT.icon, ASPECT.image, ASPECT.view]);

const isSame = (value: SharedValue, { content }: ValueDraft): boolean =>
  value.text === content.text &&
  value.home === content.home &&
  (value.isAuto ?? false) === (content.isAuto ?? false) &&
  value.changed === (content.changed ?? value.changed) &&
  value.knownWords === (content.knownWords ?? value.knownWords);
