/** What people write on topics and relationships: the work that hurts most when it is lost. */
import { bothNotes } from '../../foundation/bothNotes.ts';
import type { GuidD } from '../../foundation/guid.ts';
import { TRPropertyNameEnum } from '../../model/properties/edits.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, type SharedValue, type SharedValues, type Thing } from './values.ts';

export const TEXT = String(TRPropertyNameEnum.property_Change_Topic_Text);
export const NOTE = String(TRPropertyNameEnum.property_Change_Topic_note_html);
export const LABEL = String(TRPropertyNameEnum.property_Change_Relation_Text);
export const TEXTS: ReadonlySet<string> = new Set([TEXT, LABEL]);

export const isWords = ({ aspect }: Thing): boolean => aspect === NOTE || TEXTS.has(aspect);

interface BothWords {
  /** What is to stand there now. */
  readonly notes: Draft[];
  /** What stands nowhere any more: whoever wrote it has to be told. */
  readonly givenWay: string[];
}

/**
 * Two people have written the same thing without knowing of each other. This is the rule for all such cases: a note may be
 * the work of an hour, and holds what both wrote; of a short text only one can stay. `before` was there when both began.
 */
export function bothWords(thing: Thing, staying: string, others: readonly string[], before = ''): BothWords {
  const rivals = others.filter((text) => text !== '' && text !== staying);
  if (thing.aspect !== NOTE) return { notes: [], givenWay: TEXTS.has(thing.aspect) ? rivals : [] };
  const text = rivals.reduce((note, other) => bothNotes(note, other, before), staying);
  return { notes: text === staying ? [] : [{ ...thing, content: { text } }], givenWay: [] };
}

/** The same when a value has arrived: each page speaks for what was written there. */
export function whenTwoWrote(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: readonly (SharedValue | undefined)[],
): BothWords {
  const now = values.get(thing);
  const isMine = now?.page === page;
  // Either of the two joins the notes: the other one may have left.
  const isConcerned = (other?: SharedValue) => other?.page === page || (isMine && thing.aspect === NOTE);
  const texts = outdone.filter(isConcerned).map((other) => other?.text ?? '');
  return isMine && thing.aspect !== NOTE
    ? { notes: [], givenWay: [] }
    : bothWords(thing, now?.text ?? '', texts);
}

/** The text of somebody else that gives way to this one, although the writer here has only seen an earlier one. */
export function unseenText(
  values: SharedValues,
  page: string,
  draft: Draft,
  seen: string | undefined,
): string | undefined {
  const now = values.get(draft);
  const isUnseen = seen !== undefined && now?.page !== page && now?.text !== seen;
  return isUnseen && now?.text !== draft.content.text ? now?.text : undefined;
}

export function lastWordsOn(values: SharedValues, id: GuidD): SharedValue | undefined {
  const words = [...TEXTS, NOTE].map((aspect) => values.get({ id, aspect }));
  return words.filter((value) => value !== undefined).sort((a, b) => b.time - a.time)[0];
}

/** The last words on an item, unless whoever has deleted it knew them. */
export function unheardWordsOn(
  values: SharedValues,
  id: GuidD,
  { text, known }: SharedValue,
): SharedValue | undefined {
  const last = lastWordsOn(values, id);
  return text === undefined && known !== undefined && last && last.time > known ? last : undefined;
}

/** Somebody has deleted an item without knowing what was written on it on this page: that brings it back. */
export function isMissed(values: SharedValues, page: string, { id, aspect }: Thing): boolean {
  const value = aspect === ASPECT.is ? values.get({ id, aspect }) : undefined;
  return value !== undefined && unheardWordsOn(values, id, value)?.page === page;
}
