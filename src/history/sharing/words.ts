/** What people write on topics and relationships: the work that hurts most when it is lost. */
import { bothNotes } from '../../foundation/bothNotes.ts';
import type { GuidD } from '../../foundation/guid.ts';
import { TRPropertyNameEnum } from '../../model/properties/edits.ts';
import { bothLists, isList, type Said } from './lists.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, type SharedValue, type SharedValues, type Thing } from './values.ts';

export const TEXT = String(TRPropertyNameEnum.property_Change_Topic_Text);
export const NOTE = String(TRPropertyNameEnum.property_Change_Topic_note_html);
export const LABEL = String(TRPropertyNameEnum.property_Change_Relation_Text);
export const TEXTS: ReadonlySet<string> = new Set([TEXT, LABEL]);

export const isWords = ({ aspect }: Thing): boolean => aspect === NOTE || TEXTS.has(aspect);

export const isWritten = (thing: Thing): boolean => isWords(thing) || isList(thing);

interface BothWords {
  /** What is to stand there now: a note or a list. */
  readonly joined: Draft[];
  /** What stands nowhere any more: whoever wrote it has to be told. */
  readonly givenWay: string[];
}

/**
 * Two people have written the same thing without knowing of each other. This is the rule for all such cases: a note may be
 * the work of an hour, and holds what both wrote, and so does a list; of a short text only one can stay. `before` was there
 * when both began.
 */
export function bothWords(thing: Thing, staying: Said, others: readonly Said[], before?: string): BothWords {
  if (isList(thing)) {
    const list = bothLists(thing, staying, others, before);
    return { joined: list ? [list] : [], givenWay: [] };
  }
  const { text: present = '' } = staying;
  const rivals = others.map(({ text = '' }) => text).filter((text) => text !== '' && text !== present);
  if (thing.aspect !== NOTE) return { joined: [], givenWay: TEXTS.has(thing.aspect) ? rivals : [] };
  const text = rivals.reduce((note, other) => bothNotes(note, other, before ?? ''), present);
  return { joined: text === present ? [] : [{ ...thing, content: { text } }], givenWay: [] };
}

interface WhenTwoWrote extends BothWords {
  /** Short texts of others that one's own has replaced: their writers may leave before they hear of it. */
  readonly replaced: string[];
}

/** The same when a value has arrived: each page speaks for what was written there. */
export function whenTwoWrote(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: readonly (SharedValue | undefined)[],
): WhenTwoWrote {
  const now = values.get(thing);
  const isMine = now?.page === page;
  // Either of the two joins them, or is told: the other one may have left.
  const isConcerned = (other: SharedValue) =>
    // What somebody has taken back is nobody's words any more.
    !(other.isBack && isWords(thing)) && (other.page === page || isMine);
  const rivals = outdone.filter((other) => other !== undefined).filter(isConcerned);
  const both = bothWords(thing, now ?? {}, rivals);
  if (!isMine) return { ...both, replaced: [] };
  const theirs = rivals.filter((other) => other.page !== page);
  return { ...both, givenWay: [], replaced: bothWords(thing, now ?? {}, theirs).givenWay };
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

/** The last words on an item, unless whoever has deleted it knew them. Nobody misses an empty text. */
export function unheardWordsOn(
  values: SharedValues,
  id: GuidD,
  { text, known }: SharedValue,
): SharedValue | undefined {
  const last = lastWordsOn(values, id);
  return text === undefined && known !== undefined && last?.text && last.time > known ? last : undefined;
}

/** Somebody else has deleted an item that was deleted here, too: nobody misses the words that either of the two knew. */
export function bothDeleted(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: () => readonly (SharedValue | undefined)[],
): Draft | undefined {
  if (thing.aspect !== ASPECT.is || !values.isDeleted(thing.id)) return undefined;
  const { itemType, known = 0 } = values.get(thing) ?? {};
  const deletions = outdone().filter((value) => value?.page === page && value.text === undefined);
  const latest = Math.max(...deletions.map((value) => value?.known ?? 0));
  return latest > known ? { ...thing, content: { itemType, known: latest } } : undefined;
}

interface Company {
  readonly page: string;
  /** Nothing for a page that has left. */
  whoIs(page: string): unknown;
}

/**
 * Somebody has deleted an item without knowing the last words on it. That brings it back: the page where they were written
 * does it, or any other when both people have left.
 */
export function isMissed(values: SharedValues, company: Company, { id, aspect }: Thing): boolean {
  const value = aspect === ASPECT.is ? values.get({ id, aspect }) : undefined;
  const words = value && unheardWordsOn(values, id, value);
  const isHere = [words, value].some((each) => each && company.whoIs(each.page));
  return words !== undefined && (words.page === company.page || !isHere);
}
