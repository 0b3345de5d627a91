/**
 * The note of a topic as a shared value. The value has an identifier for each line, also for removed ones: so notes of people who
 * were apart can be joined without the text that both began with.
 */

import type { Guid } from '../../foundation/guid.ts';
import {
  changeLines,
  mergeLines,
  mergeNotes,
  type NoteLine,
  type OnLineConflict,
  readNote,
  textsOf,
} from '../../foundation/texts/mergeNotes.ts';
import { linesOf, noteOf } from '../../foundation/texts/noteLines.ts';
import { PropertyId } from '../../model/properties/edits.ts';
import type { ValueDraft } from '../readStep.ts';
import type { ValueKey } from '../values.ts';
import type { TextWithChanges } from './lists.ts';

export const NOTE = String(PropertyId.property_Change_Topic_note_html);

const GONE = '-';
const isGone = (id: string) => id.startsWith(GONE);

/** Reads a note's lines. Only notes written in this room have identifiers for them; any other was made from the text `before`. */
function readLines({ text = '', changed }: TextWithChanges, before = text): NoteLine[] {
  const texts = linesOf(text);
  const ids = changed?.split(' ').filter(Boolean);
  if (ids?.filter((id) => !isGone(id)).length === texts.length) {
    const next = texts.values();
    return ids.map((id) => (isGone(id) ? { id: id.slice(GONE.length) } : { id, text: next.next().value }));
  }
  const lines = readNote(text);
  const present = new Set(lines.map(({ id }) => id));
  const earlier = readNote(before).map((line) => (present.has(line.id) ? line : { id: line.id }));
  return mergeLines(lines, earlier);
}

const idsOfLines = (lines: readonly NoteLine[]): string =>
  lines.map(({ id, text }) => (text === undefined ? GONE + id : id)).join(' ');

const contentOfNote = (lines: readonly NoteLine[], text: string): TextWithChanges => ({
  text,
  changed: idsOfLines(changeLines(lines, text)),
});

/** Applies what a step has changed to the shared note. `before` stood on the map, which may not show the shared note yet. */
export function applyStepToNote(
  draft: ValueDraft,
  known: TextWithChanges | undefined,
  before = '',
  onLineConflict?: OnLineConflict,
): ValueDraft {
  const { text: mine = '', isAuto } = draft.content;
  const now = known ?? { text: before };
  const text = mergeNotes(mine, now.text ?? '', before, onLineConflict);
  const content = { ...draft.content, ...contentOfNote(readLines(now), text), isAuto: isAuto && text === '' };
  return { ...draft, content };
}

/** A line of a topic's note that two people have changed: it stands there twice. */
export interface LineConflict {
  readonly topic: Guid;
  readonly versions: readonly string[];
}

interface BothNotes {
  /** Empty when the note that stays has everything already. */
  readonly joined: ValueDraft[];
  readonly lineConflicts: LineConflict[];
}

export function joinNotes(
  { id, aspect }: ValueKey,
  staying: TextWithChanges,
  others: readonly TextWithChanges[],
  before?: string,
): BothNotes {
  const lines = readLines(staying, before);
  const lineConflicts: LineConflict[] = [];
  const onLineConflict = (versions: readonly string[]) => lineConflicts.push({ topic: id, versions });
  const join = (all: readonly NoteLine[], other: TextWithChanges) =>
    mergeLines(all, readLines(other), onLineConflict);
  const both = others.reduce(join, lines);
  const content = contentOfNote(both, noteOf(textsOf(both)));
  const hasAll = content.changed === idsOfLines(lines);
  return { joined: hasAll ? [] : [{ id, aspect, content }], lineConflicts };
}
