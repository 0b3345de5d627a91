/**
 * Stores a note while somebody writes it. The page submits an open note repeatedly. All of these changes are one undo step, until
 * one takes words out: by mistake, perhaps, and the note's own undo ends with its panel.
 */
import { differenceOf } from '../../foundation/difference.ts';
import { writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { groupAfter } from '../../model/live/edit.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';

/** Letters. Who takes out more may miss them later; less is a correction. */
const MOST_CORRECTED = 20;
/** Stands for a picture, so that nobody takes one out for a correction. */
const PICTURE = '#'.repeat(MOST_CORRECTED + 1);

/** What people have written in a note. Its formats don't count, nor where a picture is stored. */
const contentOf = (html: string) =>
  html
    .replace(/<img\b[^>]*>/g, PICTURE)
    .replace(/<[^>]*>/g, '')
    .replaceAll('&nbsp;', ' ');

/** Whether the content lacks more than a correction would take out, or most of a short note. */
function losesWords(former: string, content: string): boolean {
  const { start, ends } = differenceOf(former, content);
  return ends[0] - start > Math.min(MOST_CORRECTED, former.length / 2);
}

interface Submission {
  /** The undo step that it has made. */
  readonly step: object | undefined;
  /** What the map was blocked for: the open notes panel. */
  readonly blocking: object | undefined;
  /** The note's content when it began to get shorter: letters that are taken out one by one count together. */
  readonly full: string;
  /** The content before each step that has taken words out, except for the panel's first step. */
  readonly losses: readonly string[];
}

/** Returns what stores a note. Without a topic, that is the note of the one that was selected last. */
export function noteSubmitter(machine: { readonly blocking: object | undefined }) {
  let last: Submission | undefined;
  return (map: MindMap, html: string, topic: Topic | null | undefined = map.lastSelectedTopic): void => {
    if (!topic) return;
    const { blocking } = machine;
    const { lastStep } = map.stack;
    // Undefined if the panel has just opened, or something else was done on the map since.
    const previous = blocking && last?.blocking === blocking && last.step === lastStep ? last : undefined;
    const former = contentOf(topic.note.html.getValue());
    const content = contentOf(html);
    const isShorter = content.length < former.length;
    const full = previous && isShorter && previous.full.length > former.length ? previous.full : former;
    const isLoss = losesWords(full, content);
    const write = () => writeNote(map, html, topic);
    if (previous && !isLoss) groupAfter(map, lastStep, write);
    else write();
    if (map.stack.lastStep === lastStep) return;

    const losses = [...(previous?.losses ?? [])];
    if (isLoss && previous) losses.push(full);
    // Where the lost words are there again, an undo would lead from them to the same words, and seem to do nothing.
    while (losses.length > 0 && !losesWords(losses.at(-1) ?? '', content)) {
      map.stack.joinLast();
      losses.pop();
    }
    last = { step: map.stack.lastStep, blocking, full: isLoss ? content : full, losses };
  };
}
