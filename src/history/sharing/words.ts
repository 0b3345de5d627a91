/** What people write on topics and relationships: the work that hurts most when it is lost. */
import { bothNotes } from '../../foundation/bothNotes.ts';
import type { GuidD } from '../../foundation/guid.ts';
import { TRPropertyNameEnum } from '../../model/properties/edits.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, readValue, type SharedValue, type SharedValues, type Thing } from './values.ts';

export const TEXT = String(TRPropertyNameEnum.property_Change_Topic_Text);
export const NOTE = String(TRPropertyNameEnum.property_Change_Topic_note_html);
export const LABEL = String(TRPropertyNameEnum.property_Change_Relation_Text);
export const TEXTS: ReadonlySet<string> = new Set([TEXT, LABEL]);

export const isWords = ({ aspect }: Thing): boolean => aspect === NOTE || TEXTS.has(aspect);

/** Of a short text only one can stay: those of this page that gave way, among the values that another one has outdone. */
export function myTextsOf(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: readonly unknown[],
): string[] {
  const now = values.get(thing);
  if (now?.page === page) return [];
  const mine = outdone.map(readValue).filter((value) => value?.page === page);
  return mine.map((value) => value?.text ?? '').filter((text) => text !== '' && text !== now?.text);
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

/** A note may be the work of an hour: when two people have written one at the same time, either of them keeps both texts. */
export function notesOfBoth(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: readonly unknown[],
): Draft[] {
  const now = values.get(thing);
  const rivals = outdone.map(readValue).filter((other) => page === now?.page || page === other?.page);
  const text = rivals.reduce((note, other) => bothNotes(note, other?.text ?? ''), now?.text ?? '');
  return text === (now?.text ?? '') ? [] : [{ ...thing, content: { text } }];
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
